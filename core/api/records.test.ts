/*
 * Pins down what the record schemas accept and refuse, and how the helpers built on them behave.
 * Most cases start from one valid record and change a single field, so a refusal can be put down
 * to that field. The paging and safety-policy tests replace the server with functions that hand
 * out prepared answers in order. Together they mark the exact edges, such as the longest picture
 * text and the largest revision.
 */
import { describe, expect, it, vi } from "vitest";
import {
  ApiErrorSchema,
  AuthSessionSchema,
  LoginIdentifierSchema,
  SessionResumeTicketSchema,
  UsernameRuleSchema,
  UsernameSchema,
} from "../kernel/signInRecords";
import {
  AccountPreferenceChangeSchema,
  AvatarInputSchema,
  applyAccountPreference,
  ChangePasswordInputSchema,
  DEFAULT_ACCOUNT_PREFERENCES,
  readDevicesThroughSession,
} from "./accountRecords";
import { auth, user } from "./apiFixtures";
import {
  ServerPolicySchema,
  UserPresenceSchema,
  WebPushSubscriptionSchema,
} from "./presenceRecords";
import { PushDeviceIdentitySchema, PushDeviceRegistrationSchema } from "./pushRecords";
import { requiredSafetyPolicy } from "./safetyRecords";

const ID = "11111111-1111-1111-1111-111111111111";

describe("sign-in records", () => {
  it("clean names", () => {
    expect(UsernameSchema.parse("An_n9")).toBe("an_n9");
    expect(LoginIdentifierSchema.parse(" Ann Lee ")).toBe("Ann Lee");
    // Two characters are too few and 33 too many; the hyphen and the leading space are not
    // allowed. Unlike a login identifier, a username is not trimmed.
    for (const name of ["an", "a".repeat(33), "a-b-c", " ann"]) {
      expect(UsernameSchema.safeParse(name).success).toBe(false);
    }
    // Trimming would hide the tab.
    expect(LoginIdentifierSchema.safeParse("\tann").success).toBe(false);
  });

  it("refuse messaging credentials of somebody else", () => {
    const result = AuthSessionSchema.safeParse({ ...auth, im: { token: "t", userId: "b" } });
    // The message is compared as well, so a failure for some other reason would not satisfy the
    // test.
    expect(result.error?.issues[0]?.message).toBe(
      "IM identity does not match the authenticated user",
    );
  });

  it("take an error body of a newer server", () => {
    // The unknown key is dropped and not refused, in contrast to the strict records tested below,
    // and an empty message is allowed.
    expect(ApiErrorSchema.parse({ code: "A", message: "", hint: 1 })).toEqual({
      code: "A",
      message: "",
    });
  });

  // The first row shows the prefix being trimmed and lowercased. In the third the minimum lies
  // above the maximum, and in the fourth the prefix starts with a digit.
  it.each([
    [" AB ", 0, 9, true],
    ["a", 7, 9, false],
    ["ab", 10, 9, false],
    ["9a", 100, 200, false],
  ])("know the username rule %j from %i to %i", (prefix, minimum, maximum, isValid) => {
    const result = UsernameRuleSchema.safeParse({ prefix, minimum, maximum });
    expect(result.success).toBe(isValid);
    if (result.success) expect(result.data.prefix).toBe("ab");
  });

  it("take a ticket of a canonical address only", () => {
    const ticket = {
      serverOrigin: "https://chat.example",
      instanceId: ID,
      userId: "u",
      accessToken: "t",
      expiresAt: 1,
      platform: "web",
    };
    expect(SessionResumeTicketSchema.safeParse(ticket).success).toBe(true);
    // The first four differ from the origin that a URL parser yields, by a trailing slash, a
    // capital letter, the default port and a user name. 2 ** 53 is one above the largest safe
    // integer.
    for (const change of [
      { serverOrigin: "https://chat.example/" },
      { serverOrigin: "https://Chat.example" },
      { serverOrigin: "https://chat.example:443" },
      { serverOrigin: "https://me@chat.example" },
      { accessToken: "a b" },
      { accessToken: "a".repeat(8193) },
      { expiresAt: 2 ** 53 },
      { platform: "tv" },
    ]) {
      expect(SessionResumeTicketSchema.safeParse({ ...ticket, ...change }).success).toBe(false);
    }
  });
});

