// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { PersonPicture } from './PersonPicture.tsx';
import { PersonPictureStore } from './PersonPictureStore.ts';

const address = 'https://harbour.example/profile/avatar/12?v=0';
/**
 * The component uses this same instance, and its stamps outlast a test: once person 12 has moved
 * to 7000, later tests must file pictures under `freshestAddress(address)`, or take another
 * person.
 */
const store = PersonPictureStore.instance;
/** The addresses of the blobs that are in use. */
let held: string[];
/**
 * What the replaced `read` finds, by address. An address that is not in here has `none`.
 */
let pictures: Record<string, Blob>;

beforeEach(() => {
  held = [];
  // Starts over for each test, so the first picture shown is `blob:1` and the one after it
  // `blob:2`.
  let made = 0;
  URL.createObjectURL = () => {
    held.push(`blob:${++made}`);
    return `blob:${made}`;
  };
  URL.revokeObjectURL = (gone) => {
    held = held.filter((one) => one !== gone);
  };
  pictures = {};
  // With nothing kept, a picture can come only through `read`, and only once its place is near.
  vi.spyOn(store, 'keptAt').mockReturnValue(null);
  vi.spyOn(store, 'read').mockImplementation(async (one) => pictures[one] ?? 'none');
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const show = (one = address) =>
  act(async () => void render(<PersonPicture address={one} size={40} alt="Mei" fallback="M" loading="…" />));
/**
 * The image's address, or the text that stands there instead: `M` for the fallback, `…` while
 * loading.
 */
const shown = () =>
  screen.queryByRole('img', { name: 'Mei' })?.getAttribute('src') ?? document.body.textContent;

it('follows the person to their new picture, and lets go of each', async () => {
  pictures[address] = new Blob(['old']);
  await show();
  expect(shown()).toBe('blob:1');

  // Filed before the change is told, under the address that `freshestAddress` will give after
  // `movedTo(12, 7000)`.
  pictures[store.freshestAddress(address).replace('v=0', 'v=7000')] = new Blob(['new']);
  await act(async () => store.movedTo(12, 7000));
  expect([shown(), held]).toEqual(['blob:2', ['blob:2']]);
  cleanup();
  expect(held).toEqual([]);
});

it('shows the fallback where there is no picture, or none that can be read', async () => {
  await show('https://harbour.example/profile/avatar/3?v=0');
  expect(shown()).toBe('M');
  cleanup();

  pictures['https://harbour.example/profile/avatar/4?v=0'] = new Blob(['noise']);
  await show('https://harbour.example/profile/avatar/4?v=0');
  // The blob was read without trouble; only the image element finds out that it can't be drawn, so
  // its error is sent by hand.
  fireEvent.error(screen.getByRole('img', { name: 'Mei' }));
  expect(shown()).toBe('M');
});

it('comes once it can be had, and the old one stays until then', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const place = 'https://harbour.example/profile/avatar/5?v=0';
  // Sets the next answer first and then lets the first pause of 15 seconds run out, so that a
  // waiting retry meets the new answer.
  const laterOn = (found: Awaited<ReturnType<typeof store.read>>) => {
    vi.mocked(store.read).mockResolvedValue(found);
    return act(() => vi.advanceTimersByTimeAsync(15_000));
  };
  vi.mocked(store.read).mockResolvedValue('notNow');
  await show(place);
  expect(shown()).toBe('M');
  await laterOn(new Blob(['old']));
  expect(shown()).toBe('blob:1');
  // No retry is waiting now, since a picture was found. This only prepares the answer for the
  // change below.
  await laterOn('notNow');
  // The new stamp starts a new round of fetching, whose pause begins at 15 seconds again. `notNow`
  // leaves the old picture of the same address in place.
  await act(async () => store.movedTo(5, 7000));
  expect(shown()).toBe('blob:1');
  await laterOn(new Blob(['new']));
  expect([shown(), held]).toEqual(['blob:2', ['blob:2']]);
});

it('is fetched when its place comes near the screen', async () => {
  let tell = (_: boolean) => {};
  const places: Element[] = [];
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(seen: (entries: { isIntersecting: boolean }[]) => void) {
        tell = (isIntersecting) => seen([{ isIntersecting }]);
      }
      observe = (place: Element) => places.push(place);
      disconnect() {}
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  pictures[store.freshestAddress(address)] = new Blob(['near']);
  await show();
  // The observed place is the parent with the loading text, not the hidden span inside it, which
  // has no box that could come near.
  expect([shown(), places.at(-1)?.textContent, vi.mocked(store.read).mock.calls]).toEqual(['…', '…', []]);

  await act(async () => {
    tell(true);
  });
  expect(shown()).toMatch(/^blob:/);
});

it('gives a drawing no address of our origin', async () => {
  pictures[store.freshestAddress(address)] = new Blob(['<svg onload="steal()"/>'], { type: 'image/svg+xml' });
  await show();
  // A drawing is read by a `FileReader`, which may finish after `act` has returned.
  await vi.waitFor(() => expect(shown()).toMatch(/^data:image\/svg\+xml;base64,/));
  expect(held).toEqual([]);
});
