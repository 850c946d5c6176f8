import { type ComponentType, useEffectEvent } from "react";
import {
  MAX_PRIVATE_ATTACHMENT_BYTES,
  MAX_PRIVATE_VIDEO_DURATION_MS,
} from "../core/messages/mediaLimits";
import { BrowserCamera } from "./BrowserCamera";
import { browserFile } from "./browserFiles";
import type { LiveCameraProps } from "./liveCameraDoor";
import type { PickedFile } from "./pickedFile";

/** The first that the browser can write is taken: what most players know comes first. */
const FILM_TYPES = [
  "video/mp4;codecs=avc1.42E01E,mp4a.40.2",
  "video/mp4;codecs=avc1.42E01E,opus",
  "video/mp4",
  "video/webm",
];
/** A film has to be written while it is taken, and to stay small enough to be sent. */
const SIZES = {
  image: { width: { ideal: 1920 }, height: { ideal: 1080 } },
  video: { width: { ideal: 1280 }, height: { ideal: 720 } },
};
/** A film comes in pieces of a second; the last one and the file's own tables still have to fit. */
const MOST_FILM_BYTES = MAX_PRIVATE_ATTACHMENT_BYTES - 2 * 1024 * 1024;

export const LiveCamera: ComponentType<LiveCameraProps> | undefined = function LiveCamera({
  kind,
  onReady,
  onTaken,
  onFail,
  style,
}: LiveCameraProps) {
  const taken = useEffectEvent(onTaken);
  const fail = useEffectEvent(onFail);
  const begin = (view: HTMLVideoElement, stream: MediaStream) => {
    let isOpen = true;
    let film: MediaRecorder | undefined;
    const give = (file: PickedFile | undefined) => {
      if (isOpen) taken(file);
      else if (file) URL.revokeObjectURL(file.uri);
    };
    onReady({
      press() {
        if (kind === "image") void photograph(view).then(give, fail);
        else if (film?.state === "recording") film.stop();
        else film = record(stream, give);
      },
    });
    return () => {
      isOpen = false;
      if (film?.state === "recording") film.stop();
    };
  };
  return (
    <BrowserCamera
      key={kind}
      constraints={{
        video: { facingMode: "environment", ...SIZES[kind] },
        audio: kind === "video",
      }}
      fit="contain"
      onPicture={begin}
      onFail={onFail}
      style={style}
    />
  );
};

async function photograph(view: HTMLVideoElement): Promise<PickedFile> {
  const canvas = document.createElement("canvas");
  canvas.width = view.videoWidth;
  canvas.height = view.videoHeight;
  canvas.getContext("2d")?.drawImage(view, 0, 0);
  const type = "image/jpeg";
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, 0.92));
  if (!photo) throw new Error("The browser could not write the photo");
  return browserFile(new File([photo], "photo.jpg", { type }));
}

function record(stream: MediaStream, give: (film: PickedFile | undefined) => void): MediaRecorder {
  const mimeType = FILM_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, {
    ...(mimeType && { mimeType }),
    videoBitsPerSecond: 2_500_000,
  });
  const pieces: Blob[] = [];
  let size = 0;
  const end = () => {
    if (recorder.state === "recording") recorder.stop();
  };
  const longest = setTimeout(end, MAX_PRIVATE_VIDEO_DURATION_MS - 500);
  recorder.ondataavailable = ({ data }) => {
    pieces.push(data);
    size += data.size;
    if (size >= MOST_FILM_BYTES) end();
  };
  recorder.onstop = () => {
    clearTimeout(longest);
    // Its name says less than the browser does: the codecs are no part of the type.
    const type = recorder.mimeType.startsWith("video/webm") ? "video/webm" : "video/mp4";
    const name = type === "video/webm" ? "video.webm" : "video.mp4";
    const film = browserFile(new File(pieces, name, { type }));
    void hasPicture(film.uri).then((isFilm) => {
      if (!isFilm) URL.revokeObjectURL(film.uri);
      give(isFilm ? film : undefined);
    });
  };
  recorder.start(1000);
  return recorder;
}

/** Recorders begin with the sound; one that is stopped at once has written nothing else. */
async function hasPicture(uri: string): Promise<boolean> {
  const view = document.createElement("video");
  view.preload = "metadata";
  view.src = uri;
  await new Promise((known) => {
    view.onloadedmetadata = known;
    view.onerror = known;
  });
  return view.videoWidth > 0;
}
