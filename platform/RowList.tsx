import { FlashList, type FlashListProps, type FlashListRef } from "@shopify/flash-list";
import type { Ref } from "react";
import { ListCell } from "./ListCell";
import { useStillRows } from "./stillRows";

export type RowListRef<Row> = FlashListRef<Row>;

export type RowListProps<Row> = FlashListProps<Row> & { readonly ref?: Ref<RowListRef<Row>> };

/** A long list: it draws the rows near the screen, and draws new ones in the views of those that left. */
export function RowList<Row>(props: RowListProps<Row>) {
  return <MovingRowList {...useStillRows(props)} />;
}

/** For whoever keeps the rows still under a finger by himself. */
export function MovingRowList<Row>(props: RowListProps<Row>) {
  return <FlashList CellRendererComponent={ListCell} {...props} />;
}
