import { Dimensions } from "react-native";
import { Listeners, type Store } from "../../../lib/subscribable";
import { useStore } from "../page/useStore";

type Metric = "width" | "fontScale";

/** One listener of the window serves all bubbles that follow a metric. */
class WindowMetric implements Store<number> {
  readonly #listeners = new Listeners();
  readonly #metric: Metric;
  #seen = 0;
  #watch: { remove: () => void } | undefined;

  constructor(metric: Metric) {
    this.#metric = metric;
  }

  readonly getSnapshot = (): number => Dimensions.get("window")[this.#metric];

  readonly subscribe = (listener: () => void): (() => void) => {
    if (!this.#watch) {
      this.#seen = this.getSnapshot();
      this.#watch = Dimensions.addEventListener("change", ({ window }) => {
        if (window[this.#metric] === this.#seen) return;
        this.#seen = window[this.#metric];
        this.#listeners.notify();
      });
    }
    const remove = this.#listeners.subscribe(listener);
    return () => {
      remove();
      if (this.#listeners.size > 0) return;
      this.#watch?.remove();
      this.#watch = undefined;
    };
  };
}

const metrics = { width: new WindowMetric("width"), fontScale: new WindowMetric("fontScale") };

export function useBubbleWindowMetric(metric: Metric): number {
  return useStore(metrics[metric]);
}
