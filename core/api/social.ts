import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { areDistinct, pageCursor } from "../kernel/fields";
import { UsernameSchema, UserSchema } from "../kernel/signInRecords";
import { MutualGroupsPageSchema, MutualGroupsRequestSchema } from "../messages/assetRecords";
import {
  MessagePinsSchema,
  PinConversationSchema,
  RemoveMessagePinSchema,
  SetMessagePinSchema,
} from "../messages/pinRecords";
import {
  ContactPageSchema,
  ContactUserIdSchema,
  PeerRelationshipSchema,
} from "../social/contacts/contacts";
import type { ApiCore, SignInSession } from "./ApiCore";
import type { SocialOperations } from "./contract";
import { groupOperations, isPageOfLiveGroups } from "./groups";
import { organizationOperations } from "./organization";
import { pageInput, pageQuery } from "./paging";
import { PresenceQuerySchema, PresenceResultSchema } from "./presenceRecords";
import { type SessionCall, sessionRequest } from "./transport";

const BlockedPageInputSchema = pageInput(pageCursor);
const DoneSchema = z.object({ ok: z.literal(true) }).strict();

/** What the messaging service does not carry: people, group settings, pins, presence, folders and notes. */
export function socialOperations(core: ApiCore): SocialOperations {
  const ask = <Schema extends z.ZodTypeAny>(
    build: () => SessionCall<Schema>,
    check?: (result: z.infer<Schema>, session: SignInSession) => void,
  ) => sessionRequest(core, "会话已切换。", build, check);

  return {
    ...groupOperations(core),
    ...organizationOperations(core),

    findUser: (username, signal) =>
      ask(
        () => ({
          method: "GET",
          path: `/v1/users/by-username/${encodeURIComponent(UsernameSchema.parse(username))}`,
          schema: UserSchema,
          signal,
        }),
        (user) => {
          if (user.username !== UsernameSchema.parse(username)) {
            throw new CoreError("INVALID_RESPONSE", "服务器返回了不同账号。");
          }
        },
      ),
    listBlockedUsers: (input, signal) =>
      ask(
        () => ({
          method: "GET",
          path: `/v1/contacts/blocked${pageQuery(BlockedPageInputSchema.parse(input))}`,
          schema: ContactPageSchema,
          signal,
        }),
        (page) => {
          if (page.items.length > input.limit) {
            throw new CoreError("INVALID_RESPONSE", "服务器返回的分页数量不正确。");
          }
        },
      ),
    getPeerRelationship: (userId, signal) =>
      ask(() => ({
        method: "GET",
        path: `/v1/contacts/relationship/${encodeURIComponent(ContactUserIdSchema.parse(userId))}`,
        schema: PeerRelationshipSchema,
        signal,
      })),
    listMutualGroups: (rawInput, signal) =>
      ask(
        () => {
          const input = MutualGroupsRequestSchema.parse(rawInput);
          const peer = encodeURIComponent(input.peerUserId);
          return {
            method: "GET",
            path: `/v1/contacts/${peer}/mutual-groups${pageQuery(input)}`,
            schema: MutualGroupsPageSchema,
            signal,
          };
        },
        (page) => {
          if (!isPageOfLiveGroups(page.items, rawInput.limit)) {
            throw new CoreError("INVALID_RESPONSE", "服务器返回的共同群组分页不正确。");
          }
        },
      ),

    listMessagePins: (conversation, signal) =>
      ask(
        () => ({
          method: "POST",
          path: "/v1/message-pins/list",
          body: PinConversationSchema.parse(conversation),
          schema: MessagePinsSchema,
          signal,
        }),
        (pins) => {
          if (!areDistinct(pins.items, (pin) => pin.id)) {
            throw new CoreError("INVALID_RESPONSE", "置顶列表重复。");
          }
        },
      ),
    setMessagePin: async (input) => {
      await ask(() => ({
        method: "POST",
        path: "/v1/message-pins/set",
        body: SetMessagePinSchema.parse(input),
        schema: DoneSchema,
      }));
    },
    removeMessagePin: async (input) => {
      await ask(() => ({
        method: "POST",
        path: "/v1/message-pins/remove",
        body: RemoveMessagePinSchema.parse(input),
        schema: DoneSchema,
      }));
    },

    getPresence: (userIds, signal) =>
      ask(
        () => ({
          method: "POST",
          path: "/v1/policy/presence",
          body: PresenceQuerySchema.parse({ userIds }),
          schema: PresenceResultSchema,
          signal,
        }),
        (presence) => {
          if (presence.items.some((item) => !userIds.includes(item.userId))) {
            throw new CoreError("INVALID_RESPONSE", "在线状态响应不匹配。");
          }
        },
      ),
  };
}
