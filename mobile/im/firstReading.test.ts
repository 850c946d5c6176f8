import { afterAll, beforeAll, expect, it } from "vitest";
import type { OpenImTransport } from "../../core/openim/library/wire";
import { createTestService, type TestService } from "../../e2e/testService";
import { createOpenImLibrary } from "../../platform/openim/createOpenImLibrary";
import { directTransport } from "../../server/im/service";
import { ListPager } from "../ui/lists/ListPager";
import { befriend, type Person, signUp, start } from "./peopleFixtures";

const GROUPS = 8;
const AWAY_MS = 100;

let service: TestService;
let ann: Person;
let ben: Person;

/** Ann's line. It breaks for a moment when something goes over it for the `breaksAt`-th time. */
const line = {
  passed: 0,
  breaksAt: Number.POSITIVE_INFINITY,
  isAway: false,
  carries() {
    line.passed += line.isAway ? 0 : 1;
    if (line.passed >= line.breaksAt) {
      line.breaksAt = Number.POSITIVE_INFINITY;
      line.isAway = true;
      service.hub.connections.cut(ann.id);
      setTimeout(() => {
        line.isAway = false;
      }, AWAY_MS);
    }
    return !line.isAway;
  },
};

const transport: OpenImTransport = {
  connect(address, handlers) {
    const connection = directTransport(service.hub).connect(address, {
      ...handlers,
      onFrame: (frame) => void (line.carries() && handlers.onFrame(frame)),
    });
    if (line.isAway) connection.close();
    return {
      send: (frame) => void (line.carries() && connection.send(frame)),
      close: () => connection.close(),
    };
  },
};

async function fetchOverLine(...request: Parameters<typeof fetch>): Promise<Response> {
  if (!line.carries()) throw new TypeError("Failed to fetch");
  const response = await service.fetch(...request);
  if (!line.carries()) throw new TypeError("Failed to fetch");
  return response;
}

const overLine = { fetch: fetchOverLine, library: () => createOpenImLibrary({ transport }) };

beforeAll(async () => {
  service = createTestService();
  [ann, ben] = await Promise.all([signUp(overLine, "Ann"), signUp(service, "Ben")]);
  await befriend(ann, ben);
  await ann.session.logout();
  const friend = await service.device(ben.account.auth);
  for (let count = 1; count <= GROUPS; count += 1) {
    const groupID = `group-${count}`;
    const groupInfo = { groupID, groupName: groupID, groupType: 2, ex: "" };
    await friend.im.createGroup({ memberUserIDs: [ann.id], groupInfo });
    const message = await friend.send({ group: groupID }, "When?");
    const answer = await friend.im.createQuoteMessage({ text: `Now ${count}`, message });
    await friend.im.sendMessage({ recvID: "", groupID, message: answer });
  }
});
afterAll(async () => {
  await ben.session.logout();
  await service.close();
});

/** Reads the list of chats as its screen does. */
function readList({ session }: Person): void {
  const load = (cursor: string | undefined) =>
    session.listConversations({ limit: 30, ...(cursor !== undefined && { cursor }) });
  const pager = new ListPager("", false, () => ({ load, keyOf: undefined }));
  session.subscribe(({ phase, generation, recoveryRevision }) => {
    const { revision } = pager.guard;
    pager.guard.sync(`${generation}:${recoveryRevision}`, phase === "ready");
    if (pager.guard.revision !== revision) pager.open();
  });
}

it.each(Array.from({ length: 10 }, (_, index) => index + 1))(
  "the list of chats is whole although the line broke at moment %i of its first reading",
  async (moment) => {
    const person = await start(overLine, ann.account);
    line.breaksAt = line.passed + moment;
    readList(person);
    await expect.poll(() => line.breaksAt).toBe(Number.POSITIVE_INFINITY);
    const shown = () =>
      person.session.snapshot.conversations.map(({ latestMessage }) => latestMessage?.kind);
    await expect
      .poll(shown, { timeout: 5000 })
      .toEqual(Array.from({ length: GROUPS + 1 }, () => expect.any(String)));
    await person.session.logout();
  },
);
