import type { NetworkDoor } from "./doors";

export const network: NetworkDoor | undefined = {
  subscribe(listener) {
    const report = () => listener(navigator.onLine);
    window.addEventListener("online", report);
    window.addEventListener("offline", report);
    return () => {
      window.removeEventListener("online", report);
      window.removeEventListener("offline", report);
    };
  },
};
