import { z } from "zod";
import { CoreError } from "../kernel/CoreError";
import { withDeadline } from "../kernel/deadline";
import { uuid } from "../kernel/fields";
import { isPrivateAddress, parseServerOrigin } from "../kernel/instance";
import type { ApiCore, MediaTarget, UploadTicket } from "./ApiCore";
import type { UploadOptions } from "./contract";
import type { ApiAnswer, DeviceFile } from "./http";
import type { MediaFamily, MediaReference } from "./mediaFamilies";
import { readResponse, requestContext } from "./readResponse";
import { requestHeaders, type SessionCall, sessionRequest } from "./transport";

/** An upload has it anew with each step that it gets on. */
export const MIN_TRANSFER_TIMEOUT_MS = 60_000;

/** An access address lives for half a minute; two seconds more allow for the clocks. */
const MAX_ACCESS_MS = 32_000;

export function mediaRequest<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  build: () => SessionCall<Schema>,
): Promise<z.infer<Schema>> {
  return sessionRequest(core, "会话已切换，已丢弃图片操作结果。", build);
}

/** Also gives how far the server's clock is ahead of this device's: few are set to the second. */
async function requestWithLead<Schema extends z.ZodTypeAny>(
  core: ApiCore,
  build: () => SessionCall<Schema>,
): Promise<[answer: z.infer<Schema>, serverLead: number]> {
  const askedAt = core.now();
  let answeredAt = askedAt;
  const onHeaders = (headers: ApiAnswer["headers"]) => {
    answeredAt = Date.parse(headers.get("Date") ?? "") || askedAt;
  };
  const answer = await mediaRequest(core, () => ({ ...build(), onHeaders }));
  // The way of the answer counts as time that has gone by: nothing is used after its end.
  return [answer, answeredAt - askedAt];
}

/** The steps of one media item: prepare, upload, retain or cancel, and the address to read it at. */
export function mediaTransfers<
  Input extends MediaTarget,
  Reference extends MediaReference,
  Metadata extends { mediaId: string },
  Variant extends string,
