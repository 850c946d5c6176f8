const REPEAT_MS = 5000;

/** What got no answer is asked for again, every five seconds until there is one. */
export class OpenQuestions<Subject> {
  readonly #canAsk: () => boolean;
  readonly #ask: (subjects: readonly Subject[]) => Promise<void>;
  readonly #open = new Map<string, Subject>();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isRepeated = false;

  /** `ask` adds anew what gets no answer once more. */
  constructor(canAsk: () => boolean, ask: (subjects: readonly Subject[]) => Promise<void>) {
    this.#canAsk = canAsk;
    this.#ask = ask;
  }

  get(key: string): Subject | undefined {
    return this.#open.get(key);
  }

  add(key: string, subject: Subject): void {
    this.#open.set(key, subject);
    this.#timer ??= setTimeout(() => this.#repeat(), REPEAT_MS);
  }

  /** Somebody could use the answer now. Only the first repetition comes at once: all others would be a flood. */
  hurry(): void {
    if (this.#open.size > 0 && !this.#isRepeated) this.#repeat();
  }

  clear(): void {
    this.#open.clear();
    this.#stopTimer();
    this.#isRepeated = false;
  }

  #repeat(): void {
    this.#stopTimer();
    if (!this.#canAsk()) {
      this.#timer = setTimeout(() => this.#repeat(), REPEAT_MS);
      return;
    }
    const subjects = [...this.#open.values()];
    this.#open.clear();
    this.#isRepeated = true;
    const done = () => {
      this.#isRepeated = this.#open.size > 0;
    };
    this.#ask(subjects).then(done, done);
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
