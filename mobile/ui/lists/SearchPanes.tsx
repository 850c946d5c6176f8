import { memo, type ReactNode, useCallback, useState } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { RetainedPane } from "../../../platform/RetainedPane";
import { useStore } from "../page/useStore";
import { SearchField, type SearchFieldProps } from "./SearchField";
import type { SearchDraft } from "./searchDraft";

export interface ListSearchFieldProps extends Omit<SearchFieldProps, "value" | "onChangeText"> {
  readonly draft: SearchDraft;
}

export const ListSearchField = memo(function ListSearchField({
  draft,
  ...field
}: ListSearchFieldProps) {
  const text = useStore(draft, draft.getText);
  return <SearchField {...field} value={text} onChangeText={draft.setText} />;
});

/** What the selector finds for the typed text; the screen is drawn anew only when that changes. */
export function useSearchSnapshot<Result>(
  draft: SearchDraft,
  selector: (text: string) => Result,
): Result {
  const read = useCallback(() => selector(draft.getText()), [draft, selector]);
  return useStore(draft, read);
}

export interface SearchListLayersProps {
  readonly searching: boolean;
  readonly hasMatches: boolean;
  readonly renderEmpty: () => ReactNode;
  /** Draws the whole list, or the list of matches. */
  readonly renderList: (searching: boolean) => ReactNode;
}

/** A list and its search over each other: the whole list stays as it was while a search shows. */
export function SearchListLayers({
  searching,
  hasMatches,
  renderEmpty,
  renderList,
}: SearchListLayersProps) {
  const isEmpty = searching && !hasMatches;
  const [wasEmpty, setWasEmpty] = useState(isEmpty);
  if (isEmpty && !wasEmpty) setWasEmpty(true);
  return (
    <View style={styles.layers}>
      <RetainedSearchPane visible={!searching} renderContent={() => renderList(false)} />
      {isEmpty || wasEmpty ? (
        <RetainedSearchPane visible={isEmpty} renderContent={renderEmpty} />
      ) : null}
      {searching && hasMatches ? (
        <View style={StyleSheet.absoluteFill}>{renderList(true)}</View>
      ) : null}
    </View>
  );
}

export interface RetainedSearchPaneProps {
  readonly visible: boolean;
  readonly renderContent: () => ReactNode;
  readonly style?: StyleProp<ViewStyle>;
}

/** Is not drawn anew while it is hidden, whatever changes. */
export const RetainedSearchPane = memo(
  function RetainedSearchPane({
    visible,
    renderContent,
    style = StyleSheet.absoluteFill,
  }: RetainedSearchPaneProps) {
    return (
      <RetainedPane searchHidden={!visible} style={style}>
        {renderContent()}
      </RetainedPane>
    );
  },
  (before, after) => !before.visible && !after.visible,
);

const styles = StyleSheet.create({ layers: { flex: 1 } });
