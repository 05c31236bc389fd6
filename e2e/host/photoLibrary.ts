import { type SampleName, sample, samples } from '../../server/chat/media/samples.ts';
import { readList } from '../../src/host/readers.ts';
import type { HostWire } from './HostWire.ts';
import type { phoneFiles } from './phoneFiles.ts';

/** The phone's photo library and its camera. An item's id is its place in `items`. */
export function photoLibrary(wire: HostWire, files: ReturnType<typeof phoneFiles>) {
  const library = {
    access: 'authorized' as 'authorized' | 'limited' | 'denied' | 'restricted',
    /** The newest first. */
    items: ['ridge.jpg', 'ford.jpg', 'clip.mp4', 'hut.jpg'] as SampleName[],
    /** What the person adds when they widen a limited access. */
    choosesMore: [] as SampleName[],
    /** Null: the person leaves the camera without a photo. */
    cameraSees: 'hut.jpg' as SampleName | null,
    /** When the person leaves the camera. The phone may have ended the page by then. */
    cameraCloses: Promise.resolve() as Promise<unknown>,
  };
  const itemsOf = (kinds: unknown) =>
    library.items
      .map((name, place) => ({ id: String(place), durationMs: 0, ...samples[name] }))
      .filter(({ kind }) => readList(kinds).includes(kind));

  async function serve(folder: string, name: SampleName | null | undefined, as: unknown = name) {
    if (!name) return null;
    const path = `${folder}/${as}`;
    await files.put(path, { bytes: sample(name), type: samples[name].mime });
    return path;
  }

  wire.answer('corvane/photo_library', {
    requestAccess: () => library.access,
    chooseMore: () => void library.items.push(...library.choosesMore.splice(0)),
    albums: ({ kinds }) => (itemsOf(kinds).length > 0 ? ['all'] : []),
    page: ({ kinds, page, size }) =>
      itemsOf(kinds)
        .slice(Number(page) * Number(size), (Number(page) + 1) * Number(size))
        .map(({ id, kind, durationMs }) => ({ id, kind, durationMs })),
    thumbnail({ id }) {
      const name = library.items[Number(id)];
      return name && sample(name === 'clip.mp4' ? 'clip.jpg' : name).toString('base64');
    },
    file: ({ id }) => serve(`/photos/${id}`, library.items[Number(id)]),
  });
  wire.answer('corvane/camera', {
    async takePhoto({ id }) {
      await library.cameraCloses;
      return serve('/cache/camera', library.cameraSees, `${id}.jpg`);
    },
    async takeKept({ id }) {
      await library.cameraCloses;
      const path = `/cache/camera/${id}.jpg`;
      return files.byPath.has(path) ? path : null;
    },
  });
  return library;
}
