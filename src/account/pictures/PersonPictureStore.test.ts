/*
 * Checks the store together with the code that makes its requests; only axios's adapter is
 * replaced. That adapter notes each request in `asked` and gives whatever `answer` holds at that
 * moment. The store, `asked` and `answer` start anew for each test, while the prefs are shared, so
 * a change of account lasts into the tests that follow.
 */
import axios from 'axios';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { imagesInTest } from '../../host/files/imagesInTest.fixture.ts';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { PersonPictureStore } from './PersonPictureStore.ts';

/**
 * The defaults belong to the whole axios module, so the adapter is put back at the end.
 */
const usual = axios.defaults.adapter;
const base = 'https://harbour.example/api/customer/v1/profile/avatar';
let prefs: SharedPrefsStorageService;
let store: PersonPictureStore;
let asked: string[];
let answer: FakeAnswer | Promise<FakeAnswer>;

beforeAll(async () => {
  prefs = await signedInPrefs();
  // Must come before the first read, because the store builds its keys from the account in the
  // prefs.
  await getIt.builtNow(SharedPrefsStorageService, async () => prefs);
  axios.defaults.adapter = answering(({ url = '', headers }) => {
    // An entry reads like `/1?v=0 Bearer cvses_ada`.
    asked.push(`${url.replace(base, '')} ${headers.get('Authorization')}`);
    return answer;
  });
});
afterAll(() => {
  if (usual) axios.defaults.adapter = usual;
  getIt.clear();
});
beforeEach(() => {
  store = new PersonPictureStore();
  asked = [];
  answer = { data: bytes('picture') };
});

function bytes(text: string): ArrayBuffer {
  return new TextEncoder().encode(text).buffer;
}

it('fetches a picture once for all who ask, with the session, and once for each account', async () => {
  // The second call comes while the first is under way and joins it, so both get the very same
  // blob.
  const [one, other] = await Promise.all([store.read(`${base}/1?v=0`), store.read(`${base}/1?v=0`)]);
  expect(one).toBe(other);
  expect(store.keptAt(`${base}/1?v=0`)).toBe(one);
  // The account is part of the key, so the same address is unknown again and fetched a second
  // time.
  await CustomerAccountScope.setActiveAccountForServer(prefs, 'bob', 'harbour');
  expect(store.keptAt(`${base}/1?v=0`)).toBeNull();
  await store.read(`${base}/1?v=0`);
  expect(asked).toEqual(['/1?v=0 Bearer cvses_ada', '/1?v=0 Bearer cvses_ada']);
});

// None of these results is kept, neither `none` nor `notNow`, so the next read makes a request
// again.
it.each<[FakeAnswer, string]>([
  [{ status: 404, data: bytes('{}') }, 'none'],
  [{ data: bytes('') }, 'none'],
  [{ status: 503 }, 'notNow'],
  [{ status: 429, data: bytes('{}') }, 'notNow'],
  [{ fails: 'ERR_NETWORK' }, 'notNow'],
])('takes %j for %s, and tries again', async (failure, found) => {
  answer = failure;
  expect(await store.read(`${base}/1?v=0`)).toBe(found);
  answer = { data: bytes('picture') };
  expect(await store.read(`${base}/1?v=0`)).toBeInstanceOf(Blob);
});

it.each([
  ['in pixels', 5000, 9],
  ['in bytes', 100, 17_000_000],
])(
  'fetches a picture that is too large %s once, and the one that takes its place',
  async (_, side, bytes) => {
    const { side: usual } = imagesInTest;
    onTestFinished(() => void Object.assign(imagesInTest, { side: usual }));
    imagesInTest.side = side;
    // The first row breaks only the limit on pixels: 5000 by 5000 is 25 megapixels, and 16 are
    // allowed. The second breaks only the one on bytes, 17,000,000 against 16,000,000.
    answer = { data: new ArrayBuffer(bytes) };
    const address = `${base}/1?v=0`;
    expect([await store.read(address), await store.read(address)]).toEqual(['none', 'none']);
    // The verdict `none` is kept and saves the second request, but `keptAt` gives out blobs only.
    expect([store.keptAt(address), asked.length]).toEqual([null, 1]);
    imagesInTest.side = usual;
    answer = { data: new ArrayBuffer(9) };
    // Drops the kept `none` too, so even the unchanged address is fetched again.
    store.somebodyChangedTheirPicture(1);
    expect(await store.read(address)).toBeInstanceOf(Blob);
  },
);

