/*
 * Checks GalleryPicking against a photo library whose channel methods are replaced by spies. Most
 * cases start from `opened`, which grants or refuses access and, when granted, has a first page of
 * 60 items loaded; a case then queues its own answers for the calls that follow. The last one
 * needs no library, as it adds files directly.
 */
import { firstValueFrom, Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import {
  type LibraryItem,
  photoLibraryChannel as library,
} from '../../../host/channels/photoLibraryChannel.ts';
import { GalleryPicking } from './GalleryPicking.ts';

afterEach(() => void vi.restoreAllMocks());

/**
 * Ids are consecutive numbers, so ranges can overlap on purpose: `photos(59, 3)` gives 59, 60 and
 * 61.
 */
const photos = (from: number, count: number): LibraryItem[] =>
  Array.from({ length: count }, (_, place) => ({ id: `${from + place}`, isVideo: false, durationMs: 0 }));
const idsOf = (items: readonly LibraryItem[]) => items.map(({ id }) => id);

async function opened(access: 'authorized' | 'denied' | 'restricted' = 'authorized') {
  vi.spyOn(library, 'requestAccess').mockResolvedValue(access);
  const albums = vi.spyOn(library, 'albums').mockResolvedValue(['all', 'camera']);
  // Exactly a full page, so the picking expects that another may follow.
  const page = vi.spyOn(library, 'page').mockResolvedValue(photos(0, 60));
  const picking = new GalleryPicking(true, true);
  await picking.openTheLibrary(new AbortController().signal);
  return { picking, state: picking.state, albums, page };
}

it('pages until a page is short, asks again for one that failed, and lists nothing twice', async () => {
  const { picking, state, page } = await opened();
  // Page 1 fails first, then comes back short and repeats item 59 from page 0.
  page.mockResolvedValueOnce(null).mockResolvedValueOnce(photos(59, 3));
  // The second call finds the first still on its way and asks for nothing.
  await Promise.all([picking.loadMore(), picking.loadMore()]);
  await picking.loadMore();
  // Three items are fewer than a page, so this call must not reach the library.
  await picking.loadMore();
  expect(page.mock.calls.map(([album, , number]) => `${album} ${number}`)).toEqual([
    'all 0',
    'all 1',
    'all 1',
  ]);
  // 60 items and 3 more, less the one repeated: ids 0 to 61.
  expect(idsOf(state.value.items)).toEqual(idsOf(photos(0, 62)));
});

it('forgets the choice with another kind, and drops the page that was on its way', async () => {
  const { picking, state, page } = await opened();
  for (const item of state.value.items.slice(0, 2)) picking.toggle(item);
  // Holds the next page open until the kind has changed.
  const late = new Subject<LibraryItem[]>();
  page
    .mockReturnValueOnce(firstValueFrom(late))
    .mockResolvedValueOnce([{ id: 'clip', isVideo: true, durationMs: 1 }]);
  const more = picking.loadMore();
  await picking.show('videos');
  // Answers the earlier reading, which `show` has replaced, so its 60 photos must not join the
  // clip.
  late.next(photos(60, 60));
  await more;
  expect(page).toHaveBeenLastCalledWith('all', ['video'], 0, 60);
  expect(state.value).toMatchObject({ items: [{ id: 'clip' }], chosen: [] });
});

it('holds ten in the order chosen, and leaves out a file that cannot be had', async () => {
  const { picking, state } = await opened();
  vi.spyOn(library, 'file').mockImplementation(async (id) => (id === '5' ? null : new File([], id)));
  const tap = (place: number) => state.value.items.slice(place, place + 1).map((one) => picking.toggle(one));
  // The first ten taps fill the choice, 20 finds no room, the second tap on 8 takes it out, and 21
  // gets the free place at the end. Item 5 is chosen but has no file.
  for (const place of [9, 8, 7, 6, 5, 4, 3, 2, 1, 0, 20, 8, 21]) tap(place);
  expect((await picking.files()).map(({ file }) => file.name).join()).toBe('9,7,6,4,3,2,1,0,21');
});

it.each([
  ['denied', 'denied'],
  ['restricted', 'unavailable'],
] as const)('reads nothing when access is %s, whatever kind is pressed', async (access, phase) => {
  const { picking, state, albums } = await opened(access);
  // Changing the kind reloads only when a reading exists, and refused access never starts one.
  await picking.show('photos');
  expect(state.value.phase).toBe(phase);
  expect(albums).not.toHaveBeenCalled();
});

it('tells a library that fails from an empty one', async () => {
  const { picking, state, albums } = await opened();
  // Null stands for a failed call, an empty list for a library without albums.
  albums.mockResolvedValueOnce(null).mockResolvedValueOnce([]);
  await picking.show('videos');
  expect(state.value.phase).toBe('failed');
  // Works after a failure because the failed reading is still held.
  await picking.reload();
  expect(state.value).toMatchObject({ phase: 'shown', items: [] });
});

it('takes from a file picker only what may be sent, and each file once', () => {
  // Videos aren't allowed here, so only the PNG of the three passes.
  const picking = new GalleryPicking(true, false);
  const files = ['image/png', 'video/mp4', 'application/pdf'].map((type) => new File([], type, { type }));
  picking.add(files);
  // The same files give the same ids, so the item already listed is found again and neither list
  // grows.
  picking.add(files);
  expect(picking.state.value).toMatchObject({ items: [{ isVideo: false }], chosen: [{ isVideo: false }] });
});
