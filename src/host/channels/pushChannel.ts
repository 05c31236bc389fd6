import { Subject } from 'rxjs';
import { hostLink, whatItSaid } from '../HostLink.ts';
import { readText } from '../readers.ts';

const name = 'corvane/push';
/** The host may have to ask the push service. */
const tokenTakes = 30_000;

const arrivals = new Subject<Record<string, unknown>>();
const newTokens = new Subject<string>();

hostLink.handleCalls(name, (method, values) => {
  const token = readText(values.token)?.trim();
  if (method === 'newToken' && token) newTokens.next(token);
  const isTaken = method === 'arrived' && arrivals.observed;
  if (isTaken) arrivals.next(values);
  return isTaken;
});

/** The phone's push service. A browser has none, and so no token. */
export const pushChannel = {
  token: async (): Promise<string | null> =>
    readText(whatItSaid(await hostLink.call(name, 'token', undefined, tokenTakes)))?.trim() || null,

  async deleteToken(): Promise<void> {
    await hostLink.call(name, 'deleteToken');
  },

  /** The data of each push. One that the app doesn't listen for is the host's to deal with. */
  arrivals: arrivals.asObservable(),
  newTokens: newTokens.asObservable(),
};
