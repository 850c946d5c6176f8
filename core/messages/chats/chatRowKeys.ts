import { type ChatRowChange, chatRowChanges, movedRows, withRowChange } from "./chatRowChanges";

type Selector<Row, Result> = (rows: readonly Row[]) => Result;

/** Keeps a value made from the rows until a key or the number of rows changes. */
export function selectChatRowOrder<Row, Value>(
  keyOf: (row: Row) => string,
  compute: (rows: readonly Row[]) => Value,
  update?: (value: Value, rows: readonly Row[], change: ChatRowChange) => Value,
): Selector<Row, Value> {
  let last: { readonly rows: readonly Row[]; readonly value: Value } | undefined;

  const follow = (rows: readonly Row[]): Value => {
    if (!last) return compute(rows);
    const previous = last.rows;
    const change = chatRowChanges.get(previous, rows);
    if (change && update) return update(last.value, rows, change);
    const keyChanged = (row: Row | undefined, index: number) => {
      const old = previous[index];
      return row !== old && (!row || !old || keyOf(row) !== keyOf(old));
    };
    const replaced = change?.from !== undefined && change.from === change.to;
    const changed =
      rows.length !== previous.length ||
      (replaced ? keyChanged(rows[change.from], change.from) : rows.some(keyChanged));
    return changed ? compute(rows) : last.value;
  };

  return (rows) => {
    if (last?.rows !== rows) last = { rows, value: follow(rows) };
    return last.value;
  };
}

export function selectChatRowKeys<Row>(
  keyOf: (row: Row) => string,
): Selector<Row, readonly string[]> {
  return selectChatRowOrder<Row, readonly string[]>(
    keyOf,
    (rows) => rows.map(keyOf),
    (keys, rows, change) => {
      if (change.count !== undefined) {
        const { to, count } = change;
        const added = rows.slice(to, to + count).map(keyOf);
        if (added.length === 0) return keys;
        return withRowChange(keys, [...keys.slice(0, to), ...added, ...keys.slice(to)], change);
      }
      const key = change.to === undefined ? undefined : keyOf(rows[change.to] as Row);
      if (change.from === change.to && change.from !== undefined && keys[change.from] === key) {
        return keys;
      }
      return movedRows(keys, change, key);
    },
  );
}
