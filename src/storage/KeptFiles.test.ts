/*
 * Checks that removing an account's files waits for a write already begun there.
 */
import { expect, it } from 'vitest';
import { KeptFiles } from './KeptFiles.ts';
import { memoryFiles } from './memoryFiles.fixture.ts';

it("removes a file that was still being written with its account, and nothing of another's", async () => {
  const files = memoryFiles();
  await new KeptFiles('quarry/ada', 'videos').write('1.mp4', new Blob(['stays']));
  // The write asks for the account's lock first, so the removal comes after it and finds the file.
  await Promise.all([
    new KeptFiles('harbour/ada', 'videos').write('2.mp4', new Blob(['goes'])),
    KeptFiles.removeAllOf('harbour/ada'),
  ]);
  expect([...files.values()].map(({ name }) => name)).toEqual(['1.mp4']);
});
