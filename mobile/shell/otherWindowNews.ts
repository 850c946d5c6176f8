import type { WindowNews } from "../../platform/otherWindowsDoor";
import { followKeptSignIn } from "./keepSignedIn";
import { leaveAccount } from "./logout";
import type { RootCore } from "./RootCore";

/** Does here what another window of this browser has done to the account or to the sign-in that the device keeps. */
export function followOtherWindow(core: RootCore, news: WindowNews): void {
  if (news.kind === "kept-sign-in") void followKeptSignIn(core);
  // Each window writes them whole: it must know what the others have written.
  if (news.kind === "appearance") core.change({ appearance: news.appearance });
  if (news.kind === "recent-servers") void core.recentServers.reload();
  if (news.kind !== "signed-out") return;
  const { user, selected, expiredSelection } = core.state;
  // The server may have told this window first, which then asks for the password.
  const isShown = user !== undefined || expiredSelection === selected;
  // How it went is told where the person signed out: a sign-in that both windows shared ends only once.
  if (isShown && selected?.revocation?.scope.scopeKey === news.scopeKey) void leaveAccount(core);
  const mayRestore = core.state.restoring || core.state.resumeOutcome === "retained";
  if (!mayRestore || core.restoringScopeKey !== news.scopeKey) return;
  core.restoringScopeKey = undefined;
  core.supersede();
  core.pageSignIn?.api.leaveSession(core.pageSignIn.ticket);
  core.device.tabStore?.clear();
  core.change({ restoring: undefined, resumeOutcome: undefined, busy: false });
}
