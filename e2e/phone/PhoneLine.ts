import { WebSocket } from "ws";
import type { PhoneClock } from "./PhoneClock";

type Emit = (event: string, value: unknown) => void;

/** What comes over the line keeps the phone awake for so long. */
const NEWS_MS = 500;

/** React Native's web sockets, over a line that can break. */
export class PhoneLine {
  readonly #sockets = new Map<number, WebSocket>();
  readonly #silenced = new Map<number, WebSocket>();
  readonly #emit: Emit;
  readonly #clock: PhoneClock;

  constructor(emit: Emit, clock: PhoneClock) {
    this.#emit = emit;
    this.#clock = clock;
  }

  break(): void {
    for (const [id, socket] of [...this.#silenced, ...this.#sockets]) {
      socket.removeAllListeners().on("error", () => undefined);
      socket.terminate();
      this.#emit("websocketFailed", { id, message: "Software caused connection abort" });
    }
    this.#silenced.clear();
    this.#sockets.clear();
  }

  /** From now on nothing comes and goes over its connections, and neither side is told. */
  silence(): void {
    for (const [id, socket] of this.#sockets) {
      socket.removeAllListeners().on("error", () => undefined);
      socket.pause();
      this.#silenced.set(id, socket);
    }
    this.#sockets.clear();
  }

  /** The network lets nothing through for a while; gives the end of it. */
  hold(): () => void {
    const held = [...this.#sockets.values()];
    for (const socket of held) socket.pause();
    return () => {
      for (const socket of held) socket.resume();
    };
  }

  /** What the app calls. */
  readonly module = {
    connect: (url: string, protocols: string[] | null, _options: object, id: number) => {
      const socket = new WebSocket(url, protocols ?? []);
      this.#sockets.set(id, socket);
      for (const news of ["ping", "message", "close"]) {
        socket.on(news, () => this.#clock.wake(NEWS_MS));
      }
      socket.on("open", () => this.#emit("websocketOpen", { id, protocol: socket.protocol }));
      socket.on("message", (data) =>
        this.#emit("websocketMessage", { id, type: "text", data: data.toString() }),
      );
      socket.on("error", ({ message }) => this.#emit("websocketFailed", { id, message }));
      socket.on("close", (code, reason) => {
        this.#sockets.delete(id);
        this.#emit("websocketClosed", { id, code, reason: reason.toString(), clean: true });
      });
    },
    send: (text: string, id: number) => this.#sockets.get(id)?.send(text),
    close: (code: number, reason: string, id: number) => this.#sockets.get(id)?.close(code, reason),
  };
}
