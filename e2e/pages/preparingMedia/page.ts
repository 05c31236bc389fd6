/*
 * Lets a test run the app's preparation of pictures and videos in a real browser and look at the
 * result. film makes a sample video, prepare turns it into what would be sent, and play decodes it
 * again to show a frame and measure the sound. Files cross between test and window as Base64, by
 * way of blobOf and base64Of, because a Blob cannot be passed directly.
 */
import {
  BlobSource,
  BufferTarget,
  CanvasSource,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
  Quality,
} from 'mediabunny';
import { PhoneFiles } from '../../../src/host/PhoneFiles.ts';
import { ImageCompressor } from '../../../src/media/preparing/ImageCompressor.ts';
import { cutOutSquare, decodePicture } from '../../../src/media/preparing/PictureCrop.ts';
import { VideoForSending } from '../../../src/media/preparing/VideoForSending.ts';

/**
 * fetch does the decoding of the Base64.
 */
const blobOf = async (base64: string) => (await fetch(`data:;base64,${base64}`)).blob();

/**
 * null gives an empty string, as does an empty file, so a test can tell a missing result by its
 * empty text.
 */
function base64Of(blob: Blob | null): Promise<string> {
  const reader = new FileReader();
  reader.readAsDataURL(blob ?? new Blob());
  return new Promise((resolve) => {
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
  });
}

/** What preparingMedia.test.ts calls. Files go to and fro in Base64. */
const page = {
  compress: async (picture: string) => base64Of(await ImageCompressor.compressFile(await blobOf(picture))),

  async crop(picture: string, quarterTurns: number): Promise<string> {
    const decoded = await decodePicture(await blobOf(picture));
    // A picture that could not be decoded skips the cutting and comes out as an empty string.
    const square =
      decoded && (await cutOutSquare({ offset: { x: 0, y: 0 }, zoom: 1, quarterTurns }, decoded, 300));
    return base64Of(square);
  },

  /** As a phone held upright films: the frames lie on their side, red at their left, with a note to turn them. */
  async film(sound: string, place: string): Promise<string> {
    const canvas = new OffscreenCanvas(1440, 810);
    const pen = canvas.getContext('2d');
    // The sound is taken from a given MP4 and its packets are copied over as they are. The decoder
    // configuration goes with them, since the packets alone do not say how to decode them.
    const track = await new Input({
      source: new BlobSource(await blobOf(sound)),
      formats: [MP4],
    }).getPrimaryAudioTrack();
    const decoderConfig = await track?.getDecoderConfig();
    if (!pen || !track || !decoderConfig) throw new Error('Nothing to film with.');
    const target = new BufferTarget();
    const output = new Output({ target, format: new Mp4OutputFormat() });
    const frames = new CanvasSource(canvas, { codec: 'avc', quality: new Quality({ bitrate: 8_000_000 }) });
    const packets = new EncodedAudioPacketSource('aac');
    // The frames are 1440 by 810, and the rotation is only noted in the file. A player that
    // follows it shows 810 by 1440. Tracks and tags have to be in place before start().
    output.addVideoTrack(frames, { rotation: 90 });
    output.addAudioTrack(packets);
    output.setMetadataTags({ raw: { '©xyz': place } });
    await output.start();
    for await (const packet of new EncodedPacketSink(track).packets())
      await packets.add(packet, { decoderConfig });
    // Eight frames of half a second, starting at 0, 0.5 and so on up to 3.5, make a video of four
    // seconds.
    for (let frame = 0; frame < 8; frame++) {
      pen.fillStyle = 'blue';
      pen.fillRect(0, 0, 1440, 810);
      pen.fillStyle = 'red';
      pen.fillRect(0, 0, 720, 810);
      await frames.add(frame / 2, 0.5);
    }
    // The buffer is filled in by finalize(), so it can be read only afterwards.
    await output.finalize();
    return base64Of(new Blob([target.buffer ?? '']));
  },

  // Takes the video either as Base64 or as a path that PhoneFiles reads. If reading gives nothing,
  // an empty file goes into the preparation.
  async prepare(from: { video: string } | { path: string }, stopsAtFirstProgress = false) {
    const file = 'path' in from ? await PhoneFiles.read(from.path) : await blobOf(from.video);
    const stopping = new AbortController();
    const progress: number[] = [];
    // small is taken out of the answer, and file and poster are replaced below by their Base64.
    const { small: _, ...video } = await VideoForSending.prepare(file ?? new Blob(), {
      signal: stopping.signal,
      onFirstFacts() {},
      isTooLarge: () => false,
      onProgress(done) {
        progress.push(done);
        // Stops from inside the first progress call, when the work is certainly under way.
        if (stopsAtFirstProgress) stopping.abort();
      },
    });
    return {
      ...video,
      progress,
      file: await base64Of(video.file),
      poster: await base64Of(video.poster),
    };
  },

  /** What a player shows of it, and the loudest sample of its sound. */
  async play(video: string) {
    const file = await blobOf(video);
    const player = Object.assign(document.createElement('video'), {
      src: URL.createObjectURL(file),
      currentTime: 1,
    });
    // Drawing has to wait for the seek to one second, or there might be no frame to draw yet.
    await new Promise((seeked) => player.addEventListener('seeked', seeked));
    const canvas = new OffscreenCanvas(player.videoWidth, player.videoHeight);
    canvas.getContext('2d')?.drawImage(player, 0, 0);
    // The context is one sample long because it is used just to decode. decodeAudioData gives the
    // whole sound whatever that length is.
    const sound = await new OfflineAudioContext(1, 1, 44_100).decodeAudioData(await file.arrayBuffer());
    // Looks at the first channel and starts from 0, so silence gives 0.
    const peak = sound.getChannelData(0).reduce((most, one) => Math.max(most, one), 0);
    return { frame: await base64Of(await canvas.convertToBlob()), peak };
  },
};

declare global {
  interface Window {
    mediaPage: typeof page;
  }
}
window.mediaPage = page;
