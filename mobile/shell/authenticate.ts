import { createAccountScope } from "../../core/kernel/accountScope";
import { CoreError } from "../../core/kernel/CoreError";
import type { InstanceDescriptor } from "../../core/kernel/instance";
import {
  type AuthSession,
  LoginIdentifierSchema,
  UsernameSchema,
} from "../../core/kernel/signInRecords";
import type { SelectedServer } from "../ui/page/contracts";
import { removeLastTraces } from "./accountTraces";
import { followKeptSignIn } from "./keepSignedIn";
import {
  type AuthenticationOutcome,
  type AuthenticationRequest,
  requestNativeAuthentication,
} from "./loginCleanup";
import type { RootCore, RootOperation } from "./RootCore";
import type { RootState, SignInForm } from "./RootState";
import { selectServer } from "./selection";
import { keepInTab, leaveInTab } from "./tabSignIn";

/** What the sign-in form asks for depends on the server. */
export interface SignInRules {
  /** The server makes the user name of a new account. */
  readonly generatesUsername: boolean;
  readonly nicknames: boolean;
  /** The name to sign in with may be a display name. */
  readonly nicknameLogin: boolean;
  readonly asksUsername: boolean;
}

export function signInRules({ api, instance }: SelectedServer, registering: boolean): SignInRules {
  const generatesUsername = instance.capabilities?.generatedUsernameProtocol === 1;
  const nicknames = api.supportsNicknameLogin;
  return {
    generatesUsername,
    nicknames,
    nicknameLogin: nicknames && !registering,
    asksUsername: !(registering && generatesUsername),
  };
}

export function canSubmit(selected: SelectedServer, form: SignInForm): boolean {
  const { registering, username, password, displayName } = form;
  const { asksUsername, nicknameLogin } = signInRules(selected, registering);
  if (asksUsername && !isValidUsername(username.trim(), registering, nicknameLogin)) return false;
  if (password.length < 8) return false;
  return (
    !registering || (selected.instance.registration === "open" && displayName.trim().length > 0)
  );
}

function isValidUsername(username: string, registering: boolean, nicknameLogin: boolean): boolean {
  if (nicknameLogin) return LoginIdentifierSchema.safeParse(username).success;
  return UsernameSchema.safeParse(registering ? username : username.replace(/^@/, "")).success;
}

/** Signs in or registers with what the form holds; asks first for the rules of the server. */
export async function authenticate(core: RootCore): Promise<void> {
  const { selected, form } = core.state;
  if (!selected) return;
  const repeated = registrationHint(core.state) !== undefined;
  await core.run(async (operation) => {
    const { api, instance } = selected;
    const policyRevision = acceptedRevision(core, selected);
    if (form.registering) {
      const policy = await api.safety.policy(operation.signal);
      if (!core.isCurrent(operation)) return;
      if (policy.policy && policyRevision !== policy.revision) {
        core.change({ policyReview: { api, policy } });
        return;
      }
    }
    const { username, password, displayName, registering } = form;
    const { generatesUsername } = signInRules(selected, registering);
    const revision = registering && policyRevision !== undefined ? { policyRevision } : undefined;
    const request: AuthenticationRequest = {
      registering,
      registration: instance.registration,
      // Keyboards put a blank behind a word that they complete, and nobody sees it.
      credentials: { username: username.trim(), password, displayName, ...revision },
      requestId: registering && generatesUsername ? currentFormId(core) : undefined,
      repeated,
      signal: operation.signal,
    };
    const outcome = await requestNativeAuthentication(api, request);
    if (!core.isCurrent(operation)) {
      // Nobody waits for this sign-in any more: no live one is left behind.
      if (outcome.kind === "authenticated") api.clearSession();
      return;
    }
    if (outcome.kind === "authenticated")
      await enterAccount(core, selected, operation, outcome.auth);
    else showRegistrationOutcome(core, selected, outcome);
  });
}

/** Accepting counts for this server and exactly this form. */
export function acceptPolicy(core: RootCore, revision: number): void {
  const { policyReview } = core.state;
  if (!policyReview) return;
  core.acceptedPolicy = { api: policyReview.api, formId: currentFormId(core), revision };
  core.change({ policyReview: undefined });
  void authenticate(core);
}

function acceptedRevision(core: RootCore, { api }: SelectedServer): number | undefined {
  const accepted = core.acceptedPolicy;
  return accepted?.api === api && accepted.formId === core.state.formId
    ? accepted.revision
    : undefined;
}

