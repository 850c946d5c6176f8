import type { ApiClient } from "../../core/api/contract";
import { withDeadline } from "../../core/kernel/deadline";
import {
  type SessionResumeTicket,
  SessionResumeTicketSchema,
} from "../../core/kernel/signInRecords";
import { TAB_CHATS, TAB_SIGN_IN } from "./account/tabEntries";
import { type RootCore, SAVED_LOGIN_MS } from "./RootCore";

/** A browser may load its page again at any moment. The app goes on as long as its tab: that keeps the sign-in. */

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
  const write = () => tabStore.write(TAB_SIGN_IN, JSON.stringify(ticket));
  // A browser that is slow to keep it does not stop the sign-in.
  await withDeadline(write, { timeoutMs: SAVED_LOGIN_MS }).catch(() => undefined);
}

/** Fails while the browser does not answer: the sign-in may still be there. */
export async function readFromTab({ device }: RootCore): Promise<SessionResumeTicket | undefined> {
  const read = async () => device.tabStore?.read(TAB_SIGN_IN);
  const text = await withDeadline(read, { timeoutMs: SAVED_LOGIN_MS });
  return text === undefined
    ? undefined
    : SessionResumeTicketSchema.safeParse(JSON.parse(text)).data;
}

/** After every change of the root's state: what the tab keeps goes with the sign-in. */
export function followTab(core: RootCore): void {
  const { user, busy, signingOut, resumeOutcome } = core.state;
  const mayStillRestore = resumeOutcome === "retained" || (busy && !signingOut);
  if (user || mayStillRestore) return;
  core.pageSignIn = undefined;
  for (const name of [TAB_SIGN_IN, TAB_CHATS]) core.device.tabStore?.remove(name);
}

/** Unless the device keeps it for every window, or another one shares it. */
export function endWithPage({ pageSignIn, savedLogin, sharedSignIn }: RootCore): void {
  const isLast = sharedSignIn.leave();
  if (!pageSignIn || !isLast || savedLogin?.api === pageSignIn.api) return;
  pageSignIn.api.leaveSession(pageSignIn.ticket);
}
