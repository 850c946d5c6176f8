import { subscribeAndroidSessionView } from "../product/snapshotFeed";
import type { SelectedServer } from "../ui/page/contracts";
import { releaseSelectedServer } from "./logout";
import type { RootCore } from "./RootCore";

const feeds = new WeakMap<RootCore, () => void>();

/** Chooses or drops the server in use. One that goes away is released, not awaited. */
export function selectServer(core: RootCore, next: SelectedServer | undefined): void {
  const previous = core.state.selected;
  if (previous?.api === next?.api && previous?.session === next?.session) {
    core.change({ selected: next });
    return;
  }
  feeds.get(core)?.();
  feeds.delete(core);
  core.change({ selected: next, snapshot: undefined, formId: undefined });
  if (next) {
    const feed = subscribeAndroidSessionView(next.session, (snapshot) => core.change({ snapshot }));
    feeds.set(core, feed);
  }
  if (previous) releaseSelectedServer(core, previous);
}
