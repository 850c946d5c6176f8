/*
 * Creates the two notification channels of the app and reads back what the person made of them.
 * The choice between sound and silence picks the channel id, and creating and reading share that
 * choice, so both look at the same channel. The raw settings are reduced to one word for the alert
 * and one for the lock screen.
 */
import {
  CHANNEL_LEVELS,
  type ChannelSettings,
  type NotificationsDoor,
} from "../../../platform/notificationsDoor";

/** What the person made of a channel in the system's settings. */
export interface NativeMessageChannelSettings {
  readonly alert:
    | "not-created"
    | "blocked"
    | "important-sound"
    | "important-silent"
    | "sound"
    | "silent";
  readonly lockscreen: "hidden" | "private" | "public" | "unknown";
}

/** The system shows these names in its settings, in every language. */
const CHANNEL_NAMES = { messages: "消息", "messages-silent": "静默消息" } as const;

/**
 * The ids are how the system finds the channels again, so creating and reading have to agree on
 * them.
 */
export function nativeMessageChannelId(sound: boolean): keyof typeof CHANNEL_NAMES {
  return sound ? "messages" : "messages-silent";
}

/** The two channels of the app's notifications: with a sound, and without. */
export class MessageChannels {
  readonly #notifications: Pick<NotificationsDoor, "setChannel" | "channel">;

  constructor(notifications: Pick<NotificationsDoor, "setChannel" | "channel">) {
    this.#notifications = notifications;
  }

  readonly ensureNativeMessageChannel = async (sound: boolean): Promise<string> => {
    const id = nativeMessageChannelId(sound);
    await this.#notifications.setChannel(id, { name: CHANNEL_NAMES[id], sound });
    return id;
  };

  readonly prepareNativeMessageChannels = async (): Promise<void> => {
    // One after the other: when this one fails, the silent channel isn't attempted.
    await this.ensureNativeMessageChannel(true);
    await this.ensureNativeMessageChannel(false);
  };

  readonly readNativeMessageChannelSettings = async (
    sound: boolean,
  ): Promise<NativeMessageChannelSettings> => {
    const channel = await this.#notifications.channel(nativeMessageChannelId(sound));
    if (!channel) return { alert: "not-created", lockscreen: "unknown" };
    return { alert: alertOf(channel), lockscreen: lockscreenOf(channel) };
  };
}

function alertOf({ importance, hasSound }: ChannelSettings): NativeMessageChannelSettings["alert"] {
  // Checked first, since a blocked channel may still report a sound.
  if (importance === "none") return "blocked";
  // Compares positions, so CHANNEL_LEVELS has to run from the least important to the most.
  const isAtLeast = (level: ChannelSettings["importance"]) =>
    CHANNEL_LEVELS.indexOf(importance) >= CHANNEL_LEVELS.indexOf(level);
  // A sound counts only from "default" up: "low" with a sound is still "silent".
  const sounds = hasSound && isAtLeast("default");
  if (isAtLeast("high")) return sounds ? "important-sound" : "important-silent";
  return sounds ? "sound" : "silent";
}

function lockscreenOf({ lockscreen }: ChannelSettings): NativeMessageChannelSettings["lockscreen"] {
  return lockscreen === "secret" ? "hidden" : (lockscreen ?? "unknown");
}
