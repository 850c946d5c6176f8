import {
  conversationIdOf,
  isNotificationConversation,
} from "../../core/openim/conversationRecords";
import { isWireRecord, type WireRecord } from "../../core/openim/wireChecks";
import type { ConversationRecordPage } from "./conversations";
import type { AdapterCore } from "./state/AdapterCore";

const MIN_CHUNK = 30;

/** Finds conversations by the name that the list shows. `offset` counts entries of the search result. */
export async function searchConversationPage(
  core: AdapterCore,
  query: string,
  offset: number,
  limit: number,
): Promise<ConversationRecordPage> {
  const results = await searchLibrary(core, query);
  const needle = query.toLocaleLowerCase();
  const chunkSize = Math.max(MIN_CHUNK, limit);
  const items: WireRecord[] = [];

  for (let position = offset; position < results.length; position += chunkSize) {
    const ids = results.slice(position, position + chunkSize).map(conversationIdOf);
    const rows = await readRows(core, ids);
    for (const [index, id] of ids.entries()) {
      const row = rows.get(id);
      if (!row || isNotificationConversation(row) || !nameOf(row).includes(needle)) continue;
      items.push(row);
      if (items.length < limit) continue;
      const next = position + index + 1;
      return { items, nextCursor: next < results.length ? String(next) : undefined };
    }
  }
  return { items };
}

async function searchLibrary(core: AdapterCore, query: string): Promise<unknown[]> {
  const { sdk, generation } = core.requireSession();
  const { native } = sdk;
  if (!native) throw new Error("通讯数据格式不正确。");
  if (!native.searchConversation) throw new Error("此版本暂不支持会话搜索。");
  const search = native.searchConversation.bind(native);
  const results: unknown = await core.nativeCall(() => search(query, core.device.randomUuid()));
  core.assertCurrent(generation);
  if (results !== null && !Array.isArray(results)) throw new Error("会话搜索结果格式无效。");
  return results ?? [];
}

async function readRows(core: AdapterCore, ids: string[]): Promise<Map<string, WireRecord>> {
  const { sdk, generation } = core.requireSession();
  const rows: unknown = await core.nativeCall(() => sdk.getMultipleConversation(ids));
  core.assertCurrent(generation);
  if (!Array.isArray(rows)) throw new Error("会话列表格式无效。");
  return new Map(rows.filter(isWireRecord).map((row) => [conversationIdOf(row), row]));
}

function nameOf(row: WireRecord): string {
  return typeof row.showName === "string" ? row.showName.toLocaleLowerCase() : "";
}
