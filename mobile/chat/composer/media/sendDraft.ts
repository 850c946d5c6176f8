import { productErrorMessage } from "../../../../core/i18n/failureTexts";
import type { ChatMessage } from "../../../../core/messages/chatMessage";
import type { DraftWork } from "./DraftWork";
import { isGone, mediaCalls, validateResource } from "./mediaResource";
import { timeStages } from "./uploadDraft";

/** The message, or undefined when there was nothing to send. */
export async function sendDraft(
  work: DraftWork,
  isRetained: boolean,
): Promise<{ kind: string; clientMsgId: string } | undefined> {
  const { store, device, signal, conversation } = work;
  const { api, session } = work.page;
  const draft = store.getSnapshot();
  const resource = draft?.resource;
  if (!resource || !work.canSend()) return undefined;
  const { clientUploadId } = draft;
  const { mediaId } = resource.value;

  /** The message takes the place of the upload. */
  const finish = ({ clientMsgId, sentAtMs }: ChatMessage) => {
    store.finish(clientUploadId, device.disposeSelection, true, clientMsgId, sentAtMs);
    return { kind: draft.selection.kind, clientMsgId };
  };

  const findMessage = () =>
    session.snapshot.messages.findLast(
      (message) =>
        message.conversationId === conversation.id &&
        ((message.kind === "image" && message.image.mediaId === mediaId) ||
          (message.kind === "attachment" && message.attachment.mediaId === mediaId)),
    );

  // Its retry is the message's from here on: another send would make a second one.
  let created = findMessage();
  if (created) return finish(created);
  // A sign-in that ends takes the messages away before it fails this one.
  const unsubscribe = session.subscribe(() => {
    created ??= findMessage();
  });
  try {
    validateResource(work, resource);
    store.update(clientUploadId, { phase: "sending" });
    const ended = timeStages(work);
    if (!isRetained && !draft.retained)
      await mediaCalls(api, resource.kind).retain(mediaId, signal);
    store.update(clientUploadId, { retained: true });
    work.assertCurrent();
    ended("retain");
    if (!work.canSend()) {
      // The connection broke meanwhile; the rest follows once it is back.
      store.update(clientUploadId, { phase: "ready" });
      return undefined;
    }

    // A new connection begins with an empty list of chats.
    await session.loadConversationById(conversation.id);
    const target = { conversationId: conversation.id, recipient: conversation.recipient };
    const message = await (resource.kind === "image"
      ? session.sendImage({ ...target, image: resource.value })
      : session.sendAttachment({ ...target, attachment: resource.value }));
    ended("im-send");
    return finish(message);
  } catch (cause) {
    if (created) return finish(created);
    const error = productErrorMessage(cause);
    // The server keeps an upload for a day. Then it has to be made once more.
    const phase = isGone(cause) ? "retryable" : "ready";
    store.update(clientUploadId, { phase, error, failure: { cause } });
    throw cause;
  } finally {
    unsubscribe();
  }
}
