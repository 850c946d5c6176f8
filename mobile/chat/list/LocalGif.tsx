import { useState } from "react";
import { NativeImage } from "../../ui/icons/NativeImage";
import { useBubbleWindowMetric } from "../../ui/lists/windowMetric";
import type { MediaDraft } from "../state/NativeMediaDraftStore";

export interface LocalGifProps {
  readonly draft: MediaDraft;
  /** Media of this chat may be shown now. */
  readonly allowed: boolean;
  readonly visible: boolean;
  /** The device has the file no longer. */
  readonly onMissing: () => void;
}

/** An own GIF, drawn from the device: no download, and no flicker while it is being sent. */
export function LocalGif({ draft, allowed, visible, onMissing }: LocalGifProps) {
  const windowWidth = useBubbleWindowMetric("width");
  const [measured, setMeasured] = useState(1);
  const { selection, resource } = draft;
  const sent = resource?.kind === "attachment" ? resource.value : undefined;
  const ratio = sent && "width" in sent ? sent.width / sent.height : measured;
  const source = "uri" in selection ? selection.uri : selection.bundle.source;
  const width = Math.min(184, 0.7 * windowWidth, 220 * ratio);
  return (
    <NativeImage
      source={allowed ? source : undefined}
      style={{ width, height: width / ratio }}
      fit="fill"
      animated={visible}
      manageAnimation
      memoryCache
      recyclingKey={draft.clientUploadId}
      onError={onMissing}
      onLoad={(size) => setMeasured(size.width / size.height)}
    />
  );
}
