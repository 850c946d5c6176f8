import type { SystemSettingsDoor } from "./doors";

/** No page may open the browser's settings: the person has to go there. */
const refuse = () => Promise.reject(new Error("A browser opens its settings for nobody"));

export const systemSettings: SystemSettingsDoor = { openApp: refuse, openIntent: refuse };
