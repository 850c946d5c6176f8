import { type ReactElement, useMemo, useRef } from "react";
import { ScrollView, View } from "react-native";
import {
  type ContactTitle,
  createPagedContactSearch,
} from "../../../core/social/contacts/contactIndex";
import type { Contact } from "../../../core/social/contacts/contacts";
import { useLocale } from "../../i18n/LocaleContext";
import { Empty } from "../../ui/Empty";
import { Feedback } from "../../ui/feedback/feedback";
import { PullToRefresh } from "../../ui/lists/refresh";
import { useRowVisibility } from "../../ui/lists/rowVisibility";
import { SearchListLayers, useSearchSnapshot } from "../../ui/lists/SearchPanes";
import type { SearchDraft } from "../../ui/lists/searchDraft";
import type { useKeptPages } from "../../ui/lists/useKeptPages";
import { useProduct } from "../../ui/page/productContext";
import { PHASE_LABELS } from "../../ui/page/texts";
import { s } from "../../ui/theme/styles";
import { besideRail, ContactLayer, type ContactListRef, type RenderContact } from "./ContactLayer";
import { LetterRail } from "./LetterRail";
import { useLetterJump } from "./letterJump";
import { More } from "./More";

export interface IndexedContactsProps {
  readonly page: ReturnType<typeof useKeptPages<Contact>>;
  /** Keep it the same function while no title can have changed: another one sorts the list anew. */
  readonly titleFor: ContactTitle;
  readonly draft: SearchDraft;
  /** Names the listing; another one begins anew. */
  readonly scope: string;
  /** The list may read pages and jump to letters. */
  readonly enabled: boolean;
  readonly bottomInset?: number;
  /** Stands above the rows; told whether there are any. */
  readonly header?: (hasRows: boolean) => ReactElement;
  readonly renderContact: RenderContact;
}

/** Contacts under their letters, with a search over those that are loaded. */
export function IndexedContacts({
  page,
  titleFor,
  draft,
  scope,
  enabled,
  bottomInset = 0,
  header,
  renderContact,
}: IndexedContactsProps) {
  const { language } = useLocale();
  const { active, ready, snapshot } = useProduct();
  // Another listing is indexed anew.
  const indexOf = useMemo(
    () => createPagedContactSearch(titleFor, language),
    [titleFor, language, scope],
  );
  const { ordered, select } = indexOf(page.items);
  const found = useSearchSnapshot(draft, select);
  const shown = found ?? ordered;
  const hasRows = shown.rows.length > 0;

  const fullList = useRef<ContactListRef>(null);
  const foundList = useRef<ContactListRef>(null);
  const fullVisibility = useRowVisibility(active && found === undefined);
  const foundVisibility = useRowVisibility(active && found !== undefined);
  const { press, cancel } = useLetterJump({
    draft,
    scope,
    enabled,
    failed: page.error !== "",
    busy: page.growing,
    starts: shown.starts,
    cursor: page.cursor,
    more: page.more,
    scrollTo: (index) =>
      void (found ? foundList : fullList).current?.scrollToIndex({ index, animated: false }),
  });

  const refresh = () => {
    cancel();
    return page.refresh();
  };
  const refreshControl = <PullToRefresh onRefresh={refresh} disabled={!enabled} />;
  const footer = <More cursor={page.cursor} busy={!enabled || page.growing} onPress={page.more} />;
  const isSettled = page.loaded && page.error === "";
  const empty = (title: string) => {
    if (isSettled) return <Empty title={title} icon="contacts" />;
    return ready ? null : <Empty title={PHASE_LABELS[snapshot.phase]} icon="contacts" />;
  };

  const renderList = (searching: boolean) => {
    const index = searching ? shown : ordered;
    return (
      <ContactLayer
        index={index}
        listRef={searching ? foundList : fullList}
        visibility={searching ? foundVisibility : fullVisibility}
        bottomInset={bottomInset}
        header={header?.(index.rows.length > 0) ?? null}
        footer={footer}
        empty={empty("暂无联系人")}
        refreshControl={refreshControl}
        renderContact={renderContact}
      />
    );
  };
  const renderEmpty = () => (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      refreshControl={refreshControl}
      contentContainerStyle={[besideRail, { paddingBottom: bottomInset + 12 }]}
    >
      {header?.(false)}
      {empty("没有匹配的联系人")}
      {footer}
    </ScrollView>
  );
  const live = enabled && hasRows;
  const { starts } = live ? shown : ordered;
  return (
    <View style={s.grow}>
      <Feedback readError={page.error} onRetry={page.retry} busy={page.busy} />
      <View style={s.grow}>
        <SearchListLayers
          searching={found !== undefined}
          hasMatches={hasRows}
          renderEmpty={renderEmpty}
          renderList={renderList}
        />
        {/* It stays while the page is covered, so that the rows do not move under it. */}
        {ordered.rows.length > 0 ? (
          <LetterRail
            live={live}
            bottomInset={bottomInset}
            isEnabled={(letter) => starts.has(letter) || page.cursor !== undefined}
            onPress={press}
          />
        ) : null}
      </View>
    </View>
  );
}
