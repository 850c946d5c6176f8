import { useEffect, useEffectEvent, useState } from "react";
import { type PublicSafetyPolicy, requiredSafetyPolicy } from "../../../core/api/safetyRecords";
import { jsonKey } from "../../../lib/jsonKey";
import { useLocale } from "../../i18n/LocaleContext";
import { AndroidNotificationGuide } from "../../notifications/AndroidNotificationGuide";
import { overseasAndroidNotifications } from "../../notifications/notificationBuild";
import { Action } from "../../ui/Action";
import { FormNotice } from "../../ui/feedback/FormNotice";
import { MotionModal } from "../../ui/feedback/MotionModal";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { PolicyPage } from "./SafetyConsentPage";
import { PolicyText } from "./SafetyConsentText";

/**
 * Covers the page in front until the person agrees to the rules that the server requires, or signs out. At the
 * `chatHome` the guide to notifications follows.
 */
export function SafetyConsentGate({ chatHome = false }: { readonly chatHome?: boolean }) {
  const { active, api, snapshot, logout, ready, accountPreferences } = useProduct();
  const { choose } = useLocale();
  const { run, runRead, busy, error, readError } = useAction(api);
  /** None until the server has been asked. */
  const [required, setRequired] = useState<{ readonly policy: PublicSafetyPolicy | undefined }>();
  const pending = required?.policy;
  const setPending = (policy: PublicSafetyPolicy | undefined) => setRequired({ policy });
  const { generation, scope } = snapshot;

  const read = () => void runRead((signal) => requiredSafetyPolicy(api.safety, signal), setPending);
  const readAgain = useEffectEvent(read);
  // Read again for every page in front and every sign-in.
  useEffect(() => {
    if (active) readAgain();
  }, [active, api, generation]);

  // The answer to an agreement may be lost: only the server knows whether it counts.
  const issue =
    readError ||
    (error &&
      choose(
        "同意结果尚未确认，请重新读取此服务器的规则。",
        "Your agreement could not be confirmed. Reload the server rules to check.",
      ));
  const agree = ({ revision }: PublicSafetyPolicy) =>
    run(async (signal) => {
      const { acceptedRevision, requiredRevision } = await api.safety.accept(revision);
      // The rules may have changed while the person was reading them.
      return acceptedRevision < requiredRevision
        ? requiredSafetyPolicy(api.safety, signal)
        : undefined;
    }, setPending);

  const isFree = required !== undefined && !pending && ready && accountPreferences !== undefined;
  if (overseasAndroidNotifications && chatHome && isFree && scope) {
    const { scopeKey } = scope;
    return <AndroidNotificationGuide key={jsonKey(scopeKey, generation)} scope={scopeKey} />;
  }
  const title = choose("请阅读服务器规则", "Review server rules");
  return (
    <MotionModal aria-label={title} visible={active && pending !== undefined} animationType="slide">
      {pending ? (
        <PolicyPage key={pending.revision} title={title}>
          <PolicyText value={pending} />
          <FormNotice
            readError={issue}
            onRetry={read}
            retryLabel={choose("重新读取服务器规则", "Reload server rules")}
            busy={busy}
          />
          <Action
            title={choose("我已阅读并同意使用规则", "I have read and agree to the terms")}
            disabled={busy || issue !== ""}
            onPress={() => agree(pending)}
          />
          <Action
            secondary
            title={choose("暂不同意，退出登录", "Decline and sign out")}
            onPress={() => void logout()}
          />
        </PolicyPage>
      ) : null}
    </MotionModal>
  );
}
