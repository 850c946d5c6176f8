import type { LocalizedText } from "../../../core/i18n/localize";
import { bilingual } from "../../../core/i18n/localizedText";
import { parseContactQr } from "../../../core/social/contacts/contactQr";
import type { GroupInvitation } from "../../../core/social/contacts/groupInvitationLink";
import { parseGroupInvitation } from "../../../core/social/contacts/groupInvitationLink";

/** What a scanned code leads to, or why it leads nowhere. */
export type ScannedCode =
  | { readonly kind: "group"; readonly invitation: GroupInvitation }
  | { readonly kind: "contact"; readonly userId: string; readonly username: string }
  | { readonly kind: "refused"; readonly reason: LocalizedText };

export function readScannedCode(text: string, instanceId: string, ownId: string): ScannedCode {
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
