import { StyleSheet, Text, View } from "react-native";
import { bilingual } from "../../../core/i18n/localizedText";
import type { ContactShare } from "../../../core/social/contacts/shareLinks";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { Feedback } from "../../ui/feedback/feedback";
import { useChatPage } from "../../ui/page/productContext";
import { useAction } from "../../ui/page/useAction";
import { MessageCardFrame } from "./MessageCardFrame";

export interface ContactShareCardProps {
  readonly card: ContactShare;
  readonly color: string;
  readonly onLongPress: () => void;
}

/** A contact that somebody sent into the chat. */
export function ContactShareCard({ card, color, onLongPress }: ContactShareCardProps) {
  const { userId, displayName, instanceId } = card;
  const { active, instance, push } = useChatPage();
  const { choose, rowDirection, textAlign } = useLocale();
  const action = useAction(userId);
  const open = () => {
    if (instanceId === instance.instanceId) {
      push({ kind: "contact", contact: { userId, displayName, isFromCard: true } });
      return;
    }
    action.setError(
      bilingual(
        "此联系人属于其他服务器，请先切换服务器。",
        "This contact belongs to another server. Switch servers first.",
      ),
    );
  };
  return (
    <>
      <MessageCardFrame
        label={displayName}
        caption={choose("联系人名片 · 查看资料", "Contact card · View profile")}
        color={color}
        disabled={!active}
        onPress={open}
        onLongPress={onLongPress}
      >
        <View style={[styles.person, { flexDirection: rowDirection }]}>
          <Avatar name={displayName} userId={userId} size={40} readEnabled={active} />
          <Text numberOfLines={2} style={[styles.name, { color, textAlign }]}>
            {displayName}
          </Text>
        </View>
      </MessageCardFrame>
      <Feedback error={action.error} setError={action.setError} />
    </>
  );
}

const styles = StyleSheet.create({
  person: { alignItems: "center", gap: 10 },
  name: { flex: 1, minWidth: 0, fontSize: 15, lineHeight: 20, fontWeight: "700" },
});
