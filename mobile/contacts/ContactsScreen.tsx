import { memo, type RefObject, useCallback, useEffect, useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { Contact } from "../../core/social/contacts/contacts";
import { useLocale } from "../i18n/LocaleContext";
import { useOrganizationDirectory } from "../product/folders/OrganizationProvider";
import { useRememberDirectoryPage } from "../product/folders/useRememberDirectoryPage";
import { Avatar } from "../ui/Avatar";
import { Feedback } from "../ui/feedback/feedback";
import { Header } from "../ui/Header";
import { HeaderButton } from "../ui/HeaderButton";
import { MainHeaderIcon } from "../ui/icons/MainHeaderIcon";
import { NativeIcon } from "../ui/icons/NativeIcon";
import { ListSearchField } from "../ui/lists/SearchPanes";
import { createSearchDraft } from "../ui/lists/searchDraft";
import { useKeptPages } from "../ui/lists/useKeptPages";
import { MainHeader, MainHeaderButton } from "../ui/MainHeader";
import { useProduct } from "../ui/page/productContext";
import { PHASE_LABELS } from "../ui/page/texts";
import { useAction } from "../ui/page/useAction";
import { useLatest } from "../ui/page/useLatest";
import { Row } from "../ui/Row";
import { s } from "../ui/theme/styles";
import { useTheme } from "../ui/theme/ThemeContext";
import { ContactSortMenu } from "./ContactSortMenu";
import { DirectoryHeader, PickerHeader } from "./ContactsHeader";
import type { RenderContact } from "./kit/ContactLayer";
import { contactItem } from "./kit/contactItem";
import { IndexedContacts } from "./kit/IndexedContacts";
import { useContactTitle } from "./kit/useContactTitle";

export interface ContactsScreenProps {
  /** Picks a friend to write to, in place of browsing them. */
  readonly compose?: boolean;
  readonly bottomInset?: number;
}

const PAGE = 30;

/** The friends of the account on this server. */
export function ContactsScreen({ compose = false, bottomInset = 0 }: ContactsScreenProps) {
  const { session, snapshot, ready, active, push, openChat } = useProduct();
  const { deletedFriends, reconcileLoadedFriends } = useProduct();
  const { scope, generation, contactsRevision, recoveryRevision } = snapshot;
  const [draft] = useState(createSearchDraft);
  const action = useAction();
  const list = JSON.stringify([scope?.scopeKey ?? null, generation]);
  const page = useKeptPages({
    load: async (cursor: string | undefined) => {
      const request = { limit: PAGE, ...(cursor !== undefined && { cursor }) };
      const friends = await session.listFriends(request);
      // Whoever was deleted while this was read may still be among them.
      const isCurrent = session.snapshot.contactsRevision === contactsRevision;
      if (isCurrent) reconcileLoadedFriends(friends.items);
      return friends;
    },
    keyOf: userIdOf,
    list,
    revision: ready && active ? `${contactsRevision}:${recoveryRevision}` : undefined,
  });
  const { cursor } = page;
  const items = useMemo(() => {
    if (deletedFriends.size === 0) return page.items;
    return page.items.filter(({ userId }) => !deletedFriends.has(userId));
  }, [page.items, deletedFriends]);

  const { store } = useOrganizationDirectory();
  const titleFor = useContactTitle();
  useRememberDirectoryPage(store, items, active, contactItem);

  const press = useLatest((contact: Contact) => {
    if (!compose) push({ kind: "contact", contact });
    else {
      void action.run(
        () => session.openConversation({ kind: "user", id: contact.userId }),
        openChat,
      );
    }
  });
  const disabled = !ready || action.busy;
  const ListHeader = compose ? PickerHeader : DirectoryHeader;
  const renderContact = useCallback<RenderContact>(
    (contact, title, visible, dividerBefore) => (
      <ContactRow
        contact={contact}
        title={title}
        readAvatar={visible}
        dividerBefore={dividerBefore}
        disabled={disabled}
        press={press}
      />
    ),
    [disabled, press],
  );
  return (
    <View style={s.screen}>
      {compose ? <PickerBar /> : <TabBar updating={active && page.busy} />}
      <View style={compose && styles.underBar}>
        <ListSearchField
          draft={draft}
          placeholder={cursor === undefined ? "搜索联系人" : "搜索已加载的联系人"}
        />
      </View>
      <Feedback error={action.error} busy={action.busy} />
      <IndexedContacts
        page={{ ...page, items }}
        titleFor={titleFor}
        draft={draft}
        scope={list}
        enabled={active && ready}
        bottomInset={bottomInset}
        header={(hasRows) => (
          <ListHeader loaded={hasRows ? items.length : 0} hasMore={cursor !== undefined} />
        )}
        renderContact={renderContact}
      />
    </View>
  );
}

const userIdOf = ({ userId }: Contact): string => userId;

function TabBar({ updating }: { readonly updating: boolean }) {
  const theme = useTheme();
  const { choose } = useLocale();
  const { snapshot, active, push } = useProduct();
  // Nobody can be opened then.
  const isAway = snapshot.phase === "reconnecting";
  const [sorting, setSorting] = useState(false);
  useEffect(() => {
    if (!active) setSorting(false);
  }, [active]);
  return (
    <>
      <MainHeader
        title={isAway ? PHASE_LABELS.reconnecting : "通讯录"}
        updating={updating}
        left={
          <MainHeaderButton
            label={choose("联系人排序", "Sort Contacts")}
            expanded={sorting}
            onPress={() => setSorting(true)}
          >
            <MainHeaderIcon name="sort" color={theme.text} />
          </MainHeaderButton>
        }
        right={
          <MainHeaderButton
            label={choose("添加朋友", "Add Friend")}
            onPress={() => push({ kind: "add-contact" })}
          >
            <NativeIcon name="user-plus" color={theme.text} />
          </MainHeaderButton>
        }
      />
      <ContactSortMenu visible={active && sorting} onClose={() => setSorting(false)} />
    </>
  );
}

function PickerBar() {
  const { push, back } = useProduct();
  return (
    <Header
      title="新建消息"
      back={back}
      right={
        <HeaderButton
          title="添加朋友"
          icon="user-plus"
          outlined
          onPress={() => push({ kind: "add-contact" })}
        />
      }
    />
  );
}

interface ContactRowProps {
  readonly contact: Contact;
  readonly title: string;
  readonly readAvatar: boolean;
  readonly dividerBefore: boolean;
  readonly disabled: boolean;
  /** Always the handler of the screen's newest drawing. */
  readonly press: RefObject<(contact: Contact) => void>;
}

const ContactRow = memo(function ContactRow({
  contact,
  title,
  readAvatar,
  dividerBefore,
  disabled,
  press,
}: ContactRowProps) {
  const { choose } = useLocale();
  const { userId, displayName } = contact;
  const own = choose("原名：{value0}", "Original: {value0}", { value0: displayName });
  return (
    <Row
      title={title}
      literalTitle
      subtitle={title === displayName ? undefined : own}
      literalSubtitle
      leading={<Avatar name={displayName} userId={userId} size={44} readEnabled={readAvatar} />}
      chevron={false}
      dividerBefore={dividerBefore}
      disabled={disabled}
      onPress={() => press.current(contact)}
    />
  );
});

const styles = StyleSheet.create({ underBar: { paddingTop: 8 } });
