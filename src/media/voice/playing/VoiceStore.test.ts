import { expect, it, vi } from 'vitest';
import { fetchMedia } from '../../../account/requests/fetchMedia.ts';
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { memoryFiles } from '../../../storage/memoryFiles.fixture.ts';
import { VoiceStore } from './VoiceStore.ts';

vi.mock('../../../account/requests/fetchMedia.ts', () => ({
  fetchMedia: vi.fn(async (address: string) => ({ kind: 'fetched', bytes: new Blob([address]) })),
}));

/** As a new run of the app finds it. */
function storeOf(scopeId: string) {
  const store = VoiceStore.of(new AccountVisit({ scopeId, accountId: 'ada', serverId: scopeId }));
  const track = { title: '', senderId: 2, avatar: null, durationMs: 0, mine: false, at: null };
  return async (id: number) => (await store.fetch({ ...track, id, url: `${scopeId} ${id}` }))?.text();
}

it('fetches a note once, and keeps the 40 that were played last, across runs and for each account', async () => {
  const files = memoryFiles();
  const earlier = storeOf('harbour');
  // Both calls for an id are made before either ends, so they share one download.
  for (let id = 1; id <= 40; id++) await Promise.all([earlier(id), earlier(id)]);
  const later = storeOf('harbour');
  expect(await later(1)).toBe('harbour 1');
  expect(fetchMedia).toHaveBeenCalledTimes(40);

  // Playing 1 again has moved it behind 40, so the 41st note pushes out 2.
  await later(41);
  const kept = [...files.values()].map(({ name }) => name);
  expect([kept.length, kept.includes('1.voice'), kept.includes('2.voice')]).toEqual([40, true, false]);
  expect(await storeOf('quarry')(1)).toBe('quarry 1');
});
