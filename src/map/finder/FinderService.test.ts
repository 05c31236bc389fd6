/*
 * Checks how the finder's list of colleagues is read from a server answer, with the request itself
 * mocked. The faked status and body still pass through the real `whatCameBack`, so success and
 * refusal are told apart as in the app. Bad input ends in one of three ways: an entry is skipped,
 * a field becomes null, or the whole answer is rejected.
 */
import type { AxiosResponse } from 'axios';
import { expect, it, onTestFinished, vi } from 'vitest';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { whatCameBack } from '../../network/ServerAnswer.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { FinderNotAllowed, FinderService } from './FinderService.ts';

vi.mock('../../account/requests/askTheServer.ts');

async function targetsIn(body: JsonObject, status = 200) {
  vi.mocked(askTheServer).mockResolvedValue(
    whatCameBack({ response: { status, data: body } as AxiosResponse }),
  );
  return new FinderService(await memoryPrefs()).targets(new AbortController().signal);
}

it('reads what can be read of the colleagues, in their order', async () => {
  // The directory is a shared instance, so it is cleared afterwards. Its role for id 3 is what
  // turns "Kim" into "Kim (Guest)" below.
  DirectoryNames.instance.rememberAll([{ id: 3, name: '', handle: '', role: 'Guest' }]);
  onTestFinished(() => DirectoryNames.instance.clear());
  // A latitude sent as text loses the position but keeps the source; the 7 and the user id 0 drop
  // out; an age of 59.9 is cut to 59.
  const targets = [
    { user_id: 9, name: '  ', position: { lat: '1', lng: 2, source: 'area' } },
    7,
    { user_id: 0, name: 'Nobody' },
    {
      user_id: 3,
      name: ' Kim ',
      scope: 'Valley',
      position: { lat: 1, lng: 2, age_seconds: 59.9, accuracy_m: 8 },
    },
  ];
  // The token 4 is not a text and is passed over without an error.
  const beacon = { peers: [{ user_id: 3, tokens: ['AB', 4] }], mine: ['c'] };
  expect(await targetsIn({ data: { targets, beacon } })).toEqual([
    { userId: 9, name: 'Unknown', scope: null, position: null, source: 'area' },
    {
      userId: 3,
      name: 'Kim (Guest)',
      scope: 'Valley',
      position: { lat: 1, lng: 2, ageSeconds: 59, accuracyM: 8 },
      source: null,
    },
  ]);
});

// A wrong type in these fields rejects everything, even in the beacon table, whose contents are
// not returned.
it.each([
  { targets: {} },
  { targets: [{ user_id: '3' }] },
  { targets: [{ user_id: 3, position: { lat: 1, lng: 2, accuracy_m: '8' } }] },
  { targets: [], beacon: { peers: {} } },
])('uses nothing of %j', async (data) => {
  await expect(targetsIn({ data })).rejects.toThrow(SyntaxError);
});

// Both answers are a 403; only the one with the server's own error code counts as a refusal.
it('is closed by the server alone, and not by a gateway in its place', async () => {
  const refusal = { error: { code: 'customer_feature_not_allowed' } };
  await expect(targetsIn(refusal, 403)).rejects.toBeInstanceOf(FinderNotAllowed);
  await expect(targetsIn({ message: 'Forbidden' }, 403)).rejects.not.toBeInstanceOf(FinderNotAllowed);
});
