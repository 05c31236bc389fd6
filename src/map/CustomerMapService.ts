import { askTheServer } from '../account/requests/askTheServer.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import { bodyOfSuccess, errorCodeOf, isForbidden } from '../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { MapPositions } from './MapPositions.ts';

/** The map is turned off for this account. */
export class MapMenuClosed extends Error {}

/** No answer came that says where people are. */
export class MapServerProblem extends Error {
  /** `busy`: the server said that it has too much to do. `noMap`: it is an older one, and knows no map. */
  readonly why: 'busy' | 'noMap' | 'noPositions';

  constructor(why: MapServerProblem['why']) {
    super(`The map's server gave no answer: ${why}.`);
    this.why = why;
  }
}

/** Asks where the people of the channel, the team and the branch are. It keeps nothing. */
export class CustomerMapService {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  get isOnAChannel(): boolean {
    return joinedChannelId(this.store) !== '';
  }

  /** Empty for somebody who may not know. Throws `MapMenuClosed` and `MapServerProblem`. */
  async positions(signal: AbortSignal): Promise<MapPositions> {
    const channelId = joinedChannelId(this.store);
    const body = channelId ? { active_channel_id: channelId } : {};
    const answer = await askTheServer('/map/positions', { body, store: this.store, signal });
    if (answer.kind === 'dropped') return MapPositions.empty;
    if (answer.kind === 'offline') throw new MapServerProblem('noPositions');
    if (answer.kind === 'busy') {
      throw new MapServerProblem([429, 503].includes(answer.status) ? 'busy' : 'noPositions');
    }

    const { status } = answer;
    if (status === 403 && errorCodeOf(answer).includes('menu_off')) throw new MapMenuClosed();
    if (status === 401 || isForbidden(answer)) return MapPositions.empty;
    if ([404, 405, 501].includes(status)) throw new MapServerProblem('noMap');
    const positions = MapPositions.fromJson(bodyOfSuccess(answer)?.data);
    if (!positions) throw new MapServerProblem('noPositions');
    return positions;
  }
}
