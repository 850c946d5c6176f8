import { readFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";

type Headers = [name: string, value: string][];

interface Body {
  readonly uri?: string;
  readonly base64?: string;
}

/** React Native's own requests. The app uploads with them, since they tell how far they are. */
export function phoneRequests(emit: (event: string, value: unknown) => void) {
  const running = new Map<number, AbortController>();
  const send = async (
    id: number,
    url: string,
    { uri, base64 = "" }: Body,
    request: RequestInit,
  ) => {
    const body = uri ? await readFile(fileURLToPath(uri)) : Buffer.from(base64, "base64");
    const answer = await fetch(url, { ...request, body });
    const text = await answer.text();
    emit("didSendNetworkData", [id, body.length, body.length]);
    const headers = Object.fromEntries(answer.headers);
    emit("didReceiveNetworkResponse", [id, answer.status, headers, answer.url]);
    emit("didReceiveNetworkData", [id, text]);
  };
  return {
    async sendRequest(method: string, url: string, id: number, headers: Headers, body: Body) {
      const controller = new AbortController();
      running.set(id, controller);
      const { signal } = controller;
      const hasType = headers.some(([name]) => name.toLowerCase() === "content-type");
      const failure = hasType
        ? await send(id, url, body, { method, headers, signal }).then(
            () => null,
            ({ message }: Error) => message,
          )
        : "Payload is set but no content-type header specified";
      // Nobody hears more of one that was given up.
      if (running.delete(id)) emit("didCompleteNetworkResponse", [id, failure]);
    },
    abortRequest(id: number) {
      running.get(id)?.abort();
      running.delete(id);
    },
  };
}
