import { expect, test } from "vitest";
import { faultOf, filesAlike, handedOnLines, importsOf } from "./checkImports";

test.each([
  ["core/api/transport.ts", "react"],
  ["core/api/transport.ts", "react-native/Libraries/x"],
  ["core/api/transport.ts", "node:fs"],
  ["core/api/transport.ts", "crypto"],
  ["core/api/transport.ts", "../../platform/files"],
  ["lib/serialQueue.ts", "../core/kernel/limits"],
  ["lib/serialQueue.ts", "zod"],
  ["platform/files.ts", "../mobile/device"],
  ["platform/files.ts", "node:path"],
  ["mobile/im/rows.ts", "../../server/http"],
  ["server/http.ts", "../mobile/device"],
  ["mobile/im/rows.ts", "./rowFixtures"],
  ["core/kernel/deadline.ts", "../api/apiClient"],
  ["core/messages/mentions.ts", "./history/historyLog"],
  ["core/api/apiClient.ts", "../gifts/gift"],
  ["core/gifts/gift.ts", "../kernel/deadline"],
  ["core/session/SessionController.ts", "./testing/session"],
  ["mobile/ui/Avatar.tsx", "../shell/SignedInApp"],
  ["mobile/chat/list/ChatRow.tsx", "../ChatHeader"],
])("%s may not import %s", (file, specifier) => {
  expect(faultOf(file, specifier)).toBeTypeOf("string");
});

test.each([
  ["core/api/transport.ts", "zod"],
  ["core/api/transport.ts", "../kernel/limits"],
  ["core/api/transport.ts", "../../lib/jsonKey"],
  ["platform/files.ts", "../core/kernel/limits"],
  ["platform/openim/calls.ts", "../../core/kernel/limits"],
  ["mobile/ui/Avatar.tsx", "expo-image"],
  ["mobile/ui/Avatar.tsx", "../../assets/logo.png"],
  ["core/messages/history/historyLog.ts", "../mentions"],
  ["core/session/testing/session.ts", "../../openim/quotes"],
  ["mobile/chat/ChatHeader.tsx", "./list/ChatRow"],
  ["mobile/shell/SignedInApp.tsx", "../ui/Avatar"],
  ["server/http.ts", "node:http"],
  ["e2e/app.test.ts", "../core/kernel/limits"],
  ["core/api/transport.test.ts", "node:http"],
  ["mobile/im/rowFixtures.ts", "../../server/http"],
])("%s may import %s", (file, specifier) => {
  expect(faultOf(file, specifier)).toBeUndefined();
});

test("finds every way to import, with its line", () => {
  const source = [
    'import "a";',
    "import {",
    "  x,",
    '} from "b";',
    'export * from "c";',
    'const d = await import("d");',
    'type E = import("e").E;',
    'const f = require("f");',
    'const text = "from g";',
  ].join("\n");
  expect(importsOf(source).map(({ specifier, line }) => `${specifier}${line}`)).toEqual([
    "a1",
    "b4",
    "c5",
    "d6",
    "e7",
    "f8",
  ]);
});

test("only the file that defines a name offers it", () => {
  const source = [
    "export const a = 1;",
    'export * from "./b";',
    'export { c } from "./c";',
    "export type {",
    "  D,",
    "};",
  ].join("\n");
  expect(handedOnLines("core/api/transport.ts", source)).toEqual([2, 3, 4]);
  expect(handedOnLines("mobile/shell/accountEntry.ts", source)).toEqual([]);
});

test("two files differ in more than the case of a letter", () => {
  expect(filesAlike(["ui/Row.tsx", "ui/row.ts", "ui/files.ts", "ui/files.web.ts"])).toHaveLength(1);
});
