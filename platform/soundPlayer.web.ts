import type { OpenSound, PlaysType, PrepareSound } from "./soundPlayerDoor";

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

export const openSound: OpenSound = (uri, report) => openIn(new Audio(), uri, report);

export const prepareSound: PrepareSound = () => {
  const player = new Audio();
  // Safari lets a player play at any time once it was told to within a press.
  player.play().catch(() => undefined);
  player.pause();
  return (uri, report) => openIn(player, uri, report);
};

export const playsType: PlaysType = (contentType) => new Audio().canPlayType(contentType) !== "";

function openIn(player: HTMLAudioElement, ...[uri, report]: Parameters<OpenSound>) {
  player.preload = "auto";
  player.src = uri;
  const tell = (event?: Event) =>
    report({
      playing: !player.paused && !player.ended,
      isBuffering: player.readyState < HTMLMediaElement.HAVE_FUTURE_DATA && !player.ended,
      // An iPhone may load no more than this until it is to play.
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
    // It plays from there also when the sound is not there yet.
    async seek(seconds: number) {
      player.currentTime = seconds;
    },
    release() {
      clearInterval(timer);
      for (const change of CHANGES) player.removeEventListener(change, tell);
      player.pause();
      player.removeAttribute("src");
      player.load();
    },
  };
}
