import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  canEncodeAudio,
  Mp4OutputFormat,
  Output,
  Quality,
} from 'mediabunny';
import { loudnessMeter } from './loudness.ts';

const shape = { sampleRate: 44_100, numberOfChannels: 1 };
const quality = new Quality({ bitrate: 32_000 });

/** Runs in the media worker. Makes an .m4a of a microphone's sound, until that ends. */
export async function encodeVoice(
  sound: ReadableStream<AudioData>,
  tellLoudness: (loudness: number) => void,
): Promise<Blob> {
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target });
  const source = new AudioSampleSource({ codec: 'aac', quality, transform: shape });
  output.addAudioTrack(source);

  // The microphone is read at once, also while the encoder still loads: what is unread when it closes is lost.
  let encoding = haveAnEncoder().then(() => output.start());
  let hasFailed = false;
  const measure = loudnessMeter(tellLoudness);
  const reader = sound.getReader();
  let timestamp = 0;
  while (!hasFailed) {
    encoding.catch(() => (hasFailed = true));
    const { value: piece } = await reader.read();
    if (!piece) break;
    const data = new Float32Array(piece.numberOfFrames);
    piece.copyTo(data, { planeIndex: 0, format: 'f32-planar' });
    const { sampleRate } = piece;
    piece.close();
    measure(data, sampleRate);
    const sample = new AudioSample({ data, format: 'f32', numberOfChannels: 1, sampleRate, timestamp });
    timestamp += data.length / sampleRate;
    encoding = encoding.then(() => source.add(sample)).finally(() => sample.close());
  }

  try {
    await encoding;
    await output.finalize();
  } catch (error) {
    await output.cancel();
    throw error;
  }
  return new Blob([target.buffer ?? ''], { type: 'audio/mp4' });
}

/** Nearly every browser needs ours, which is large: its own, if it has one, makes nothing below 96 kbit/s. */
async function haveAnEncoder(): Promise<void> {
  if (await canEncodeAudio('aac', { ...shape, quality })) return;
  (await import('@mediabunny/aac-encoder')).registerAacEncoder();
}