>(core: ApiCore, family: MediaFamily<Input, Reference, Metadata, Variant>) {
  const { texts } = family;
  const itemPath = (mediaId: string) => `${family.itemPath}/${uuid.parse(mediaId)}`;

  const settle = async (mediaId: string, action: "retain" | "cancel", signal?: AbortSignal) => {
    await mediaRequest(core, () => ({
      method: "POST",
      path: `${itemPath(mediaId)}/${action}`,
      schema: z.undefined(),
      signal,
    }));
  };

  return {
    prepare: async (rawInput: Input, signal?: AbortSignal) => {
      const { generation } = core;
      const input = family.input.parse(rawInput);
      const [answer, serverLead] = await requestWithLead(core, () => ({
        method: "POST",
        path: family.preparePath,
        body: input,
        schema: family.prepared,
        signal,
      }));
      const { mediaId, uploadExpiresAtMs, uploadToken } = answer;
      core.assertGeneration(generation, "会话已切换，已丢弃上传票据。");
      if (signal?.aborted) throw new CoreError("REQUEST_CANCELLED", "上传准备已取消。");
      if (uploadToken !== undefined) {
        core.uploadTickets.set(mediaId, {
          token: uploadToken,
          expiresAtMs: uploadExpiresAtMs - serverLead,
          family: family.name,
          target: targetOf(input),
        });
      }
      return { mediaId, uploadExpiresAtMs };
    },

    upload: async (
      mediaId: string,
      content: Uint8Array | DeviceFile,
      { signal, onProgress }: UploadOptions = {},
    ): Promise<Reference> => {
      const path = `${itemPath(mediaId)}/content`;
      const session = core.requireSession();
      const { generation } = core;
      const ticket = takeTicket(core, mediaId, family);
      const { byteLength } = content;
      if (!Number.isSafeInteger(byteLength) || byteLength < 1 || byteLength > family.maxBytes) {
        throw new CoreError("INVALID_MESSAGE", texts.size);
      }
      const { token } = ticket;
      const context = requestContext(core, {
        method: "POST",
        path,
        token,
        expectedInstance: session.authority.instanceId,
      });
      const reference = await withDeadline(
        async (deadline, renew) => {
          let answer: ApiAnswer;
          try {
            answer = await core.upload(core.serverOrigin + path, {
              method: "POST",
              headers: {
                ...requestHeaders(core, token),
                "Content-Type": "application/octet-stream",
              },
              body: content,
              redirect: "error",
              credentials: "omit",
              signal: deadline,
              onProgress: (sent, total) => {
                renew();
                if (core.generation === generation && !deadline.aborted) onProgress?.(sent, total);
              },
            });
          } catch {
            // Whatever broke the transfer, the server may hold the bytes: the caller has to ask it.
            throw new CoreError("NETWORK_ERROR", texts.network);
          }
          return readResponse(core, answer, {
            schema: family.reference,
            token,
            signal,
            deadline,
            authorization: "on",
            context,
          });
        },
        { signal, timeoutMs: Math.max(core.timeoutMs, MIN_TRANSFER_TIMEOUT_MS) },
      );
      core.assertGeneration(generation, texts.staleUpload);
      if (
        reference.mediaId !== mediaId ||
        reference.ownerUserId !== session.openImUserId ||
        !sameUploadTarget(ticket.target, reference)
      ) {
        throw new CoreError("INVALID_RESPONSE", texts.foreignUpload);
      }
      return reference;
    },

    inspect: async (mediaId: string, signal?: AbortSignal): Promise<Metadata> => {
      const { generation } = core;
      const metadata = await mediaRequest(core, () => ({
        method: "GET",
        path: itemPath(mediaId),
        schema: family.metadata,
        signal,
      }));
      core.assertGeneration(generation, texts.staleInfo);
      if (metadata.mediaId !== mediaId) throw new CoreError("INVALID_RESPONSE", texts.foreignInfo);
      return metadata;
    },

    retain: (mediaId: string, signal?: AbortSignal) => settle(mediaId, "retain", signal),

    cancel: async (mediaId: string, signal?: AbortSignal) => {
      // Forgotten first: even a cancellation that fails allows no upload any more.
      core.uploadTickets.delete(mediaId);
      await settle(mediaId, "cancel", signal);
    },

    access: async (mediaId: string, variant: Variant, signal?: AbortSignal) => {
      const { generation } = core;
      const [answer, serverLead] = await requestWithLead(core, () => ({
        method: "POST",
        path: `${itemPath(mediaId)}/access`,
        body: { variant: family.variant.parse(variant) },
        schema: family.access,
        signal,
      }));
      const { url } = answer;
      const expiresAtMs = answer.expiresAtMs - serverLead;
      core.assertGeneration(generation, texts.staleAddress);
      const address = new URL(url);
      // No server sends its readers into their own network; one that stands there may.
      const isIntruding =
        isPrivateAddress(address) && !isPrivateAddress(new URL(core.serverOrigin));
      if (address.username || address.password || url.includes("#") || isIntruding) {
        throw new CoreError("INVALID_RESPONSE", texts.addressParts);
      }
      // Media may be served from elsewhere, but never less safely than the server itself.
      parseServerOrigin(address.origin, core.endpoints);
      const now = core.now();
      const latest = Math.min(core.session?.expiresAt ?? 0, now + MAX_ACCESS_MS);
      if (expiresAtMs <= now || expiresAtMs > latest) {
        throw new CoreError("INVALID_RESPONSE", texts.addressExpiry);
      }
      return { url, expiresAtMs };
    },
  };
}

/** Each ticket serves one upload. */
function takeTicket(
  core: ApiCore,
  mediaId: string,
  family: { readonly name: UploadTicket["family"]; readonly texts: { readonly noTicket: string } },
): UploadTicket {
  const ticket = core.uploadTickets.get(mediaId);
  if (!ticket || ticket.family !== family.name || ticket.expiresAtMs <= core.now()) {
    throw new CoreError("IM_NOT_READY", family.texts.noTicket);
  }
  core.uploadTickets.delete(mediaId);
  return ticket;
}

function targetOf(input: MediaTarget): MediaTarget {
  return "groupId" in input
    ? { groupId: input.groupId }
    : { recipientUserId: input.recipientUserId };
}

export function sameUploadTarget(target: MediaTarget, reference: MediaReference): boolean {
  return "groupId" in target
    ? reference.schemaVersion === 2 && reference.groupId === target.groupId
    : reference.schemaVersion === 1 && reference.recipientUserId === target.recipientUserId;
}
