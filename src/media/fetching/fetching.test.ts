/*
 * Tests the way of media from the server to the screen or to another app: fetchMedia with its
 * session and limits, then ChatMediaStore and AttachmentOpener on top of it. Each test gets a
 * fresh MediaServerInTest, sets server.answer to play the server's part, and checks the result
 * along with server.asked. The default answer is "bytes", which is why a size of 5 means a picture
 * that came through.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { RenewsTheSession } from '../../account/requests/AuthInterceptor.ts';
import { fetchMedia } from '../../account/requests/fetchMedia.ts';
import { filesChannel, type OpenOutcome } from '../../host/channels/filesChannel.ts';
import { objectAddressOf } from '../../host/files/objectAddressOf.ts';
import { chatMediaFrom } from '../../messages/ChatMedia.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { MediaServerInTest, slowly } from '../MediaServerInTest.fixture.ts';
import { AttachmentOpener } from './AttachmentOpener.ts';
import { ChatMediaStore } from './ChatMediaStore.ts';

let server: MediaServerInTest;
beforeEach(async () => {
  server = await MediaServerInTest.start();
});

const picture = (id: number, more = {}) =>
  chatMediaFrom({ id, url: `/chat/media/${id}`, ...more }) ?? expect.fail();
const refusing = (status: number, code: string) => Response.json({ error: { code } }, { status });
/**
 * A web page in place of media, such as a proxy or a login portal may send.
 */
const page = (status: number) =>
  new Response('<html>', { status, headers: { 'content-type': 'text/html; charset=utf-8' } });
const sent = () => server.asked.map(({ url, headers }) => `${url} ${headers.get('Authorization')}`);

it('shows the session to the customer’s server only, and takes no other’s word that it has ended', async () => {
  await fetchMedia('/chat/image/1');
  server.answer = () => refusing(401, 'ended');
  // The first only begins with the customer's host name and belongs to another host. The second is
  // the right host, but outside the path of the customer's API.
  const elsewhere = ['https://harbour.example.evil.test/api/customer/v1/a', 'https://harbour.example/other'];
  for (const address of elsewhere)
    expect(await fetchMedia(address)).toEqual({ kind: 'refused', code: 'ended' });
  // Plain http fails before any request goes out, so it is absent from the list below.
  expect(await fetchMedia('http://harbour.example/api/customer/v1/a')).toEqual({ kind: 'failed' });
  expect(sent()).toEqual([
    'https://harbour.example/api/customer/v1/chat/image/1 Bearer cvses_ada',
    ...elsewhere.map((address) => `${address} null`),
  ]);
});

it('renews an ended session and fetches again', async () => {
  const renew = () =>
    prefs()
      .setSecureStringValue('api_token', 'cvses_new')
      .then(() => 'renewed' as const);
  // Has to come after start, which empties the registry. Only a second request with the new token
  // gets the film.
  getIt.lazySingleton(RenewsTheSession, () => ({ renew, renewSoon() {} }));
  server.answer = ({ headers }) =>
    headers.get('Authorization') === 'Bearer cvses_new' ? new Response('film') : refusing(401, 'ended');
  const answer = await fetchMedia('/chat/attachment/1', { onProgress() {} });
  expect(answer.kind === 'fetched' && (await answer.bytes.text())).toBe('film');
});

// The header announces 9 bytes against a limit of 8. Only 4 are sent and the body never ends, so
// the answer cannot come from waiting for the rest. "a face" is 6 bytes and fits.
it('leaves the rest of what is larger than wanted', async () => {
  const body = slowly(9);
  server.answer = () => body.response;
  body.send('half');
  expect(await fetchMedia('/a', { largest: 8 })).toEqual({ kind: 'tooLarge' });
  server.answer = () => new Response('a face');
  expect(await fetchMedia('/a', { largest: 8 })).toMatchObject({ kind: 'fetched' });
});

it('gives up on a download that stands still', async () => {
  const body = slowly(9);
  server.answer = () => body.response;
  // Four bytes come and then nothing, neither an end nor an error, so only the patience of 50 can
  // finish this.
  body.send('half');
  expect(await fetchMedia('/a', { patience: 50, onProgress() {} })).toEqual({ kind: 'failed' });
});

// An object address belongs to the app's own origin, so markup opened under it could run scripts
// there. An empty type counts as well, since the browser might guess one.
it.each(['text/html', 'image/svg+xml', 'image/x+xml', ''])(
  'never gives an address to %j as such',
  async (type) => {
    const made = vi.spyOn(URL, 'createObjectURL');
    objectAddressOf(new Blob(['<script>'], { type })).release();
    expect(made.mock.lastCall?.[0]).toHaveProperty('type', 'application/octet-stream');
  },
);

