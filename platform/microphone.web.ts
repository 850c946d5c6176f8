import type { MicrophoneDoor } from "./microphoneDoor";

export const microphone: MicrophoneDoor = {
  async isAllowed() {
    try {
      const { state } = await navigator.permissions.query({ name: "microphone" });
      return state === "granted";
    } catch {
      // Not every browser tells.
      return false;
    }
  },
  async request() {
    try {
      const sound = await navigator.mediaDevices.getUserMedia({ audio: true });
      for (const track of sound.getTracks()) track.stop();
      return true;
    } catch (failure) {
      // Where there is none, or a browser gives none over plain HTTP, nobody refused: no recording will start.
      return (failure as Error).name !== "NotAllowedError";
    }
  },
};
