import { FlashList, type FlashListRef, type ListRenderItemInfo } from "@shopify/flash-list";
import { memo, type ReactElement, type ReactNode, type Ref, useCallback, useMemo } from "react";
import { type RefreshControlProps, StyleSheet, Text } from "react-native";
import type { Contact, ContactIndex } from "../../core/index";
import { useLocale } from "../i18n/LocaleContext";
import { type RowVisibilityBundle, useVisibleKey, type VisibleKeyStore } from "../ui/rowStores";
import { useTheme } from "../ui/ThemeContext";
import { LETTER_RAIL_WIDTH } from "./LetterRail";

type ContactRow = ContactIndex["rows"][number];

/** Draws a row; `visible` while it is on the screen, `dividerBefore` unless it is the first of its letter. */
export type RenderContact = (
  contact: Contact,
  title: string,
  visible: boolean,
  dividerBefore: boolean,
) => ReactNode;

export type ContactListRef = FlashListRef<ContactRow>;

export interface ContactLayerProps {
  readonly index: ContactIndex;
  readonly listRef: Ref<ContactListRef>;
  readonly visibility: RowVisibilityBundle;
  /** False while the list waits behind a search. */
  readonly inFront: boolean;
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
  inFront,
  bottomInset,
  header,
  footer,
  empty,
  refreshControl,
  renderContact,
}: ContactLayerProps) {
  const { rows, starts } = index;
  const { visibleKeys, ...viewability } = visibility;
  const renderItem = useCallback(
    ({ item, index: position }: ListRenderItemInfo<ContactRow>) => (
      <ContactItem
        row={item}
        isFirst={starts.get(item.initial) === position}
        visibleKeys={visibleKeys}
        inFront={inFront}
        renderContact={renderContact}
      />
    ),
    [starts, visibleKeys, inFront, renderContact],
  );
  const hasRows = rows.length > 0;
  const contentStyle = useMemo(
    () => ({ paddingBottom: bottomInset + 12, paddingRight: hasRows ? LETTER_RAIL_WIDTH : 0 }),
    [bottomInset, hasRows],
  );
  return (
    <FlashList
      ref={listRef}
      data={rows}
      renderItem={renderItem}
      keyExtractor={keyOf}
      drawDistance={DRAW_DISTANCE}
      maintainVisibleContentPosition={STAY}
      {...viewability}
      keyboardShouldPersistTaps="handled"
      refreshControl={refreshControl}
      contentContainerStyle={contentStyle}
      ListHeaderComponent={header}
      ListFooterComponent={footer}
      ListEmptyComponent={empty}
    />
  );
}

const keyOf = ({ contact }: ContactRow): string => contact.userId;

interface ContactItemProps {
  readonly row: ContactRow;
  readonly isFirst: boolean;
  readonly visibleKeys: VisibleKeyStore;
  readonly inFront: boolean;
  readonly renderContact: RenderContact;
}

const ContactItem = memo(function ContactItem({
  row: { contact, title, initial },
  isFirst,
  visibleKeys,
  inFront,
  renderContact,
}: ContactItemProps) {
  const visible = useVisibleKey(visibleKeys, contact.userId, inFront);
  return (
    <>
      {isFirst ? <LetterCaption letter={initial} /> : null}
      {renderContact(contact, title, visible, !isFirst)}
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
  letter: {
    paddingHorizontal: 20,
    paddingTop: 12,
    paddingBottom: 2,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: "600",
  },
});
