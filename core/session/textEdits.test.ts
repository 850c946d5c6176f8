import { describe, expect, it, vi } from "vitest";
import { CoreError } from "../kernel/CoreError";
import { createReadySession, createSession, signedIn, text } from "./testing/account";
import { MemoryTextEditJournal } from "./testing/MemoryTextEditJournal";

const own = (fields = {}) => text({ senderId: "me", ...fields });

describe("editing a text", () => {
  it("is written down before it is sent, and crossed out when it is confirmed", async () => {
    const textEditJournal = new MemoryTextEditJournal();
    const { im, session } = await createReadySession({ textEditJournal });
    im.receive(own());
    const edit = im.editTextMessage.bind(im);
    im.editTextMessage = async (request) => {
      expect(textEditJournal.records).toHaveLength(1);
      return edit(request);
    };
    await expect(session.editTextMessage(own(), "better")).resolves.toMatchObject({
      text: "better",
      editRevision: 1,
    });
    expect(textEditJournal.records).toEqual([]);
    expect(session.textEditReceipt(own())?.state).toBe("confirmed");
    expect(session.textEditReceipt(own({ editRevision: 1 }))).toBeUndefined();
    await session.editTextMessage(own({ text: "better", editRevision: 1 }), "best");
    expect(session.snapshot.messages).toMatchObject([{ text: "best", editRevision: 2 }]);
  });

  it.each(["EDIT_REJECTED", "EDIT_NOT_SUBMITTED", "CONTENT_FILTERED", "RATE_LIMITED"])(
    "that the service refuses with %s may be tried again at once",
    async (serverCode) => {
      const textEditJournal = new MemoryTextEditJournal();
      const { im, session } = await createReadySession({ textEditJournal });
      im.receive(own());
      const edit = im.editTextMessage.bind(im);
      im.editTextMessage = async () => {
        throw new CoreError("HTTP_ERROR", "refused", { status: 403, serverCode });
      };
      await expect(session.editTextMessage(own(), "better")).rejects.toThrow("refused");
      expect(textEditJournal.records).toEqual([]);
      expect(session.textEditReceipt(own())).toBeUndefined();
      im.editTextMessage = edit;
      await expect(session.editTextMessage(own(), "better")).resolves.toMatchObject({
        text: "better",
      });
    },
  );

  it("of unknown outcome survives a killed app, is checked there, and is never sent twice", async () => {
    const textEditJournal = new MemoryTextEditJournal();
    const first = await createReadySession({ textEditJournal });
    first.im.receive(own());
    const edit = first.im.editTextMessage.bind(first.im);
    const sent = vi.fn(edit);
    first.im.editTextMessage = async (request) => {
      await sent(request);
      throw new Error("killed");
    };
    await expect(first.session.editTextMessage(own(), "better")).rejects.toThrow();
    await expect(first.session.editTextMessage(own(), "other")).rejects.toMatchObject({
      message: "上次操作结果尚未确认。已保留原请求，请先核对，避免重复提交。",
    });

    // The service goes on while the app starts again.
    const second = createSession({ textEditJournal });
    for (const message of first.im.messages) second.im.store(message);
    await second.session.connect(signedIn());
    second.im.emitReady();
    expect(second.session.textEditReceipt(own())).toMatchObject({
      state: "uncertain",
      request: { text: "better" },
    });
    await expect(second.session.reconcileTextEdit(own())).resolves.toMatchObject({
      text: "better",
    });
    expect(textEditJournal.records).toEqual([]);
    expect(sent).toHaveBeenCalledTimes(1);
  });

  it("that a check finds overtaken is given up, and the text is free again", async () => {
    const textEditJournal = new MemoryTextEditJournal();
    const { im, session } = await createReadySession({ textEditJournal });
    im.receive(own());
    im.editTextMessage = () => Promise.reject(new Error("lost"));
    await expect(session.editTextMessage(own(), "better")).rejects.toThrow();
    im.reconcileTextEdit = () => Promise.reject(new Error("unreadable"));
    await expect(session.reconcileTextEdit(own())).rejects.toMatchObject({ code: "IM_FAILURE" });
    expect(session.textEditReceipt(own())?.state).toBe("uncertain");
    im.reconcileTextEdit = async () => {
      throw new CoreError("INVALID_MESSAGE", "refused", { serverCode: "EDIT_REJECTED" });
    };
    await expect(session.reconcileTextEdit(own())).rejects.toThrow("refused");
    expect(session.textEditReceipt(own())).toBeUndefined();
    expect(textEditJournal.records).toEqual([]);
  });

  it.each([
    { name: "somebody else's", message: text() },
    { name: "an unconfirmed", message: own({ status: "failed" as const }) },
    { name: "an unnumbered", message: own({ sequence: 0 }) },
  ])("of $name message is refused", async ({ message }) => {
    const { im, session } = await createReadySession();
    im.receive(message);
    await expect(session.editTextMessage(message, "x")).rejects.toMatchObject({
      message: "只能编辑当前账号已确认的自己文字消息，请重新加载后重试。",
    });
  });

  it("is confirmed only by its own next revision", async () => {
    const { im, session } = await createReadySession();
    im.receive(own());
    const answers = [own({ text: "better", editRevision: 2 }), "no message"];
    im.editTextMessage = async () => answers[0] as ReturnType<typeof own>;
    const unconfirmed = {
      code: "INVALID_RESPONSE",
      message: "尚未确认消息编辑结果，请重新同步。",
    };
    await expect(session.editTextMessage(own(), "better")).rejects.toMatchObject(unconfirmed);
    expect(session.textEditReceipt(own())?.state).toBe("uncertain");
    im.reconcileTextEdit = async () => answers[1] as ReturnType<typeof own>;
    await expect(session.reconcileTextEdit(own())).rejects.toMatchObject(unconfirmed);
  });

  it.each([
    { name: "a user's logout clears them", options: {}, left: 0 },
    { name: "a re-login keeps them", options: { preserveTextEditIntents: true }, left: 1 },
  ])("journals: $name, also after the session failed", async ({ options, left }) => {
    const textEditJournal = new MemoryTextEditJournal();
    const { im, session } = await createReadySession({ textEditJournal });
    im.receive(own());
    im.editTextMessage = () => Promise.reject(new Error("lost"));
    await expect(session.editTextMessage(own(), "better")).rejects.toThrow();
    im.emit({ type: "auth-expired" });
    await session.logout(options);
    expect(textEditJournal.records).toHaveLength(left);
  });
});

describe("revoking a text", () => {
  it("shows once it is confirmed, and takes one request at a time", async () => {
    const { im, session } = await createReadySession();
    im.receive(own());
    const revoked = session.revokeMessage(own());
    const second = session.revokeMessage(own());
    expect(session.snapshot.messages[0]?.kind).toBe("text");
    await expect(second).rejects.toMatchObject({
      message: "正在撤回此消息，请等待当前操作完成。",
    });
    await revoked;
    expect(session.snapshot.messages[0]).toMatchObject({ kind: "revoked", revokerId: "me" });
  });

  it("that may not be revoked is refused", async () => {
    const { im, session } = await createReadySession();
    im.receive(text());
    await expect(session.revokeMessage(text())).rejects.toMatchObject({ code: "INVALID_MESSAGE" });
  });
});
