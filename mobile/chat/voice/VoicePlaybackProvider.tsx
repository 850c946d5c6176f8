import type { ReactNode } from "react";

export interface VoicePlaybackProviderProps {
  readonly conversationId: string;
  /** Media of the chat may be played now. */
  readonly active: boolean;
  readonly children: ReactNode;
}

/** Around a chat, whose voice messages play one at a time. */
export const VoicePlaybackProvider = ({ children }: VoicePlaybackProviderProps) => children;
