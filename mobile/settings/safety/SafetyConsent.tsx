import { useEffect, useEffectEvent, useState } from "react";
import { ActivityIndicator } from "react-native";
import type { ApiClient } from "../../../core/api/contract";
import type { PublicSafetyPolicy } from "../../../core/api/safetyRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Action } from "../../ui/Action";
import { FormNotice } from "../../ui/feedback/FormNotice";
import { MotionModal } from "../../ui/feedback/MotionModal";
import { useAction } from "../../ui/page/useAction";
import { useTheme } from "../../ui/theme/ThemeContext";
import { PolicyPage } from "./SafetyConsentPage";
import { PolicyText } from "./SafetyConsentText";

/** Opens the rules of a server before the person has an account there. */
export function PublicPolicyEntry({ api }: { readonly api: ApiClient }) {
  const { choose } = useLocale();
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const title = choose("服务器使用规则与隐私政策", "Server terms and privacy policy");
  return (
    <>
      <Action secondary title={title} onPress={() => setOpen(true)} />
      <MotionModal aria-label={title} visible={open} animationType="slide" onRequestClose={close}>
        {open ? <PublicPolicyView api={api} close={close} /> : null}
      </MotionModal>
    </>
  );
}

export interface PublicPolicyViewProps {
  readonly api: ApiClient;
  readonly close: () => void;
}

export function PublicPolicyView({ api, close }: PublicPolicyViewProps) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { runRead, busy, readError } = useAction(api);
  const [policy, setPolicy] = useState<PublicSafetyPolicy>();
  const read = () => void runRead((signal) => api.safety.policy(signal), setPolicy);
  const readFirst = useEffectEvent(read);
  // Read once for every server.
  useEffect(() => {
    readFirst();
  }, [api]);
  return (
    <PolicyPage
      title={choose("服务器使用规则与隐私政策", "Server terms and privacy policy")}
      back={close}
    >
      {busy ? (
        <ActivityIndicator
          color={theme.secondary}
          aria-label={choose("正在读取规则与隐私政策", "Loading terms and privacy policy")}
        />
      ) : null}
      <FormNotice readError={readError} onRetry={read} busy={busy} />
      {policy ? <PolicyText value={policy} /> : null}
    </PolicyPage>
  );
}

export interface RegistrationPolicyReviewProps {
  /** Visible while there is one. */
  readonly policy: PublicSafetyPolicy | undefined;
  readonly accept: (revision: number) => void;
  readonly close: () => void;
}

export function RegistrationPolicyReview({ policy, accept, close }: RegistrationPolicyReviewProps) {
  const { choose } = useLocale();
  const title = choose("注册前请阅读", "Review before registering");
  return (
    <MotionModal
      aria-label={title}
      visible={policy !== undefined}
      animationType="slide"
      onRequestClose={close}
    >
      {policy ? (
        <PolicyPage title={title} back={close}>
          <PolicyText value={policy} />
          <Action
            title={choose("我已阅读并同意，继续注册", "I agree, continue registration")}
            onPress={() => accept(policy.revision)}
          />
        </PolicyPage>
      ) : null}
    </MotionModal>
  );
}
