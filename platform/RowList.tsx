import { FlashList, type FlashListProps, type FlashListRef } from "@shopify/flash-list";
import type { Ref } from "react";
import { ListCell } from "./ListCell";

export type RowListRef<Row> = FlashListRef<Row>;

/** A long list: it draws the rows near the screen, and draws new ones in the views of those that left. */
export function RowList<Row>(props: FlashListProps<Row> & { readonly ref?: Ref<RowListRef<Row>> }) {
  return <FlashList CellRendererComponent={ListCell} {...props} />;
}