function currentFormId(core: RootCore): string {
  const formId = core.state.formId ?? core.device.randomUuid();
  core.change({ formId });
  return formId;
}

function showRegistrationOutcome(
  core: RootCore,
  selected: SelectedServer,
  { kind, cause }: Exclude<AuthenticationOutcome, { kind: "authenticated" }>,
): void {
  if (kind === "registration-closed") {
    const instance: InstanceDescriptor = { ...selected.instance, registration: "closed" };
    core.changeForm({ registering: false });
    core.change({ failure: { cause }, notice: "已有账号仍可登录。" });
    selectServer(core, { ...selected, instance });
    return;
  }
  const message =
    kind === "registration-pending"
      ? "注册尚未完成，请保留当前内容并重试，不会重复创建账号。"
      : "暂时无法确认注册结果。请保留当前表单内容，再点注册重试。";
  core.change({
    failure: { cause, registrationHint: { requestId: currentFormId(core), message } },
  });
}

async function enterAccount(
  core: RootCore,
  selected: SelectedServer,
  operation: RootOperation,
  auth: AuthSession,
): Promise<void> {
  const { api, instance, session } = selected;
  const { form } = core.state;
  await replaceSavedLogin(core, selected, operation, auth);
  if (!core.isCurrent(operation)) return;
  if (!form.registering && form.rememberAccount) {
    await keepCredentials(core, selected, form, auth.user.username);
    if (!core.isCurrent(operation)) return;
    core.recentServers.updateUsername(identityOf(selected), auth.user.username);
  }
  await keepInTab(core, api);
  if (!core.isCurrent(operation)) return;
  const scope = createAccountScope(
    { ...identityOf(selected), userId: auth.user.id },
    { allowInsecureHttp: core.device.allowInsecureHttp },
  );
  selectServer(core, { ...selected, revocation: api.captureSessionRevocation(scope) });
  core.changeForm({ password: "" });
  core.change({ expiredSelection: undefined, remotePushSetting: undefined, user: auth.user });
  // Another window may keep the account on this device already.
  void followKeptSignIn(core);
  await session.connect({ serverOrigin: api.serverOrigin, instance, auth });
}

/**
 * The saved sign-in goes only now: until somebody has signed in, it may be the only way back. If it can't be removed,
 * nobody gets in: the next start would open the earlier account.
 */
async function replaceSavedLogin(
  core: RootCore,
  { api }: SelectedServer,
  operation: RootOperation,
  { user }: AuthSession,
): Promise<void> {
  const { restoringScopeKey, device } = core;
  if (restoringScopeKey !== undefined && (await device.isOpenElsewhere(restoringScopeKey))) {
    device.sessionResume.leaveToOthers();
  }
  try {
    await core.clearSavedLogin(operation.signal);
  } catch {
    api.logout().catch(() => undefined);
    // An account that was just made can't be made once more.
    if (core.isCurrent(operation)) core.changeForm({ registering: false, username: user.username });
    const text = "本机保存的登录尚未确认清除，重新登录时会再试一次。";
    throw new CoreError("CLEANUP_FAILED", text);
  }
  leaveInTab(core);
  await removeLastTraces(core, restoringScopeKey);
  core.restoringScopeKey = undefined;
  core.change({ resumeOutcome: undefined });
}

/** A device that can't keep them does not stop the sign-in. */
async function keepCredentials(
  core: RootCore,
  selected: SelectedServer,
  form: SignInForm,
  username: string,
): Promise<void> {
  const { passwords } = core.device;
  const server = identityOf(selected);
  try {
    if (form.rememberPassword) {
      await passwords.saveRememberedPassword(server, username, form.password);
    } else if (core.selectedRecentServer?.rememberedUsername !== username) {
      await passwords.forgetRememberedPassword(server);
    }
  } catch {
    core.change({ notice: "已登录，但本机密码偏好未能保存。" });
  }
}

export function identityOf({ api, instance }: SelectedServer) {
  return { serverOrigin: api.serverOrigin, instanceId: instance.instanceId };
}

/** The hint belongs to the form as it was sent; any edit hides it. */
export function registrationHint({ form, formId, failure }: RootState): string | undefined {
  const hint = failure?.registrationHint;
  return form.registering && hint?.requestId === formId ? hint?.message : undefined;
}
