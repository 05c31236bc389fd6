import { askTheServer } from '../../account/requests/askTheServer.ts';
import { readObject } from '../../host/readers.ts';
import { objectsAt } from '../../messages/fields.ts';
import { bodyOfSuccess, isForbidden } from '../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { BeaconTable } from './BeaconTable.ts';
import { FinderTarget } from './FinderTarget.ts';

/** The server keeps the finder from this account. */
export class FinderNotAllowed extends Error {}

export class FinderService {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /** Whom one may be walked to, in the server's order. Fails unless a readable answer comes. */
  async targets(signal: AbortSignal): Promise<readonly FinderTarget[]> {
    const answer = await askTheServer('/finder/targets', { store: this.store, signal });
    if (answer.kind === 'dropped' && answer.why === 'noSession') return [];
    if (isForbidden(answer)) throw new FinderNotAllowed();
    const body = bodyOfSuccess(answer);
    if (!body) throw new Error('The server did not say who can be found.');

    const data = readObject(body.data) ?? {};
    // Nothing listens for beacons, but an answer with a broken table is not to be trusted.
    BeaconTable.fromJson(readObject(data.beacon) ?? {});
    return objectsAt(data, 'targets')
      .map(FinderTarget.fromJson)
      .filter(({ userId }) => userId >= 1);
  }
}
