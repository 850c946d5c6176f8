import type { OtherWindowsDoor, WindowNews } from "./otherWindowsDoor";

const channel = openChannel();

export const otherWindows: OtherWindowsDoor = {
  tell: (news) => channel?.postMessage(news),
  subscribe(listener) {
    const hear = ({ data }: MessageEvent<WindowNews>) => listener(data);
    channel?.addEventListener("message", hear);
    return () => channel?.removeEventListener("message", hear);
  },
};

/** Old browsers have none, and one that stores nothing may refuse it: there each window is alone. */
function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel("pelio-chat");
  } catch {
    return undefined;
  }
}
