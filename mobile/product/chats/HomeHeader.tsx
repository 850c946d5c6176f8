import { useRef } from "react";
import { View } from "react-native";
import { isChatListFilter } from "../../../core/messages/chats/chatListFilter";
import { useLocale } from "../../i18n/LocaleContext";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import type { ChatHistoryActivity } from "../../ui/lists/ChatHistoryActivity";
import { MainHeaderButton } from "../../ui/MainHeader";
import { useProduct } from "../../ui/page/productContext";
import { useTheme } from "../../ui/theme/ThemeContext";
import { folderName } from "../folders/folderName";
import { ChatListHeader } from "./ChatListHeader";
import type { ChatsHomeState } from "./ChatsHomeState";
import type { ChatRows } from "./useChatRows";

export interface HomeHeaderProps {
  readonly state: ChatsHomeState;
  readonly chats: ChatRows;
  readonly selecting: boolean;
  readonly menuOpen: boolean;
  readonly busy: boolean;
  readonly topInset: number;
  readonly activity: ChatHistoryActivity;
  readonly reading: boolean;
}

/** The title bar of the chats, or of the open folder. */
export function HomeHeader({
  state,
  chats,
  selecting,
  menuOpen,
  busy,
  topInset,
  activity,
  reading,
}: HomeHeaderProps) {
  const theme = useTheme();
  const { t, choose, rtl } = useLocale();
  const { push } = useProduct();
  const menuButton = useRef<View>(null);
  const openMenu = () =>
    menuButton.current?.measureInWindow((_x, y, _width, height) =>
      state.openMenu(Math.max(y + height + 4, topInset + 56)),
    );
  const { filter, openFolder } = chats;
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
}
