import { memo, type RefObject } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { joinLines } from "../../core/kernel/textBounds";
import type {
  FriendApplication,
  FriendApplicationsRequest,
  RespondFriendApplicationInput,
} from "../../core/social/contacts/contacts";
import { friendRequestDismissKey } from "../../core/social/workflows/requestBadge";
import { useLocale } from "../i18n/LocaleContext";
import { Avatar } from "../ui/Avatar";
import type { GlyphName } from "../ui/icons/glyphs";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { RowVisibility } from "../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../ui/lists/VisibleKeyStore";
import { Row } from "../ui/Row";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { SwipeDeleteRow } from "./SwipeDeleteRow";

export type RequestDirection = FriendApplicationsRequest["direction"];

/** What rows ask of their screen; always the handlers of its newest drawing. */
export interface FriendRequestActions {
  readonly open: (rowKey: string) => void;
  readonly close: (rowKey: string) => void;
  readonly dismiss: (dismissKey: string) => void;
  readonly respond: (
    request: FriendApplication,
    decision: RespondFriendApplicationInput["decision"],
  ) => void;
}

/** Names the request for taking it off the list; a newer one of the same person has another name. */
export const dismissKeyOf = (
  direction: RequestDirection,
  { from, to, createdAtMs }: FriendApplication,
): string => friendRequestDismissKey(direction, from.userId, to.userId, createdAtMs);

export interface FriendRequestRowProps {
  readonly item: FriendApplication;
  readonly rowKey: string;
  /** Its delete button shows. */
  readonly open: boolean;
  readonly direction: RequestDirection;
  readonly resolvedStatus: FriendApplication["status"];
  readonly active: boolean;
  readonly swipeDisabled: boolean;
  readonly actionsDisabled: boolean;
  readonly divider: boolean;
  readonly visibleKeys: VisibleKeyStore;
  readonly actions: RefObject<FriendRequestActions>;
}

export const FriendRequestRow = memo(function FriendRequestRow({
  item,
  rowKey,
  open,
  direction,
  resolvedStatus,
  active,
  swipeDisabled,
  actionsDisabled,
  divider,
  visibleKeys,
  actions,
}: FriendRequestRowProps) {
  const { t, choose } = useLocale();
  const person = direction === "incoming" ? item.from : item.to;
  const request =
    direction === "incoming"
      ? t("请求添加为好友")
      : choose("好友申请已发送", "Friend request sent");
  const canAnswer = direction === "incoming" && resolvedStatus === "pending";
  return (
    <SwipeDeleteRow
      open={open}
      disabled={swipeDisabled}
      onOpen={() => actions.current.open(rowKey)}
      onClose={() => actions.current.close(rowKey)}
      onDelete={() => actions.current.dismiss(dismissKeyOf(direction, item))}
    >
      <Row
        title={person.displayName}
        literalTitle
        subtitle={joinLines(item.message ?? "") || request}
        literalSubtitle
        dividerBefore={divider}
        leading={
          <RowVisibility store={visibleKeys} id={rowKey}>
            {(visible) => (
              <Avatar
                name={person.displayName}
                userId={person.userId}
                size={52}
                readEnabled={active && visible}
              />
            )}
          </RowVisibility>
        }
        value={canAnswer ? undefined : STATUS_LABELS[resolvedStatus]}
        trailing={
          canAnswer ? (
            <Answers
              disabled={actionsDisabled}
              answer={(decision) => actions.current.respond(item, decision)}
            />
          ) : undefined
        }
      />
    </SwipeDeleteRow>
  );
});

const STATUS_LABELS: Readonly<Record<FriendApplication["status"], string>> = {
  pending: "待处理",
  accepted: "已接受",
  rejected: "已拒绝",
};

interface AnswersProps {
  readonly disabled: boolean;
  readonly answer: (decision: RespondFriendApplicationInput["decision"]) => void;
}

function Answers({ disabled, answer }: AnswersProps) {
  const theme = useTheme();
  const { rowDirection } = useLocale();
  return (
    <View style={[styles.answers, { flexDirection: rowDirection }]}>
      <AnswerButton
        label="接受"
        icon="check"
        color={theme.dark ? "#4cd6a1" : "#147451"}
        fill="#22a87626"
        disabled={disabled}
        onPress={() => answer("accept")}
      />
      <AnswerButton
        label="拒绝"
        icon="close"
        color={theme.danger}
        fill="#df4b4922"
        disabled={disabled}
        onPress={() => answer("reject")}
      />
    </View>
  );
}

interface AnswerButtonProps {
  readonly label: string;
  readonly icon: GlyphName;
  readonly color: string;
  readonly fill: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function AnswerButton({ label, icon, color, fill, disabled, onPress }: AnswerButtonProps) {
  const { t } = useLocale();
  return (
    <Pressable
      role="button"
      aria-label={t(label)}
      hitSlop={4}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.answer,
        { backgroundColor: fill },
        (pressed || disabled) && s.dim,
      ]}
    >
      <NativeIcon name={icon} size={20} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  answers: { gap: 10 },
  answer: {
    width: 38,
    height: 38,
    borderRadius: 19,
    alignItems: "center",
    justifyContent: "center",
  },
});
