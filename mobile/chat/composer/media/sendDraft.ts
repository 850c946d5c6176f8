import { productErrorMessage } from "../../../../core/i18n/failureTexts";
import type { ChatMessage } from "../../../../core/messages/chatMessage";
import type { DraftWork } from "./DraftWork";
import { mediaCalls, validateResource } from "./mediaResource";
import { stageClock } from "./uploadDraft";

/** The message, or undefined when there was nothing to send. */
export async function sendDraft(
  work: DraftWork,
  isRetained: boolean,
): Promise<{ kind: string; clientMsgId: string } | undefined> {
  const { store, device, signal, assertCurrent, conversation } = work;
  const { api, session } = work.page;
  const draft = store.getSnapshot();
  const resource = draft?.resource;
  if (!resource || !work.canSend()) return undefined;
  const { clientUploadId } = draft;
  const { mediaId } = resource.value;

  /** The message takes the place of the upload, where the chat is still looked at. */
  const finish = ({ clientMsgId, sentAtMs }: ChatMessage) => {
    let isShown = true;
    try {
      assertCurrent();
    } catch {
      isShown = false;
    }
    store.finish(clientUploadId, device.disposeSelection, isShown, clientMsgId, sentAtMs);
  };

  try {
    validateResource(work, resource);
    store.update(clientUploadId, { phase: "sending" });
    const clock = stageClock(work);
    if (!isRetained) await mediaCalls(api, resource.kind).retain(mediaId, signal);
    store.update(clientUploadId, { retained: true });
    assertCurrent();
    clock("retain");

    const target = { conversationId: conversation.id, recipient: conversation.recipient };
    const message = await (resource.kind === "image"
      ? session.sendImage({ ...target, image: resource.value })
      : session.sendAttachment({ ...target, attachment: resource.value }));
    clock("im-send");
    finish(message);
    return { kind: draft.selection.kind, clientMsgId: message.clientMsgId };
  } catch (cause) {
    const carries = (message: ChatMessage) =>
      message.conversationId === conversation.id &&
      ((message.kind === "image" && message.image.mediaId === mediaId) ||
        (message.kind === "attachment" && message.attachment.mediaId === mediaId));
    const created = session.snapshot.messages.findLast(carries);
    // Its retry is the message's from here on: another send would make a second one.
    if (created) finish(created);
    else {
      const error = productErrorMessage(cause);
      store.update(clientUploadId, { phase: "ready", error, failure: { cause } });
    }
    throw cause;
  }
}
