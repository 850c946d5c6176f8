import type { PushTokensDoor } from "./pushTokensDoor";

export const pushTokens: PushTokensDoor | undefined = undefined;
