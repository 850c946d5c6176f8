import type { ListRenderItemInfo } from "@shopify/flash-list";
import {
  createContext,
  memo,
  type ReactElement,
  type ReactNode,
  type Ref,
  useCallback,
  useContext,
  useMemo,
} from "react";
import { type RefreshControlProps, StyleSheet, Text, View } from "react-native";
import type { ContactIndex } from "../../../core/social/contacts/contactIndex";
import type { Contact } from "../../../core/social/contacts/contacts";
import { RowList, type RowListRef } from "../../../platform/RowList";
import { useLocale } from "../../i18n/LocaleContext";
import { type RowVisibilityBundle, useVisibleKey } from "../../ui/lists/rowVisibility";
import type { VisibleKeyStore } from "../../ui/lists/VisibleKeyStore";
import { useTheme } from "../../ui/theme/ThemeContext";
import { LETTER_RAIL_WIDTH } from "./LetterRail";

type ContactRow = ContactIndex["rows"][number];

/** Draws a row; `visible` while it is on the screen, `dividerBefore` unless it is the first of its letter. */
export type RenderContact = (
  contact: Contact,
  title: string,
  visible: boolean,
  dividerBefore: boolean,
) => ReactNode;

/** Ends the rows. A jump to the last letters reaches only as far as the last entry of the list. */
const END = "end";

/** Whether a row begins its letter stands in the row itself: a list that stays still under a finger keeps it too. */
interface Item extends ContactRow {
  readonly isFirst: boolean;
}

type Entry = Item | typeof END;

export type ContactListRef = RowListRef<Entry>;

/** Leaves the letters their room. */
export const besideRail = { paddingRight: LETTER_RAIL_WIDTH };

export interface ContactLayerProps {
  readonly index: ContactIndex;
  readonly listRef: Ref<ContactListRef>;
  readonly visibility: RowVisibilityBundle;
  readonly bottomInset: number;
  readonly header: ReactElement | null;
  readonly footer: ReactElement | null;
  readonly empty: ReactElement | null;
  readonly refreshControl: ReactElement<RefreshControlProps>;
  readonly renderContact: RenderContact;
}

const DRAW_DISTANCE = 480;
const STAY = { disabled: true };

/** One list of contacts under their letters: all of them, or those that a search has found. */
export function ContactLayer({
  index,
  listRef,
  visibility,
  bottomInset,
  header,
  footer,
  empty,
  refreshControl,
  renderContact,
}: ContactLayerProps) {
  const { rows, starts } = index;
  const { visibleKeys, ...viewability } = visibility;
  const end = (
    <>
      {footer}
      <View style={{ height: bottomInset + 12 }} />
    </>
  );
  // Another function draws every row anew.
  const renderItem = useCallback(
    ({ item }: ListRenderItemInfo<Entry>) =>
      item === END ? (
        <ListEnd />
      ) : (
        <ContactItem {...item} visibleKeys={visibleKeys} renderContact={renderContact} />
      ),
    [visibleKeys, renderContact],
  );
  const hasRows = rows.length > 0;
  const entries = useMemo<readonly Entry[]>(() => {
    const items = rows.map((row, at) => ({ ...row, isFirst: starts.get(row.initial) === at }));
    return items.length > 0 ? [...items, END] : [];
  }, [rows, starts]);
  return (
    <ListEndContext value={end}>
      <RowList
        ref={listRef}
        data={entries}
        renderItem={renderItem}
        keyExtractor={keyOf}
        getItemType={typeOf}
        drawDistance={DRAW_DISTANCE}
        maintainVisibleContentPosition={STAY}
        {...viewability}
        keyboardShouldPersistTaps="handled"
        refreshControl={refreshControl}
        contentContainerStyle={hasRows && besideRail}
        ListHeaderComponent={header}
        ListFooterComponent={hasRows ? null : end}
        ListEmptyComponent={empty}
      />
    </ListEndContext>
  );
}

const ListEndContext = createContext<ReactNode>(null);
const ListEnd = () => useContext(ListEndContext);

const keyOf = (entry: Entry): string => (entry === END ? END : entry.contact.userId);
const typeOf = (entry: Entry): string => (entry === END ? END : "contact");

interface ContactItemProps extends Item {
  readonly visibleKeys: VisibleKeyStore;
  readonly renderContact: RenderContact;
}

const ContactItem = memo(function ContactItem({
  contact,
  title,
  initial,
  isFirst,
  visibleKeys,
  renderContact,
}: ContactItemProps) {
  const visible = useVisibleKey(visibleKeys, contact.userId);
  return (
    <>
      {isFirst ? <LetterCaption letter={initial} /> : null}
      <View style={styles.row}>{renderContact(contact, title, visible, !isFirst)}</View>
    </>
  );
});

function LetterCaption({ letter }: { readonly letter: string }) {
  const theme = useTheme();
  const { textAlign } = useLocale();
  return (
    <Text
      role="heading"
      aria-level={3}
      style={[styles.letter, { color: theme.secondary, textAlign }]}
    >
      {letter}
    </Text>
  );
}

const styles = StyleSheet.create({
  /** Brings the pictures under the captions. */
  row: { paddingHorizontal: 6 },
  letter: {
    paddingHorizontal: 20,
    paddingTop: 12,
    paddingBottom: 2,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: "600",
  },
});
