import { z } from "zod";
import type { ApiClient } from "../../core/api/contract";
import { createAccountScope } from "../../core/kernel/accountScope";
import { withDeadline } from "../../core/kernel/deadline";
import {
  type SessionResumeTicket,
  SessionResumeTicketSchema,
} from "../../core/kernel/signInRecords";
import { TAB_CHATS, TAB_SIGN_IN } from "./account/tabEntries";
import { type RootCore, SAVED_LOGIN_MS } from "./RootCore";

/** A browser may load its page again at any moment. The app goes on as long as its tab: that keeps the sign-in. */

const TabSignInSchema = z.object({
  ticket: SessionResumeTicketSchema,
  /** What this browser's last sign-out from the account was called then. */
  lastSignOut: z.string().optional(),
});
type TabSignIn = z.infer<typeof TabSignInSchema>;

/** A sign-in that ends at the server when the page goes and does not come back. */
export interface PageSignIn {
  readonly api: ApiClient;
  readonly ticket: SessionResumeTicket;
}

/** To be awaited before the account is shown: from then on a person may load the page again. */
export async function keepInTab(core: RootCore, api: ApiClient): Promise<void> {
  const { tabStore } = core.device;
  if (!tabStore) return;
  const ticket = api.captureSessionResumeTicket();
  core.pageSignIn = { api, ticket };
  const write = async () => {
    const entry: TabSignIn = { ticket, lastSignOut: await lastSignOut(core, ticket) };
    await tabStore.write(TAB_SIGN_IN, JSON.stringify(entry));
  };
  // A browser that is slow to keep it does not stop the sign-in.
  await withDeadline(write, { timeoutMs: SAVED_LOGIN_MS }).catch(() => undefined);
}

/** For a sign-in that waits until its server can be asked: another one takes its place. */
export function leaveInTab(core: RootCore): void {
  core.pageSignIn?.api.leaveSession(core.pageSignIn.ticket);
  core.pageSignIn = undefined;
  core.device.tabStore?.remove(TAB_SIGN_IN);
}

/** Fails while the browser does not answer: the sign-in may still be there. */
export async function readFromTab(core: RootCore): Promise<SessionResumeTicket | undefined> {
  const { tabStore, allowInsecureHttp } = core.device;
  const read = async () => {
    const text = await tabStore?.read(TAB_SIGN_IN);
    const { data: entry } = TabSignInSchema.safeParse(JSON.parse(text ?? "{}"));
    if (!entry) return undefined;
    const { ticket } = entry;
    // A sign-out in another window that comes later is heard.
    core.restoringScopeKey = createAccountScope(ticket, core.device).scopeKey;
    if (entry.lastSignOut === (await lastSignOut(core, ticket))) return ticket;
    // The tab slept while the person signed out in another window.
    (await core.createApi(ticket.serverOrigin, allowInsecureHttp)).leaveSession(ticket);
    tabStore?.clear();
    return undefined;
  };
  return withDeadline(read, { timeoutMs: SAVED_LOGIN_MS });
}

async function lastSignOut({ device }: RootCore, ticket: SessionResumeTicket) {
  return device.signOuts?.last(createAccountScope(ticket, device).scopeKey);
}

/** After every change of the root's state. */
export function followTab(core: RootCore): void {
  const { user, busy, signingOut, resumeOutcome } = core.state;
  const mayStillRestore = resumeOutcome === "retained" || (busy && !signingOut);
  if (user || mayStillRestore) return;
  core.pageSignIn = undefined;
  core.device.tabStore?.remove(TAB_SIGN_IN);
  // A sign-in that ended by itself leaves them: whoever signs in again goes on writing.
  if (signingOut) core.device.tabStore?.remove(TAB_CHATS);
}

/** Unless the device keeps it for every window. The server keeps it for another one that is connected with it. */
export function endWithPage({ pageSignIn, savedLogin }: RootCore): void {
  if (!pageSignIn || savedLogin?.api === pageSignIn.api) return;
  pageSignIn.api.leaveSession(pageSignIn.ticket);
}
