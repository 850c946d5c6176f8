import { FlashList, type FlashListProps, type FlashListRef } from "@shopify/flash-list";
import { type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { ListCell } from "./ListCell";
import { useStillRows } from "./stillRows";

export type RowListRef<Row> = FlashListRef<Row>;

export type RowListProps<Row> = FlashListProps<Row> & { readonly ref?: Ref<RowListRef<Row>> };

/** A long list: it draws the rows near the screen, and draws new ones in the views of those that left. */
export function RowList<Row>({ ref, ...props }: RowListProps<Row>) {
  const list = useRef<RowListRef<Row>>(null);
  useImperativeHandle(ref, () => list.current as RowListRef<Row>);
  // Only what places the rows stands still: they may look otherwise at once, as when the finger pulls one aside.
  const { data, ListHeaderComponent, contentContainerStyle } = useStillRows(props);
  // By itself the list tells only of places that come into sight, not of another row in the same place.
  useEffect(() => {
    if (data) list.current?.recomputeViewableItems();
  }, [data]);
  const places = { data, ListHeaderComponent, contentContainerStyle };
  return <MovingRowList ref={list} {...props} {...places} />;
}

/** For whoever keeps the rows still under a finger by himself. */
export function MovingRowList<Row>(props: RowListProps<Row>) {
  return <FlashList CellRendererComponent={ListCell} {...props} />;
}
