import { Subscribable } from "../../lib/subscribable";
import type {
  NavigationAction,
  NavigationState,
  PageEntry,
  PageMotion,
  Tab,
} from "../ui/page/contracts";
import { frontPage, frontStack, initialNavigation, navigate, pageLayers } from "./navigation";

/** The one navigation state of the signed-in app. Late callers always meet the newest state. */
export class NavigationStore {
  readonly #state = new Subscribable(initialNavigation());
  readonly #onMotion: (motion: PageMotion) => void;
  /** Pages that another one has taken the place of, by the motion in which it covers them. */
  readonly #replaced = new WeakMap<PageMotion, PageEntry>();

  /** `onMotion` is called before the first drawing of a page that comes or goes. */
  constructor(onMotion: (motion: PageMotion) => void = () => undefined) {
    this.#onMotion = onMotion;
  }

  readonly getSnapshot: () => NavigationState = this.#state.getSnapshot;
  readonly subscribe = this.#state.subscribe;

  readonly dispatch = (action: NavigationAction): void => {
    const before = this.getSnapshot();
    const next = navigate(before, action);
    const { motion } = next;
    if (motion && motion !== before.motion) {
      const covered = frontPage(before);
      const isReplaced = motion.kind === "enter" && covered && !frontStack(next).includes(covered);
      if (isReplaced) this.#replaced.set(motion, covered);
      this.#onMotion(motion);
    }
    this.#state.publish(next);
  };

  /** The pages of a tab to draw, the lowest first; a replaced one stays until it is covered. */
  layers(state: NavigationState, tab: Tab): readonly PageEntry[] {
    const layers = pageLayers(state, tab);
    const replaced = tab === state.tab && state.motion && this.#replaced.get(state.motion);
    return replaced ? [...layers.slice(0, -1), replaced, ...layers.slice(-1)] : layers;
  }

  /** Only the page that is seen may take the person somewhere. */
  isOnTop(pageKey: number): boolean {
    return frontPage(this.getSnapshot())?.key === pageKey;
  }
}
