/** A view as the app asked the phone to draw it. */
export interface PhoneView {
  readonly tag: number;
  readonly type: string;
  readonly props: Readonly<Record<string, unknown>>;
  readonly children: PhoneView[];
  /** React's side of the view, for which events are told. */
  readonly handle: {
    readonly stateNode?: {
      readonly canonical?: { readonly currentProps: Readonly<Record<string, unknown>> };
    };
  };
}

const listensTo = ({ handle }: PhoneView, event: string) =>
  handle.stateNode?.canonical?.currentProps[event] !== undefined;

const isDisabled = ({ props }: PhoneView) =>
  (props["accessibilityState"] as { disabled?: boolean } | undefined)?.disabled === true;

const clone = (view: PhoneView, children: PhoneView[] = [], props: PhoneView["props"] = {}) => ({
  ...view,
  props: { ...view.props, ...props },
  children: [...children],
});

type EventHandler = (handle: PhoneView["handle"], type: string, event: object) => void;

const SCREEN = { width: 390, height: 844 };

/**
 * Stands in for the side of React Native that draws: keeps the tree of views and tells the app of presses and typing.
 * Nothing is laid out; every view says that it is as wide as the screen.
 */
export class ViewTree {
  #screen: PhoneView[] = [];
  #handler: EventHandler = () => undefined;
  readonly #measured = new Set<number>();

  /** What the app calls. */
  readonly manager = {
    createNode: (
      tag: number,
      type: string,
      _root: number,
      props: PhoneView["props"] | null,
      handle: PhoneView["handle"],
    ): PhoneView => ({ tag, type, props: props ?? {}, handle, children: [] }),
    cloneNode: (view: PhoneView) => clone(view, view.children),
    cloneNodeWithNewChildren: (view: PhoneView, children?: PhoneView[]) => clone(view, children),
    cloneNodeWithNewProps: (view: PhoneView, props: PhoneView["props"]) =>
      clone(view, view.children, props),
    cloneNodeWithNewChildrenAndProps: (
      view: PhoneView,
      ...given: [PhoneView["props"]] | [PhoneView[], PhoneView["props"]]
    ) => (given.length === 2 ? clone(view, ...given) : clone(view, [], given[0])),
    createChildSet: (): PhoneView[] => [],
    appendChild: (parent: PhoneView, child: PhoneView) => {
      parent.children.push(child);
      return parent;
    },
    appendChildToSet: (set: PhoneView[], child: PhoneView) => void set.push(child),
    completeRoot: (_root: number, set: PhoneView[]) => {
      this.#screen = set;
      setTimeout(() => this.#tellSizes(), 0);
    },
    findShadowNodeByTag_DEPRECATED: (wanted: number) =>
      [...this.#shown()].find(({ tag }) => tag === wanted) ?? null,
    dispatchCommand: () => undefined,
    setIsJSResponder: () => undefined,
    registerEventHandler: (handler: EventHandler) => {
      this.#handler = handler;
    },
  };

  /** The views of the pages in front, parents first. */
  *#shown(views: readonly PhoneView[] = this.#screen): Generator<PhoneView> {
    for (const view of views) {
      const { importantForAccessibility, opacity } = view.props;
      if (importantForAccessibility === "no-hide-descendants" || opacity === 0) continue;
      yield view;
      yield* this.#shown(view.children);
    }
  }

  /** All that can be read on the page in front. */
  get texts(): string[] {
    return [...this.#shown()].flatMap(({ props }) =>
      props["text"] ? [String(props["text"])] : [],
    );
  }

  /** Presses as a screen reader does. */
  press(name: string | RegExp): void {
    const view = this.#named(name, "onClick", "onAccessibilityAction");
    if (listensTo(view, "onClick")) this.#tell(view, "topClick");
    else this.#tell(view, "topAccessibilityAction", { actionName: "activate" });
  }

  /** Lays a finger on it, and gives what lifts it. */
  hold(name: string): () => void {
    const view = this.#named(name, "onResponderGrant");
    const touch = (type: string, ...touches: object[]) => {
      const finger = { identifier: 0, target: view.tag, pageX: 0, pageY: 0, timestamp: Date.now() };
      this.#tell(view, type, { ...finger, touches, changedTouches: [finger] });
    };
    touch("topTouchStart", {});
    return () => touch("topTouchEnd");
  }

  type(field: string, text: string): void {
    const view = this.#named(field, "onChange");
    this.#tell(view, "topFocus");
    this.#tell(view, "topChange", { text, eventCount: 1 });
  }

  /** The last view that takes one of these events and has the name: its label, or all that is written in it. */
  #named(name: string | RegExp, ...events: string[]): PhoneView {
    const views = [...this.#shown()].filter(
      (view) => !isDisabled(view) && events.some((event) => listensTo(view, event)),
    );
    const isWanted = (it: string) => (typeof name === "string" ? it === name : name.test(it));
    const found = views.findLast((view) => isWanted(this.#nameOf(view)));
    if (found) return found;
    const names = views.map((view) => this.#nameOf(view));
    throw new Error(`Nothing is called ${name}, only ${JSON.stringify(names)}`);
  }

  #nameOf(view: PhoneView): string {
    const texts = () => [...this.#shown([view])].map(({ props }) => props["text"] ?? "");
    return String(view.props["accessibilityLabel"] ?? texts().join(""));
  }

  #tell(view: PhoneView, type: string, event: object = {}): void {
    this.#handler(view.handle, type, { target: view.tag, ...event });
  }

  /** Each view that asks for it hears of its size once. */
  #tellSizes(): void {
    for (const view of this.#shown()) {
      if (!listensTo(view, "onLayout") || this.#measured.has(view.tag)) continue;
      this.#measured.add(view.tag);
      this.#tell(view, "topLayout", { layout: { x: 0, y: 0, ...SCREEN } });
    }
  }
}
