import { Subscribable } from "../../lib/subscribable";
import type { NavigationAction, NavigationState, PageMotion } from "../ui/contracts";
import { frontPage, initialNavigation, navigate } from "./navigation";

/** The one navigation state of the signed-in app. Late callers always meet the newest state. */
export class NavigationStore {
  readonly #state = new Subscribable(initialNavigation());
  readonly #onMotion: (motion: PageMotion) => void;

  /** `onMotion` is called before the first drawing of a page that comes or goes. */
  constructor(onMotion: (motion: PageMotion) => void = () => undefined) {
    this.#onMotion = onMotion;
  }

  readonly current: () => NavigationState = this.#state.current;
  readonly subscribe = this.#state.subscribe;

  readonly dispatch = (action: NavigationAction): void => {
    const next = navigate(this.current(), action);
    if (next.motion && next.motion !== this.current().motion) this.#onMotion(next.motion);
    this.#state.publish(next);
  };

  /** Only the page that is seen may take the person somewhere. */
  isOnTop(pageKey: number): boolean {
    return frontPage(this.current())?.key === pageKey;
  }
}
