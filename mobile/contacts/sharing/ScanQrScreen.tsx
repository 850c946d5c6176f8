import { useRef, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual, renderLocalizedText } from "../../../core/i18n/localizedText";
import { parseContactQr } from "../../../core/social/contacts/contactQr";
import type { GroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import { parseGroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import { useNativeGroupDrafts } from "../../groups/workflow/NativeGroupWorkflowProvider";
import { useLocale } from "../../i18n/LocaleContext";
import { canAccessAccountSettings } from "../../shell/account/accountAccess";
import { Action } from "../../ui/Action";
import { Feedback } from "../../ui/feedback/feedback";
import { Header } from "../../ui/Header";
import { useProduct } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { s } from "../../ui/theme/styles";
import { useTheme } from "../../ui/theme/ThemeContext";
import { findContact } from "../kit/findContact";
import { NativeQrScanner } from "./NativeQrScanner";

const OUT_OF_DATE = bilingual(
  "二维码已失效，请对方重新分享。",
  "This QR code is out of date. Ask the person to share it again.",
);
const NOT_CONNECTED = bilingual(
  "连接尚未恢复，请稍后重新扫描。",
  "Connection is not ready yet. Scan again shortly.",
);

/** Reads one code at a time and goes on to what it names. */
export function ScanQrScreen() {
  const { api, instance, user, snapshot, active, push, back } = useProduct();
  const { admission, touch } = useNativeGroupDrafts();
  const { choose, language, textAlign } = useLocale();
  const theme = useTheme();
  const action = useAction();
  const [refusal, setRefusal] = useState<LocalizedText>();
  const isHandled = useRef(false);
  const error = refusal ? renderLocalizedText(refusal, language) : action.readError;

  const receive = (text: string) => {
    if (!active || isHandled.current) return;
    isHandled.current = true;
    const code = readScannedCode(text, instance.instanceId, user.id);
    if (code.kind === "refused") {
      setRefusal(code.reason);
    } else if (code.kind === "group") {
      const { groupId } = code.invitation;
      admission.targetId = groupId;
      admission.search = groupId;
      admission.invitation = code.invitation;
      touch();
      push({ kind: "group-match", groupId }, "replace");
    } else if (!canAccessAccountSettings(snapshot)) {
      setRefusal(NOT_CONNECTED);
    } else {
      const { userId, username } = code;
      const route = { kind: "add-contact", username, expectedUserId: userId } as const;
      void action.runRead(
        (signal) => {
          // Whoever comes back to the page finds neither an answer nor an error, and scans anew.
          signal.addEventListener("abort", () => {
            isHandled.current = false;
          });
          return findContact(api, user, route, username, signal);
        },
        (match) => {
          if (match) push(match, "replace");
          else setRefusal(OUT_OF_DATE);
        },
      );
    }
  };
  const scanAgain = () => {
    isHandled.current = false;
    setRefusal(undefined);
    action.setReadError("");
  };
  return (
    <View style={s.screen}>
      <Header title={choose("扫描二维码", "Scan QR Code")} literalTitle back={back} />
      <Text style={[styles.explanation, { color: theme.secondary, textAlign }]}>
        {choose(
          "将联系人或群组二维码放入取景框。识别后仍需确认添加或入群。",
          "Point the camera at a contact or group QR code. Adding or joining still requires confirmation.",
        )}
      </Text>
      <NativeQrScanner active={active && !error && !action.busy} onCode={receive} />
      {error ? (
        <>
          <Feedback readError={error} />
          <Action title={choose("重新扫描", "Scan Again")} onPress={scanAgain} />
        </>
      ) : null}
    </View>
  );
}

/** What a scanned code leads to, or why it leads nowhere. */
type ScannedCode =
  | { readonly kind: "group"; readonly invitation: GroupInvitation }
  | { readonly kind: "contact"; readonly userId: string; readonly username: string }
  | { readonly kind: "refused"; readonly reason: LocalizedText };

function readScannedCode(text: string, instanceId: string, ownId: string): ScannedCode {
  const refuse = (zh: string, en: string): ScannedCode => ({
    kind: "refused",
    reason: bilingual(zh, en),
  });
  const invitation = parseGroupInvitation(text);
  if (invitation) {
    if (invitation.instanceId === instanceId) return { kind: "group", invitation };
    return refuse(
      "邀请属于其他服务器，请先切换服务器。",
      "This invitation belongs to another server. Switch servers first.",
    );
  }
  const reading = parseContactQr(text, instanceId);
  if (reading.ok) {
    const { userId, username } = reading.contact;
    return userId === ownId
      ? refuse("这是你自己的二维码。", "This is your own QR code.")
      : { kind: "contact", userId, username };
  }
  return reading.reason === "other-instance"
    ? refuse(
        "此二维码属于其他服务器，请先切换到对应服务器。",
        "This QR code belongs to another server. Switch servers first.",
      )
    : refuse(
        "这不是有效的联系人或群组二维码。",
        "This is not a valid Pelio Chat contact or group QR code.",
      );
}

const styles = StyleSheet.create({
  explanation: { marginHorizontal: 24, marginVertical: 16, fontSize: 14, lineHeight: 21 },
});