it('gives a drawing the type under which an image shows it', async () => {
  const typeOf = async (text: string) => {
    answer = { data: bytes(text) };
    // The number of requests so far serves as the id, so no picture kept from an earlier call can
    // answer.
    const picture = await store.read(`${base}/${asked.length}?v=0`);
    return picture instanceof Blob && picture.type;
  };
  expect(await typeOf('<?xml version="1.0"?>\n<svg xmlns="">')).toBe('image/svg+xml');
  // After 253 spaces `<svg` fills bytes 254 to 257 and is no longer found. Upper case isn't taken
  // for a drawing either.
  expect(await typeOf(`${' '.repeat(253)}<svg>`)).toBe('');
  expect(await typeOf('<SVG>')).toBe('');
});

it('forgets the pictures of somebody who changed theirs, and knows the newest address', async () => {
  // The ids contain one another's digits. Only a match on the whole id, up to the question mark,
  // spares 1 and 120 when 12 changes.
  for (const id of [1, 12, 120]) await store.read(`${base}/${id}?v=0`);
  store.movedTo(12, 5000);
  // Older than 5000, and so ignored, as is the id 0 below: one change is counted.
  store.movedTo(12, 4000);
  store.movedTo(0, 9000);
  expect(store.changes.value).toBe(1);
  expect([1, 12, 120].map((id) => store.keptAt(`${base}/${id}?v=0`) !== null)).toEqual([true, false, true]);

  expect(store.freshestAddress(`${base}/12?v=0&size=2`)).toBe(`${base}/12?v=5000&size=2`);
  // In turn: newer than the stamp of 5000, a person without a stamp, a path without a picture, and
  // no address at all.
  for (const address of [`${base}/12?v=6000`, `${base}/1?v=0`, 'https://harbour.example/12', 'no address']) {
    expect(store.freshestAddress(address)).toBe(address);
  }
});

it('drops the picture of whoever shows none any more, once', async () => {
  for (const id of [1, 2]) await store.read(`${base}/${id}?v=0`);
  // Nothing is kept for 3, so hiding it counts no change.
  for (const id of [1, 3]) store.isShown(id, false);
  expect([1, 2].map((id) => store.keptAt(`${base}/${id}?v=0`) !== null)).toEqual([false, true]);
  // The server still gives it.
  await store.read(`${base}/1?v=0`);
  // No news, since 1 is already known to show none. The picture that the server gave after that
  // stays.
  store.isShown(1, false);
  expect([store.keptAt(`${base}/1?v=0`) !== null, store.changes.value]).toEqual([true, 1]);
  // Showing it again is news and already drops the kept picture; hiding it next finds nothing left
  // to drop.
  store.isShown(1, true);
  store.isShown(1, false);
  expect(store.keptAt(`${base}/1?v=0`)).toBeNull();
});

it('has the picture asked for again of whoever shows theirs again', () => {
  const address = `${base}/7?v=0`;
  store.isShown(7, false);
  const before = store.freshestAddress(address);
  // Only the first of these two calls is news. It stamps the person with the present time, which
  // makes the address a new one.
  store.isShown(7, true);
  store.isShown(7, true);
  expect([store.freshestAddress(address) !== before, store.changes.value]).toEqual([true, 1]);
});

it('holds 600 pictures, and gives up the first one', async () => {
  for (let id = 1; id <= 600; id++) await store.read(`${base}/${id}?v=0`);
  // Answered from what is kept, without moving 1 to the end: the order is that of arrival, so 601
  // pushes out 1 and not 2.
  await store.read(`${base}/1?v=0`);
  await store.read(`${base}/601?v=0`);
  expect([1, 2, 601].map((id) => store.keptAt(`${base}/${id}?v=0`) !== null)).toEqual([false, true, true]);
});

it('fetches two at a time, and not what was scrolled away before its turn', async () => {
  let letThemCome = (_: FakeAnswer) => {};
  // An answer that doesn't come yet holds the first two requests open, and the other two reads
  // wait behind them.
  answer = new Promise((resolve) => (letThemCome = resolve));
  const isOnScreen = { 1: true, 2: true, 3: true, 4: true };
  const reads = ([1, 2, 3, 4] as const).map((id) => store.read(`${base}/${id}?v=0`, () => isOnScreen[id]));
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  // Still waiting for its turn, so 3 ends as `notNow` without a request, and 4 goes ahead.
  isOnScreen[3] = false;
  answer = { data: bytes('picture') };
  letThemCome(answer);
  expect((await Promise.all(reads)).map((picture) => picture !== 'notNow')).toEqual([
    true,
    true,
    false,
    true,
  ]);
  // The character after the slash is the person's id.
  expect(asked.map((one) => one[1])).toEqual(['1', '2', '4']);
});
