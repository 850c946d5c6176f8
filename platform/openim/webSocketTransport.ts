import type { OpenImServerFrame, OpenImTransport } from "../../core/openim/library/wire";

/** The part of a socket that is used here; browsers, phones and the `ws` package all have it. */
interface Socket {
  onopen: ((event: never) => void) | null;
  onmessage: ((event: never) => void) | null;
  onclose: ((event: never) => void) | null;
  onerror: ((event: never) => void) | null;
  send(data: string): void;
  close(): void;
}

/** Reaches the service over a socket. Node 20 has none of its own: hand one in there. */
export function webSocketTransport(
  SocketClass: new (address: string) => Socket = WebSocket,
): OpenImTransport {
  return {
    connect(address, { onOpen, onFrame, onClose }) {
      const socket = new SocketClass(address);
      socket.onopen = onOpen;
      socket.onmessage = ({ data }: { data: unknown }) => {
        onFrame(JSON.parse(String(data)) as OpenImServerFrame);
      };
      socket.onclose = onClose;
      // A failure is followed by the closing, which says all there is to say.
      socket.onerror = () => {};
      return {
        send: (frame) => socket.send(JSON.stringify(frame)),
        close: () => socket.close(),
      };
    },
  };
}
