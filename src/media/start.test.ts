/*
 * Writes one file under each of four accounts, runs the later start step filesOfNobody and
 * compares the names that are left. A readable, filled account list lets the stray file go, while
 * a damaged or empty one leaves all four.
 */
import { Subscription } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { KeptFiles } from '../storage/KeptFiles.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { memoryFiles } from '../storage/memoryFiles.fixture.ts';
import { media } from './start.ts';

const ada = { id: 'ada', serverId: 'harbour' };
const ben = { id: 'ben', serverId: 'harbour' };

it.each([
  ['of nobody', [ada, ben], ['ada', 'ben', 'new']],
  ['of no account where the list is damaged', '[{"id":', ['ada', 'ben', 'lost', 'new']],
  ['of no account where a record is damaged', [ada, 'torn'], ['ada', 'ben', 'lost', 'new']],
  ['of no account where a record has no name', [ada, { serverId: 'harbour' }], ['ada', 'ben', 'lost', 'new']],
  ['of no account where none is listed', [], ['ada', 'ben', 'lost', 'new']],
])('a start removes the files %s', async (_whose, listed, left) => {
  const files = memoryFiles();
  for (const id of ['ada', 'ben', 'lost', 'new']) {
    // The file bears its account's id, so the names left at the end tell whose files stayed.
    await new KeptFiles(`harbour::${id}`, 'videos').write(id, new Blob(['film']));
  }
  const store = await memoryPrefs();
  await store.setStringValue(
    'account_profiles',
    typeof listed === 'string' ? listed : JSON.stringify(listed),
  );
  await store.setStringValue('active_server_id', 'harbour');
  // No list holds 'new', so in the first case its file stays because its account is the active
  // one.
  await store.setStringValue('active_account_id', 'new');
  await media.later?.filesOfNobody?.({ store, running: new Subscription(), attempt: vi.fn() });
  expect([...files.values()].map(({ name }) => name).sort()).toEqual(left);
});
