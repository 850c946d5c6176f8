import { type Dirent, existsSync, readdirSync } from "node:fs";
import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import type { SharedObject } from "./expoFetch";
import { expoClasses, expoModules, type Outside } from "./expoModules";
import { PhoneClock } from "./PhoneClock";
import { PhoneNotifications, type Tap } from "./PhoneNotifications";
import { PhonePermission } from "./PhonePermission";
import { RunningApp } from "./RunningApp";

/** A phone with the app on it, and what outlives the app: files, secrets and notifications. */
export class TestPhone {
  /** What the app has reported as an error. */
  readonly faults: string[] = [];
  /** Files that are not the app's own, by their address. */
  readonly saved = new Map<string, Buffer>();
  /** The files that other apps were handed. */
  readonly shared: string[] = [];
  /** The players for which Android silences other apps. */
  readonly sounding = new Set<object>();
  readonly #clock = new PhoneClock();
  readonly #notifications = new PhoneNotifications();
  readonly #permissions = {
    notifications: this.#notifications.permission,
    camera: new PhonePermission(),
    microphone: new PhonePermission(),
  };
  readonly #script: string;
  readonly #folder: string;
  readonly #outside: Outside;
  readonly #modules: Record<string, object>;
  #app: RunningApp;

  private constructor(script: string, folder: string) {
    this.#script = script;
    this.#folder = folder;
    const { saved, shared, sounding } = this;
    const turn = (isInFront: boolean) => this.#app.turn(isInFront);
    const visit = () => this.#visit();
    this.#outside = { saved, shared, sounding, ...this.#permissions, turn, visit };
    this.#modules = expoModules(folder, this.#outside);
    this.#app = this.#launch();
  }

  static async start(script: string): Promise<TestPhone> {
    const folder = await mkdtemp(join(tmpdir(), "pelio-phone-"));
    await Promise.all(["files", "cache"].map((name) => mkdir(join(folder, name))));
    return new TestPhone(script, folder);
  }

  async end(): Promise<void> {
    this.#app.end();
    await rm(this.#folder, { recursive: true, force: true });
  }

  /** All that can be read on the page in front. */
  get texts(): string[] {
    return this.#app.views.texts;
  }

  /** Where the texts lie that the app keeps encrypted. */
  get privateTexts(): string[] {
    const folder = join(this.#folder, "files/private");
    if (!existsSync(folder)) return [];
    const files = readdirSync(folder, { recursive: true, withFileTypes: true });
    const isWhole = ({ name }: Dirent) => !name.endsWith(".new");
    return files
      .filter((it) => it.isFile() && isWhole(it))
      .map((it) => join(it.parentPath, it.name));
  }

  /** What the phone tells of, outside the app. */
  get notifications(): string[] {
    return this.#notifications.texts;
  }

  get iconNumber(): number {
    return this.#notifications.iconNumber;
  }

  /** What the notification of the app's service says, while it runs. */
  get serviceText(): string | undefined {
    return this.#app.service.text;
  }

  /** Waits for what is to be pressed, and presses it as a screen reader does. */
  press(name: string | RegExp): Promise<void> {
    return this.#waitFor(() => this.#app.views.press(name));
  }

  /** Keeps a finger on it, until `end` resolves. */
  async hold(name: string, end: () => Promise<unknown>): Promise<void> {
    const release = await this.#waitFor(() => this.#app.views.hold(name));
    await end();
    release();
  }

  type(field: string, text: string): Promise<void> {
    return this.#waitFor(() => this.#app.views.type(field, text));
  }

  /** Waits until the system asks whether the app may use this. */
  answer(asked: "notifications" | "camera" | "microphone", allow: boolean): Promise<void> {
    return this.#waitFor(() => this.#permissions[asked].answer(allow));
  }

  leave(): void {
    this.#app.turn(false);
  }

  comeBack(): void {
    this.#app.turn(true);
  }

  /** The screen goes dark, and the phone sleeps whenever it can. Its time goes `speed` times as fast as ours. */
  putAway(speed: number): void {
    this.#clock.putAway(speed);
  }

  /** How often something has woken it from its sleep. */
  get wakeUps(): number {
    return this.#clock.wakeUps;
  }

  /** The app goes to the back while the person does something elsewhere. */
  async leaveFor(errandMs = 100): Promise<void> {
    this.leave();
    await new Promise((resolve) => setTimeout(resolve, errandMs));
    this.comeBack();
  }

  /** They are off at first: what an animation changes is never drawn here, and may stay out of sight. */
  turnAnimations(on: boolean): void {
    this.#app.animate(on);
  }

  /** The person taps a notification while the app runs. */
  tap(notification: string): void {
    this.#notifications.tap(notification);
  }

  /** The phone loses its network, and every connection with it, and finds another one. */
  changeNetwork(): void {
    this.#app.changeNetwork();
  }

  /** Its connections have died, and neither side knows. */
  silenceLine(): void {
    this.#app.silenceLine();
  }

  /** In deep sleep its network waits; gives the end of it. */
  holdLine(): () => void {
    return this.#app.holdLine();
  }

  /** The system has ended the app; the person starts it anew, or does so with a tap on this notification. */
  restart(notification?: string): void {
    this.#app.end();
    this.#app = this.#launch(notification ? this.#notifications.take(notification) : undefined);
  }

  /** What the app has reported until then may tell why it waits in vain. */
  #waitFor<Result>(act: () => Result): Promise<Result> {
    const told = () => {
      try {
        return act();
      } catch (failure) {
        throw new Error([(failure as Error).message, ...this.faults].join("\n"));
      }
    };
    return vi.waitFor(told, { timeout: 15_000 });
  }

  /** An app that has ended meanwhile hears no more of it. */
  async #visit(): Promise<void> {
    const app = this.#app;
    await this.leaveFor();
    if (app !== this.#app) await new Promise(() => undefined);
  }

  #launch(tap?: Tap): RunningApp {
    const report = (message: string) => void this.faults.push(message);
    const surroundings = {
      clock: this.#clock,
      notifications: this.#notifications,
      modules: this.#modules,
      classes: (parent: SharedObject) => expoClasses(parent, this.#folder, this.#outside),
      report,
    };
    return new RunningApp(this.#script, surroundings, tap);
  }
}
