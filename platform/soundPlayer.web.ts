import type { OpenSound } from "./soundPlayerDoor";

const REPORT_MS = 250;
const CHANGES = [
  "loadedmetadata",
  "canplay",
  "playing",
  "pause",
  "waiting",
  "seeked",
  "ended",
  "error",
] as const;

export const openSound: OpenSound = (uri, report) => {
  const player = new Audio(uri);
  player.preload = "auto";
  const tell = (event?: Event) =>
    report({
      playing: !player.paused && !player.ended,
      isBuffering: player.readyState < HTMLMediaElement.HAVE_FUTURE_DATA && !player.ended,
      // An iPhone loads no more than this until it is to play.
      isLoaded: player.readyState >= HTMLMediaElement.HAVE_METADATA,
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
      if (player.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) await player.play();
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
