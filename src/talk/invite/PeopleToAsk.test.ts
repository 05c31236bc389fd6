/*
 * Drives the list of people to ask through its local filter, the pause before a server search and
 * an answer that comes too late, all on a fake clock.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { type DirectoryMember, readDirectoryMembers } from '../../people/DirectoryMember.ts';
import { readMembersDirectory } from '../../people/MembersDirectory.ts';
import { PeopleToAsk } from './PeopleToAsk.ts';

const [me, ben, cora, dan] = ['Me', 'Ben', 'Cora', 'Dan'].map((name, id) => ({ id, name, self: id === 0 }));

it('lists each who is not there once, and shows the answer to the latest search only', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const directory = {
    scopes: { team: true, branch: true },
    channel: [ben],
    team: [me, dan],
    branch: [me, ben, cora, dan],
  };
  // Each server search stays open under its query until the test settles it, so answers can arrive
  // in the wrong order.
  const answers = new Map<string, (found: DirectoryMember[] | null) => void>();
  const people = new PeopleToAsk({
    fetch: async () => readMembersDirectory(directory),
    findPeople: (query) => new Promise((answer) => answers.set(query, answer)),
  });
  const shown = () => people.state.value.shown.map(({ name }) => name);

  people.search('c');
  await people.load();
  expect(shown()).toEqual(['Cora']);
  people.search('');
  expect(shown()).toEqual(['Dan', 'Cora']);

  // "co" is replaced after 279 ms, one short of the pause, so it never reaches the server; 280 ms
  // is just enough.
  for (const [query, pause] of [
    ['co', 279],
    ['cor', 280],
    ['da', 280],
  ] as const) {
    people.search(query);
    vi.advanceTimersByTime(pause);
  }
  expect([...answers.keys()]).toEqual(['cor', 'da']);
  answers.get('da')?.(null);
  // This late answer holds Cora, but "da" has been searched since, so Dan stays from the local
  // filter.
  answers.get('cor')?.(readDirectoryMembers([cora]));
  await vi.runAllTimersAsync();
  expect([shown(), people.state.value.search]).toEqual([['Dan'], 'failed']);
});