describe("account records", () => {
  it("apply one preference and leave the rest", () => {
    const change = { section: "privacy", key: "sharePresence", value: false } as const;
    expect(applyAccountPreference(DEFAULT_ACCOUNT_PREFERENCES, change)).toEqual({
      ...DEFAULT_ACCOUNT_PREFERENCES,
      privacy: { discoverable: true, sharePresence: false },
    });
    // Shows that the shared defaults were not changed in place by the call above.
    expect(DEFAULT_ACCOUNT_PREFERENCES.privacy).not.toHaveProperty("sharePresence");
    // The key belongs to the privacy section, so the pair of section and key is refused even
    // though each exists.
    const mixed = { section: "notifications", key: "discoverable", value: true };
    expect(AccountPreferenceChangeSchema.safeParse(mixed).success).toBe(false);
  });

  // Base64 comes in groups of four, so five characters fail. 6_990_508 characters are 1_747_627
  // groups, what 5_242_880 bytes need, and the last row is one group longer. The title uses %# for
  // the index, which keeps these long strings out of it.
  it.each([
    ["aaaa", true],
    ["aaaaa", false],
    ["====", false],
    ["a".repeat(6_990_508), true],
    ["a".repeat(6_990_512), false],
  ])("bound the picture text (case %#)", (contentBase64, isValid) => {
    expect(AvatarInputSchema.safeParse({ contentBase64 }).success).toBe(isValid);
  });

  it("ask for a new password", () => {
    const input = { currentPassword: "password", newPassword: "password" };
    expect(ChangePasswordInputSchema.safeParse(input).error?.issues[0]?.message).toBe(
      "New password must differ",
    );
  });

  it("read the devices up to the asked session", async () => {
    const device = (id: string) => ({
      id,
      platform: "web" as const,
      createdAtMs: 0,
      expiresAtMs: 1,
      current: false,
    });
    // The second and third pages carry the same cursor, which is what the failing read below runs
    // into.
    const pages = [
      { items: [device("a")], nextCursor: "1" },
      { items: [device("b")], nextCursor: "2" },
      { items: [device("c")], nextCursor: "2" },
    ];
    const api = () => {
      // Each api works on its own copy, so the shifts of the first read do not use up the pages of
      // the second.
      const rest = [...pages];
      return { listDevices: vi.fn(async () => rest.shift() ?? { items: [] }) };
    };
    // The search for "b" stops at the second page: its cursor is handed back for reading on, and
    // the third page is not included.
    expect(await readDevicesThroughSession(api(), "b", 1)).toEqual({
      items: [device("a"), device("b")],
      nextCursor: "2",
      firstPage: pages[0],
    });
    // No page holds "z", so the read goes on to the third page, where cursor "2" comes up again.
    // It must reject there and not ask for the same page forever.
    await expect(readDevicesThroughSession(api(), "z", 1)).rejects.toThrowError(
      "登录设备分页结果重复。",
    );
  });
});

describe("requiredSafetyPolicy", () => {
  const text = { terms: "t" } as never;
  // Runs requiredSafetyPolicy against scripted answers, given as [revision, policy] and [required,
  // accepted]. Each call uses up one entry, and an exhausted list answers with revision 0. Success
  // is reduced to the revision and failure to its message, so one comparison covers both.
  const read = (rules: [number, unknown][], consents: [number, number][]) => {
    const safety = {
      policy: vi.fn(async () => {
        const [revision, policy] = rules.shift() ?? [0, null];
        return { revision, publishedAt: 0, policy: policy as never };
      }),
      consent: vi.fn(async () => {
        const [requiredRevision, acceptedRevision] = consents.shift() ?? [0, 0];
        return { requiredRevision, acceptedRevision };
      }),
    };
    return requiredSafetyPolicy(safety).then(
      (policy) => policy?.revision,
      (failure) => failure.message,
    );
  };

  it("asks for consent to later rules only, and reads again when they change", async () => {
    // Revision 3 is accepted already, so nothing is asked.
    expect(await read([[3, text]], [[3, 3]])).toBeUndefined();
    // Without a policy text there is nothing to consent to, although revision 0 is the last
    // accepted.
    expect(await read([[3, null]], [[3, 0]])).toBeUndefined();
    // Accepted 2 is behind required 3, so the policy is returned for consent.
    expect(await read([[3, text]], [[3, 2]])).toBe(3);
    const twice: [number, unknown][] = [
      [4, text],
      [4, text],
    ];
    // The policy is at 4 while the consent still requires 3, so both are read again. The second
    // pair agrees on 4 with 3 accepted, and policy 4 is returned.
    expect(
      await read(
        [...twice],
        [
          [3, 3],
          [4, 3],
        ],
      ),
    ).toBe(4);
    // Here the second pair disagrees as well, and the read gives up with an error instead of
    // trying on.
    expect(
      await read(
        [...twice],
        [
          [3, 3],
          [3, 3],
        ],
      ),
    ).toBe("服务器规则正在更新，请重新读取。");
  });
});

