import { afterAll, beforeAll, expect, it } from "vitest";
import { directConversationID } from "../core/openim/library/conversationIds";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, choose, openChat } from "./chatSteps";
import { moveFingers } from "./fingers";
import { withSlowLine } from "./slowLine";
import { enterServer, signIn, untilSignedIn } from "./steps";

const app = withApp();
let ann: Correspondent;
let ben: Correspondent;

beforeAll(async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  const conversationId = directConversationID(ann.id, ben.id);
  const recipient = { kind: "user" as const, id: ben.id };
  for (let line = 1; line <= 90; line += 1) {
    const sent = await ann.im.sendMessage({
      recvID: ben.id,
      groupID: "",
      message: await ann.im.createTextMessage(`Line ${line}.`),
    });
    if (line !== 40) continue;
    const { clientMsgID: clientMsgId, serverMsgID: serverMsgId, seq: sequence } = sent;
    const message = { clientMsgId, serverMsgId, sequence };
    await ann.api.setMessagePin({ conversationId, recipient, message, visibility: "shared" });
  }
});
afterAll(() => Promise.all([ann, ben].map((person) => person?.leave())));

it("whoever reads on from a pin down to the newest message sees what comes then", async () => {
  const phone = await app.openPhone();
  const { page } = phone;
  await withSlowLine(page, 300);
  await enterServer(phone);
  await signIn(phone, "Ben");
  await untilSignedIn(phone);
  await openChat(page, "Ann");
  await bubble(page, "Line 90.").waitFor();
  await page.getByRole("button", { name: "Pinned Line 40." }).click();
  await bubble(page, "Line 40.").waitFor();
  const latest = page.getByRole("button", { name: "Latest Messages" });
  await latest.waitFor();
  await expect
    .poll(
      async () => {
        await moveFingers(page, [
          [250, 600],
          [250, 200],
        ]);
        await page.waitForTimeout(400);
        return latest.count();
      },
      { timeout: 40_000 },
    )
    .toBe(0);
  await ann.write(ben, "Are you coming?");
  await bubble(page, "Are you coming?").waitFor();

  // The words of a deleted message go from the bar, too.
  await page.getByRole("button", { name: "Pinned Line 40." }).click();
  await choose(page, "Line 40.", "Delete");
  await page.getByRole("button", { name: "Delete", exact: true }).last().click();
  await page.getByText("Original message unavailable").waitFor({ timeout: 10_000 });
});
