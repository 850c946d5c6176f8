import { WebSocket } from "ws";

type Emit = (event: string, value: unknown) => void;

/** React Native's web sockets, over a line that can break. */
export class PhoneLine {
  readonly #sockets = new Map<number, WebSocket>();
  readonly #emit: Emit;

  constructor(emit: Emit) {
    this.#emit = emit;
  }

  break(): void {
    for (const [id, socket] of this.#sockets) {
      socket.removeAllListeners().on("error", () => undefined);
      socket.terminate();
      this.#emit("websocketFailed", { id, message: "Software caused connection abort" });
    }
    this.#sockets.clear();
  }

  /** What the app calls. */
  readonly module = {
    connect: (url: string, protocols: string[] | null, _options: object, id: number) => {
      const socket = new WebSocket(url, protocols ?? []);
      this.#sockets.set(id, socket);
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
