import type { OpenSound } from "./soundPlayerDoor";

const REPORT_MS = 250;
const CHANGES = ["canplay", "playing", "pause", "waiting", "seeked", "ended", "error"] as const;

export const openSound: OpenSound = (uri, report) => {
  const player = new Audio(uri);
  player.preload = "auto";
  const tell = (event?: Event) =>
    report({
      playing: !player.paused && !player.ended,
      isBuffering: player.readyState < HTMLMediaElement.HAVE_FUTURE_DATA && !player.ended,
      isLoaded: player.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA,
      didJustFinish: event?.type === "ended",
      currentTime: player.currentTime,
      duration: player.duration,
      failed: player.error !== null,
    });
  for (const change of CHANGES) player.addEventListener(change, tell);
  const timer = setInterval(() => {
    if (!player.paused) tell();
  }, REPORT_MS);
  return {
    play: () => player.play(),
    pause: () => player.pause(),
    async seek(seconds) {
      const moved = new Promise((resolve) => {
        player.addEventListener("seeked", resolve, { once: true });
        player.addEventListener("error", resolve, { once: true });
      });
      player.currentTime = seconds;
      await moved;
    },
    release() {
      clearInterval(timer);
      for (const change of CHANGES) player.removeEventListener(change, tell);
      player.pause();
      player.removeAttribute("src");
      player.load();
    },
  };
};
