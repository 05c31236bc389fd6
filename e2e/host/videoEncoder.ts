import { measureVideo } from '../../server/chat/media/measuring.ts';
import { sample } from '../../server/chat/media/samples.ts';
import type { HostWire } from './HostWire.ts';
import type { phoneFiles } from './phoneFiles.ts';

/** The phone's video encoder. It measures truly, but every frame is the sample's poster and every copy the sample. */
export function videoEncoder(wire: HostWire, files: ReturnType<typeof phoneFiles>) {
  const tellProgress = wire.events('com.quenlo.corvane/video/progress');
  const encoder = {
    /** True: a shrinking stays at half until it is cancelled. */
    hangs: false,
  };
  let cancel = () => {};

  wire.whenThePageGoes(() => cancel());
  wire.answer('com.quenlo.corvane/video', {
    async facts({ path }) {
      const bytes = files.byPath.get(String(path))?.bytes;
      const facts = bytes && (await measureVideo(bytes));
      if (!facts) return null;
      return { ...facts, bytes: bytes.length, bitrate: (bytes.length * 8000) / facts.durationMs };
    },
    frame: ({ path }) => (files.byPath.has(String(path)) ? sample('clip.jpg').toString('base64') : null),
    async shrink({ toPath }) {
      const cancelled = new Promise<null>((resolve) => {
        cancel = () => resolve(null);
      });
      await tellProgress(50);
      if (encoder.hangs) return cancelled;
      const written = `/cache/${toPath}`;
      await files.put(written, { bytes: sample('clip.mp4'), type: 'video/mp4' });
      return written;
    },
    cancel() {
      cancel();
      return true;
    },
  });
  return encoder;
}
