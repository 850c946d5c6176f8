import { randomUUID } from "node:crypto";
import { createApiClient } from "../core/api/apiClient";
import type { ApiClient } from "../core/api/contract";
import type { AuthSession } from "../core/kernel/signInRecords";
import type { OpenImLibrary } from "../core/openim/library/library";
import { connectLibrary } from "./connectLibrary";
import { PASSWORD } from "./steps";

/** A person who takes part without a browser, over the same addresses as everybody. */
export class Correspondent {
  private constructor(
    readonly name: string,
    readonly api: ApiClient,
    readonly im: OpenImLibrary,
    readonly auth: AuthSession,
  ) {}

  static async register(origin: string, displayName: string): Promise<Correspondent> {
    const api = createApiClient({ serverOrigin: origin, allowInsecureHttp: true, fetch });
    const instance = await api.discover();
    const auth = await api.register({ requestId: randomUUID(), displayName, password: PASSWORD });
    const im = await connectLibrary(instance.im, auth.im);
    return new Correspondent(displayName, api, im, auth);
  }

  get id(): string {
    return this.auth.im.userId;
  }

  async befriend(other: Correspondent): Promise<void> {
    await this.im.addFriend({ toUserID: other.id, reqMsg: "" });
    await other.im.acceptFriendApplication({ toUserID: this.id, handleMsg: "" });
  }

  async write(to: Pick<Correspondent, "id">, text: string): Promise<void> {
    const message = await this.im.createTextMessage(text);
    await this.im.sendMessage({ recvID: to.id, groupID: "", message });
  }

  /** Quotes the latest message of their chat. */
  async answer(to: Pick<Correspondent, "id">, text: string): Promise<void> {
    const { latestMsg = "" } = await this.im.getOneConversation({
      sourceID: to.id,
      sessionType: 1,
    });
    const message = await this.im.createQuoteMessage({ text, message: JSON.parse(latestMsg) });
    await this.im.sendMessage({ recvID: to.id, groupID: "", message });
  }

  async leave(): Promise<void> {
    await this.im.logout();
  }
}
