import { memo, useRef } from "react";
import { View } from "react-native";
import { isChatListFilter } from "../../../core/messages/chats/chatListFilter";
import type { SessionPhase } from "../../../core/session/state/SessionSnapshot";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import type { ChatHistoryActivity } from "../../ui/lists/ChatHistoryActivity";
import { MainHeaderButton } from "../../ui/MainHeader";
import type { ProductContextValue } from "../../ui/page/contracts";
import { useTheme } from "../../ui/theme/ThemeContext";
import { folderName } from "../folders/folderName";
import { ChatListHeader } from "./ChatListHeader";
import type { ChatsHomeState } from "./ChatsHomeState";
import type { ChatRows } from "./useChatRows";

export interface HomeHeaderProps {
  readonly state: ChatsHomeState;
  readonly filter: ChatRows["filter"];
  readonly openFolder: ChatRows["openFolder"];
  readonly active: boolean;
  readonly phase: SessionPhase;
  readonly push: ProductContextValue["push"];
  readonly selecting: boolean;
  readonly menuOpen: boolean;
  readonly busy: boolean;
  readonly topInset: number;
  readonly activity: ChatHistoryActivity;
  readonly reading: boolean;
}

/** The title bar of the chats, or of the open folder. A message does not redraw it. */
export const HomeHeader = memo(function HomeHeader({
  state,
  filter,
  openFolder,
  active,
  phase,
  push,
  selecting,
  menuOpen,
  busy,
  topInset,
  activity,
  reading,
}: HomeHeaderProps) {
  const theme = useTheme();
  const { t, choose, rtl } = useLocale();
  const menuButton = useRef<View>(null);
  const openMenu = () =>
    menuButton.current?.measureInWindow((_x, y, _width, height) =>
      state.openMenu(Math.max(y + height + 4, topInset + 56)),
    );
  const done = (
    <MainHeaderButton label={t("完成")} onPress={() => state.setSelecting(false)}>
      <NativeIcon name="check" size={20} color={theme.text} />
    </MainHeaderButton>
  );
  if (!isChatListFilter(filter)) {
    return (
      <ChatListHeader
        title={openFolder ? folderName(openFolder, choose) : "聊天"}
        literalTitle={openFolder !== undefined}
        active={active}
        phase={phase}
        history={activity}
        reading={reading}
        left={
          <MainHeaderButton label={t("返回")} onPress={state.closeFolder}>
            <NativeIcon
              name={rtl ? "chevron-right" : "chevron-left"}
              size={20}
              color={theme.text}
            />
          </MainHeaderButton>
        }
        right={
          selecting ? (
            done
          ) : (
            <MainHeaderButton
              label={t("编辑分组")}
              onPress={() => push({ kind: "chat-folder-edit", folderId: filter })}
            >
              <NativeIcon name="edit" size={20} color={theme.text} />
            </MainHeaderButton>
          )
        }
      />
    );
  }
  return (
    <ChatListHeader
      title="聊天"
      active={active}
      phase={phase}
      history={activity}
      reading={reading}
      left={
        <View ref={menuButton}>
          <MainHeaderButton
            label={choose("聊天菜单", "Chat menu")}
            expanded={menuOpen}
            disabled={busy}
            onPress={openMenu}
          >
            <NativeIcon name="more" size={20} color={theme.text} />
          </MainHeaderButton>
        </View>
      }
      right={
        selecting ? (
          done
        ) : (
          <MainHeaderButton label={t("新建")} onPress={() => push({ kind: "new-chat" })}>
            <NativeIcon name="plus" size={20} color={theme.text} />
          </MainHeaderButton>
        )
      }
    />
  );
});
