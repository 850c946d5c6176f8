import type { ChatMessage } from "../../../core/messages/chatMessage";
import type {
  ChatOrganizationFolder,
  ChatOrganizationTarget,
} from "../../../core/messages/organizationRecords";
import { useLocale } from "../../i18n/LocaleContext";
import { Avatar } from "../../ui/Avatar";
import { RowVisibility } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { Row } from "../../ui/Row";
import { type ChatListRow, type ChatTitles, chatRowKey } from "./chatListRows";
import { FolderRowView } from "./FolderRowView";
import { type ChatRowActions, HomeConversationRow } from "./HomeConversationRow";

/** What the rows of one drawing have in common. */
export interface ChatListView extends ChatTitles {
  readonly selecting: boolean;
  readonly selected: ReadonlySet<string>;
  readonly openRow: string | undefined;
  readonly hydrating: boolean;
  readonly unreadCounts: ReadonlyMap<string, number | undefined>;
  readonly pressDisabled: boolean;
  readonly swipeDisabled: boolean;
  readonly targetsDisabled: boolean;
  readonly timeOf: (message: ChatMessage | undefined) => string;
  readonly actions: { readonly current: ChatRowActions };
  readonly openFolder: (folderId: string) => void;
  readonly openTarget: (target: ChatOrganizationTarget) => void;
}

export interface ChatListItemProps {
  readonly row: ChatListRow;
  readonly view: ChatListView;
  readonly visibleKeys: VisibleKeyStore;
}

export function ChatListItem({ row, view, visibleKeys }: ChatListItemProps) {
  switch (row.kind) {
    case "folder":
      return <FolderItem folder={row.folder} view={view} />;
    case "target":
      return (
        <RowVisibility store={visibleKeys} id={chatRowKey(row)}>
          {(visible) => <TargetItem target={row.target} visible={visible} view={view} />}
        </RowVisibility>
      );
    case "conversation": {
      const { conversation } = row;
      const { id, recipient, title, latestMessage } = conversation;
      return (
        <HomeConversationRow
          item={conversation}
          title={view.title(recipient, title)}
          time={view.timeOf(latestMessage)}
          divider
          open={id === view.openRow}
          visibleKeys={visibleKeys}
          editing={view.selecting}
          checked={view.selected.has(id)}
          disabled={view.pressDisabled}
          swipeDisabled={view.swipeDisabled}
          actions={view.actions}
        />
      );
    }
  }
}

interface FolderItemProps {
  readonly folder: ChatOrganizationFolder;
  readonly view: ChatListView;
}

const FolderItem = ({ folder, view }: FolderItemProps) => (
  <FolderRowView
    folder={folder}
    unread={view.unreadCounts.get(folder.id)}
    divider
    disabled={view.selecting}
    onPress={() => view.openFolder(folder.id)}
  />
);

interface TargetItemProps {
  readonly target: ChatOrganizationTarget;
  readonly visible: boolean;
  readonly view: ChatListView;
}

/** A chat of the open folder that is not loaded yet. */
function TargetItem({ target, visible, view }: TargetItemProps) {
  const { choose } = useLocale();
  const { kind, id } = target;
  return (
    <Row
      title={view.title(target, id)}
      literalTitle
      subtitle={
        view.hydrating
          ? choose("正在加载会话…", "Loading chat…")
          : choose("会话尚未加载，点击重新打开", "Chat is not loaded. Tap to open it.")
      }
      literalSubtitle
      disabled={view.targetsDisabled}
      onPress={() => view.openTarget(target)}
      leading={
        <Avatar
          name={view.originalTitle(target, id)}
          size={56}
          showPresence
          readEnabled={visible}
          {...(kind === "user" ? { userId: id } : { groupId: id })}
        />
      }
    />
  );
}