describe("server records", () => {
  it("tell the kinds of presence apart", () => {
    const userId = user.openImUserId;
    const isPresence = (value: object) =>
      UserPresenceSchema.safeParse({ userId, ...value }).success;
    // Null is an explicit answer and passes; leaving the key out does not.
    expect(isPresence({ status: "offline", lastSeenAtMs: null })).toBe(true);
    expect(isPresence({ status: "offline" })).toBe(false);
    expect(isPresence({ status: "online", lastSeenAtMs: 5 })).toBe(false);
  });

  it("fill in what an older policy leaves out", () => {
    // Leaves out exactly the four fields that have defaults.
    const policy = ServerPolicySchema.parse({
      registrationOpen: true,
      presenceEnabled: true,
      allowMemberDirectContact: true,
      directContactAllowlist: [],
      allowCreateGroups: true,
      createGroupAllowlist: [],
      registrationBlockedNetworks: [],
      registrationBlockedCountries: [],
    });
    // A partial match, so the username rule may hold more than its prefix.
    expect(policy).toMatchObject({
      createGroupAttemptsPerMinute: 10,
      maxChatFolders: 100,
      allowPermanentMemberMute: true,
      usernameRule: { prefix: "velmar" },
    });
  });

  it("know the keys of a browser's push subscription", () => {
    const keys = { p256dh: `B${"a".repeat(86)}`, auth: "a".repeat(22) };
    // The change is spread over the keys, not over the subscription around them.
    const isValid = (change: object) =>
      WebPushSubscriptionSchema.safeParse({
        endpoint: "https://push.example/1",
        keys: { ...keys, ...change },
      }).success;
    expect(isValid({})).toBe(true);
    // The length is right and only the first character is wrong.
    expect(isValid({ p256dh: `A${"a".repeat(86)}` })).toBe(false);
    expect(isValid({ auth: "a".repeat(23) })).toBe(false);
  });

  it("bound a push device", () => {
    const identity = {
      installationId: ID,
      appId: "com.example-app",
      provider: "fcm",
      environment: "production",
    };
    expect(PushDeviceIdentitySchema.safeParse(identity).success).toBe(true);
    // The first has no dot, the second starts with a digit, and the third has 2 + 127 = 129
    // characters, one over the limit.
    for (const appId of ["example", "9com.example", `a.${"b".repeat(127)}`]) {
      expect(PushDeviceIdentitySchema.safeParse({ ...identity, appId }).success).toBe(false);
    }
    // A registration at its edges: the largest revision allowed, and a token of exactly 8
    // characters that uses each permitted punctuation mark.
    const registration = {
      ...identity,
      requestId: ID,
      expectedSessionId: ID,
      expectedRevision: Number.MAX_SAFE_INTEGER - 1,
      token: "a+/=_:.-",
    };
    const isValid = (change: object) =>
      PushDeviceRegistrationSchema.safeParse({ ...registration, ...change }).success;
    expect(isValid({})).toBe(true);
    // One more and the applied revision would pass the range of exact integers.
    expect(isValid({ expectedRevision: Number.MAX_SAFE_INTEGER })).toBe(false);
    expect(isValid({ token: "token with space" })).toBe(false);
    // The identity's strictness survives both extensions, so a stray key is refused here too.
    expect(isValid({ extra: 1 })).toBe(false);
  });
});
