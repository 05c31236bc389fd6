/*
 * Runs the downloader against a replaced axios adapter and a mocked hand-over, so neither network
 * nor phone is needed. The tests steer it through `answer`, which is looked up at each request and
 * can therefore be swapped between two downloads of the same instance.
 */
import axios from 'axios';
import { AsyncSubject, firstValueFrom } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { filesChannel } from '../../host/channels/filesChannel.ts';
import { answering, type FakeAnswer } from '../../network/answering.fixture.ts';
import { FetchingTheNewBuild } from './FetchingTheNewBuild.ts';

const usual = axios.defaults.adapter;
let answer: () => FakeAnswer | Promise<FakeAnswer>;
let build: FetchingTheNewBuild;

beforeEach(() => {
  answer = () => ({ data: new Blob(['build']) });
  axios.defaults.adapter = answering(() => answer());
  vi.spyOn(filesChannel, 'handOver').mockImplementation(async (_, name) => `/cache/${name}`);
  // Has to come after the adapter is set: the downloader makes its own client, and `axios.create`
  // takes over the defaults of that moment.
  build = new FetchingTheNewBuild();
});
afterEach(() => {
  if (usual) axios.defaults.adapter = usual;
  vi.restoreAllMocks();
});

// The query is not part of the name, and `%20` becomes a space. The others fall back to the fixed
// name: an empty last segment, slashes that appear on decoding, a broken escape, and 117 + 4 = 121
// characters where 120 are allowed.
it.each([
  ['corvane%202.apk?from=app', 'corvane 2.apk'],
  ['builds/', 'corvane-windows.zip'],
  ['..%2F..%2Fsecrets.db', 'corvane-windows.zip'],
  ['broken%E0.apk', 'corvane-windows.zip'],
  [`${'a'.repeat(117)}.apk`, 'corvane-windows.zip'],
])('keeps %s as %s', async (path, name) => {
  await build.fetch(`https://builds.example/${path}`);
  expect(build.state.value).toMatchObject({ standing: 'fetched', filePath: `/cache/${name}` });
});

it.each([
  ['http://builds.example/a.apk', 'That address could not be read.'],
  ['a.apk', 'That address could not be read.'],
  ['https://builds.example/gone.apk', 'The download stopped. Check the connection and try again.'],
])('has nothing to install after %s, not even the file before', async (address, error) => {
  const open = vi.spyOn(filesChannel, 'open');
  // A first success leaves a file path in the state. The failure after it has to clear that path,
  // or `install` would open the older build.
  await build.fetch('https://builds.example/first.apk');
  answer = () => ({ status: 404 });
  await build.fetch(address);
  expect(build.state.value).toMatchObject({ standing: 'failed', error });
  expect(await build.install()).toBe(false);
  expect(open).not.toHaveBeenCalled();
});

it('takes one download at a time, and a stopped one leaves the next alone', async () => {
  const stopped = build.fetch('https://builds.example/stopped.apk');
  build.stop();
  expect(build.state.value.standing).toBe('idle');

  const late = new AsyncSubject<FakeAnswer>();
  answer = () => firstValueFrom(late);
  const next = build.fetch('https://builds.example/next.apk');
  // The third download returns at once because the second is under way. Awaiting the stopped one
  // as well proves that its late end does not touch the state of its successor.
  await Promise.all([stopped, build.fetch('https://builds.example/ignored.apk')]);
  expect(build.state.value.standing).toBe('fetching');
  late.next({ data: new Blob(['build']) });
  late.complete();
  await next;
  expect(build.state.value.filePath).toBe('/cache/next.apk');
});
