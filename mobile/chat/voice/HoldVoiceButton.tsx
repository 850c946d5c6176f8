import type { MediaSelection } from "../media/MediaSelection";

export interface HoldVoiceButtonProps {
  /** Of the pill that the button becomes while it records. */
  readonly width: number;
  /** Nothing may be recorded; what is being recorded is dropped. */
  readonly disabled: boolean;
  /** The receiver owns the file from then on. */
  readonly onRecorded: (selection: MediaSelection) => void;
}

/** The place of the button that records while it is held. It shows nothing as long as it can't record. */
export function HoldVoiceButton(_props: HoldVoiceButtonProps) {
  return null;
}
