import { NetworkInfo } from '../../network/NetworkInfo.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ActiveCustomerEndpoint } from '../servers/ActiveCustomerEndpoint.ts';
import type { AccountVisit } from '../visit/AccountVisit.ts';
import Knocker from './knocker.ts?worker&inline';
import { LastAnswers } from './LastAnswers.ts';

/**
 * After a dead spot, browsers let all requests wait for the six connections that they had begun in it, for up to a minute.
 * Only a synchronous request gets one of its own at once, and what waits then goes over that.
 */
export function knockWhileSilent(visit: AccountVisit, store: SharedPrefsStorageService): void {
  // A phone that has slept hears nothing before it has asked.
  let wasSilent = false;
  const look = async () => {
    const isSilent = NetworkInfo.isConnected() && LastAnswers.of(visit).areLate;
    // A page can't send such a request without standing still.
    if (isSilent && wasSilent)
      new Knocker().postMessage(`${ActiveCustomerEndpoint.customerApiBaseUrl(store)}/config`);
    wasSilent = isSilent;
  };
  new SteadyPoll({ every: 5_000, atStart: false, round: look }).startFor(visit);
}
