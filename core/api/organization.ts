import type { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import {
  type ChatOrganizationMutation,
  ChatOrganizationMutationResultSchema,
  ChatOrganizationMutationSchema,
  ChatOrganizationSchema,
  PreparedFolderIconSchema,
} from "../messages/organizationRecords";
import type { ApiCore } from "./ApiCore";
import { AvatarInputSchema } from "./accountRecords";
import type { SocialOperations } from "./contract";
import { trackedRequest } from "./trackedRequest";
import { type SessionCall, sessionRequest } from "./transport";

const STALE = "会话已切换，已丢弃个人分组和备注结果。";

type OrganizationOperations = Pick<
  SocialOperations,
  "getChatOrganization" | "updateChatOrganization" | "prepareFolderIcon"
>;

/** The user's private folders and notes. They may be large, so they get more time than other requests. */
export function organizationOperations(core: ApiCore): OrganizationOperations {
  return {
    getChatOrganization: async (signal) =>
      organizationRequest(core, signal, () => ({
        method: "GET",
        path: "/v1/chat-organization",
        schema: ChatOrganizationSchema,
        timeoutMs: core.organizationTimeoutMs,
      })),
    updateChatOrganization: async (mutation, signal) =>
      organizationRequest(
        core,
        signal,
        () => ({
          method: "POST",
          path: "/v1/chat-organization",
          body: parseMutation(mutation),
          schema: ChatOrganizationMutationResultSchema,
          timeoutMs: core.organizationTimeoutMs,
        }),
        (receipt) => {
          if (receipt.appliedRevision !== mutation.expectedRevision + 1) {
            throw new CoreError("INVALID_RESPONSE", "服务器返回了不同操作版本的个人设置回执。");
          }
        },
      ),
    prepareFolderIcon: async (image) =>
      organizationRequest(core, undefined, () => ({
        method: "POST",
        path: "/v1/chat-organization/icon",
        body: AvatarInputSchema.parse(image),
        schema: PreparedFolderIconSchema,
        timeoutMs: core.pictureTimeoutMs(image),
      })),
  };
}

function parseMutation(value: unknown): ChatOrganizationMutation {
  const mutation = ChatOrganizationMutationSchema.safeParse(value);
  if (mutation.success) return mutation.data;
  throw new CoreError("INVALID_CHAT_ORGANIZATION", "个人分组或备注格式无效，请检查后重试。");
}

function organizationRequest<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  signal: AbortSignal | undefined,
  build: () => SessionCall<Schema>,
  check?: (result: z.infer<Schema>) => void,
): Promise<z.infer<Schema>> {
  // Outside the tracked work: an expired sign-in must be told as such, not as one that changed meanwhile.
  core.requireSession();
  return trackedRequest(core, signal, STALE, (handle) =>
    sessionRequest(core, STALE, () => ({ ...build(), signal: handle }), check),
  );
}
