import { jsonKey } from "../../lib/jsonKey";
import { identityOf } from "./authenticate";
import type { RootCore } from "./RootCore";

/** The fields and switches of the sign-in form that touch what this device remembers. */

export function editUsername(core: RootCore, username: string): void {
  const { form } = core.state;
  if (form.registering || username === form.username) {
    core.changeForm({ username });
    return;
  }
  core.credentialEdits += 1;
  const wasFilled = core.autoFilledUsername !== undefined;
  core.autoFilledUsername = undefined;
  core.changeForm({ username, ...(wasFilled && { password: "", rememberPassword: false }) });
}

export function editPassword(core: RootCore, password: string): void {
  core.credentialEdits += 1;
  core.changeForm({ password });
}

export function switchMode(core: RootCore): void {
  core.changeForm({ registering: !core.state.form.registering, password: "" });
  core.change({ error: "", failure: undefined });
}

export async function setRememberAccount(core: RootCore, remember: boolean): Promise<void> {
  const { selected } = core.state;
  if (!selected) return;
  if (remember) {
    core.changeForm({ rememberAccount: true });
    return;
  }
  core.credentialEdits += 1;
  await core.run(async () => {
    const server = identityOf(selected);
    await core.device.passwords.forgetRememberedPassword(server);
    core.changeForm({ rememberPassword: false, rememberAccount: false });
    core.recentServers.updateUsername(server, undefined);
  });
}

export async function setRememberPassword(core: RootCore, remember: boolean): Promise<void> {
  const { selected } = core.state;
  if (!selected) return;
  core.credentialEdits += 1;
  if (remember) {
    core.changeForm({ rememberAccount: true, rememberPassword: true });
    return;
  }
  await core.run(async () => {
    await core.device.passwords.forgetRememberedPassword(identityOf(selected));
    core.changeForm({ rememberPassword: false });
  });
}

/** Follows the form: fills the remembered password in when its user name stands there. */
export class PasswordFiller {
  readonly #core: RootCore;
  #server = "";
  #account = "";

  constructor(core: RootCore) {
    this.#core = core;
  }

  follow(): void {
    const { selected, user, form } = this.#core.state;
    const signingIn = !user && !form.registering;
    const identity = selected && identityOf(selected);
    const server = jsonKey(signingIn, identity?.serverOrigin ?? null, identity?.instanceId ?? null);
    if (server !== this.#server) {
      this.#server = server;
      this.#core.autoFilledUsername = undefined;
      if (form.rememberPassword) this.#core.changeForm({ rememberPassword: false });
    }

    const remembered = this.#core.selectedRecentServer?.rememberedUsername;
    const account = jsonKey(server, form.username, remembered ?? null);
    if (account === this.#account) return;
    this.#account = account;
    if (signingIn && selected && form.username !== "" && form.username === remembered) {
      void this.#fill(identityOf(selected), remembered);
    }
  }

  async #fill(server: ReturnType<typeof identityOf>, username: string): Promise<void> {
    const core = this.#core;
    const account = this.#account;
    const edits = core.credentialEdits;
    const isCurrent = () => account === this.#account && edits === core.credentialEdits;
    try {
      const password = await core.device.passwords.readRememberedPassword(server, username);
      if (password === undefined || !isCurrent()) return;
      core.autoFilledUsername = username;
      core.changeForm({ password, rememberPassword: true });
    } catch {
      if (isCurrent()) core.change({ notice: "无法读取本机保存的密码，请手动输入。" });
    }
  }
}