it('fetches a picture once for an account, and holds the latest sixty', async () => {
  const store = ChatMediaStore.of(server.visit());
  // Two at once share a request, and the third is served from memory.
  await Promise.all([store.read(picture(1), 'thumb'), store.read(picture(1), 'thumb')]);
  await store.read(picture(1), 'thumb');
  expect(server.asked).toHaveLength(1);
  expect(ChatMediaStore.of(server.visit('other')).held(picture(1), 'thumb')).toBeNull();
  // Sixty more make 61, one over the limit: the first picture is dropped, and the second is still
  // there with its 5 bytes.
  for (let id = 2; id <= 61; id++) await store.read(picture(id), 'thumb');
  expect([1, 2].map((id) => store.held(picture(id), 'thumb')?.size)).toEqual([undefined, 5]);
});

// Each flag alone is enough to keep a picture out of memory. It is still delivered to whoever
// asked, and the request tells the browser's cache not to store it either.
it.each([
  { protection: 'view_once' },
  { allow_save: false },
  { allow_capture: false },
  { mobile_only: true },
])('holds no picture with %j', async (flags) => {
  const store = ChatMediaStore.of(server.visit());
  expect((await store.read(picture(1, flags), 'original')).bytes?.size).toBe(5);
  expect(store.held(picture(1), 'original')).toBeNull();
  expect(server.asked[0]?.cache).toBe('no-store');
});

// A code counts only with a fitting status: a 502 that says "gone" is the server's trouble, not
// word about the picture. An empty body does mean gone, while an HTML page is no picture, even
// with status 200.
it.each([
  ['expired', () => refusing(403, 'customer_chat_media_expired')],
  ['couldNotLoad', () => refusing(502, 'customer_chat_media_gone')],
  ['couldNotLoad', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['gone', () => new Response('')],
  ['couldNotLoad', () => page(200)],
  ['couldNotLoad', () => page(403)],
])('says why a picture is not there: %s', async (refusal, answer) => {
  server.answer = answer;
  expect(await ChatMediaStore.of(server.visit()).read(picture(1), 'original')).toEqual({
    bytes: null,
    refusal,
  });
});

it('keeps a received file only when it is whole, and tells what came of opening it', async () => {
  const toasts = vi.spyOn(AppNotifications.instance, 'show');
  const shown = vi.spyOn(SystemNotices.instance, 'sending').mockResolvedValue(true);
  const withdrawn = vi.spyOn(SystemNotices.instance, 'sent').mockResolvedValue();
  const handed = vi.spyOn(filesChannel, 'openWithAnotherApp');
  const opener = AttachmentOpener.of(server.visit());
  // Gives the result together with the latest toast, so each outcome is checked with what the
  // person reads.
  const open = async (outcome: OpenOutcome) => {
    handed.mockResolvedValue(outcome);
    return [await opener.open('re:port?.pdf', 42, '/chat/attachment/42'), toasts.mock.lastCall?.[0]];
  };

  const body = slowly(9);
  server.answer = () => body.response;
  body.send('half');
  const first = open('opened');
  // Waits until 4 of 9 bytes are reported, so that the cut falls in the middle of the download and
  // not before it.
  await expect.poll(() => shown.mock.lastCall?.[2]).toEqual({ incoming: true, sent: 4, total: 9 });
  body.cut();
  expect(await first).toEqual([false, "Couldn't fetch re:port?.pdf"]);
  expect(withdrawn).toHaveBeenCalledWith('get:42:42_re_port_.pdf');
  // The half that arrived must leave no file, or the next press would open it as if it were whole.
  expect(server.fileNames).toEqual([]);

  server.answer = () => new Response('all of it');
  expect(await open('downloading')).toEqual([true, 'Download started']);
  expect(await open('noApp')).toEqual([false, 'Saved re:port?.pdf. No app on this phone can open it.']);
  expect(await open('denied')).toEqual([false, 'This phone would not let the file be opened.']);
  expect(await handed.mock.lastCall?.[0].text()).toBe('all of it');
  // Two requests for four presses: the one that was cut and the one that succeeded. The last two
  // presses opened the kept file.
  expect([server.asked.length, server.fileNames]).toEqual([2, ['42_re_port_.pdf']]);
});
