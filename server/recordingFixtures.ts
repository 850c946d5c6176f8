import "@napi-rs/webcodecs/polyfill";
import {
  type AudioCodec,
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  type MetadataTags,
  Output,
  type OutputFormat,
  type Rotation,
  type VideoCodec,
  VideoSample,
  VideoSampleSource,
} from "mediabunny";

const FRAMES_PER_SECOND = 10;
const SAMPLE_RATE = 48_000;

interface Film {
  codec: VideoCodec;
  width: number;
  height: number;
  rotation?: Rotation;
}

/** A small recording: its picture is red on the left and blue on the right, its sound grows steadily. */
export async function record(
  format: OutputFormat,
  seconds: number,
  { film, sound, tags }: { film?: Film; sound?: AudioCodec; tags?: MetadataTags },
): Promise<Buffer> {
  // The encoders alone do not keep a process running.
  const busy = setInterval(() => undefined, 1000);
  const target = new BufferTarget();
  const output = new Output({ format, target });
  const pictures = film && new VideoSampleSource({ codec: film.codec, bitrate: 200_000 });
  const sounds = sound && new AudioSampleSource({ codec: sound, bitrate: 64_000 });
  if (pictures) output.addVideoTrack(pictures, { rotation: film.rotation ?? 0 });
  if (sounds) output.addAudioTrack(sounds);
  if (tags) output.setMetadataTags(tags);
  await output.start();
  for (let index = 0; film && index < seconds * FRAMES_PER_SECOND; index += 1) {
    const picture = new VideoSample(twoColors(film), {
      format: "RGBX",
      codedWidth: film.width,
      codedHeight: film.height,
      timestamp: index / FRAMES_PER_SECOND,
      duration: 1 / FRAMES_PER_SECOND,
    });
    await pictures?.add(picture);
    picture.close();
  }
  const data = Float32Array.from({ length: seconds * SAMPLE_RATE }, (_, index) => {
    return (Math.sin(index / 20) * index) / (seconds * SAMPLE_RATE);
  });
  const tone = new AudioSample({
    data,
    format: "f32",
    numberOfChannels: 1,
    sampleRate: SAMPLE_RATE,
    timestamp: 0,
  });
  await sounds?.add(tone);
  tone.close();
  await output.finalize();
  clearInterval(busy);
  return Buffer.from(target.buffer ?? new ArrayBuffer(0));
}

function twoColors({ width, height }: Film): Uint8Array {
  const pixels = new Uint8Array(width * height * 4);
  for (let pixel = 0; pixel < width * height; pixel += 1) {
    pixels[pixel * 4 + (pixel % width < width / 2 ? 0 : 2)] = 230;
  }
  return pixels;
}
