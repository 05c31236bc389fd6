import type { JsonObject } from '../../network/contractReaders.ts';
import { listOrEmpty, numberOrNull, objectsIn } from './strictReaders.ts';

/** The Bluetooth tokens by which phones know each other. */
export interface BeaconTable {
  /** Whose each token is, by the token in lower case. */
  readonly peers: ReadonlyMap<string, number>;
  readonly mine: readonly string[];
}

export const BeaconTable = {
  /** Throws a SyntaxError for a field of the wrong type. */
  fromJson(json: JsonObject): BeaconTable {
    const peers = new Map<string, number>();
    for (const peer of objectsIn(json, 'peers')) {
      const userId = Math.trunc(numberOrNull(peer, 'user_id') ?? 0);
      if (userId < 1) continue;
      for (const token of tokensIn(peer, 'tokens')) peers.set(token.toLowerCase(), userId);
    }
    numberOrNull(json, 'rotates_in_seconds');
    return { peers, mine: tokensIn(json, 'mine') };
  },
};

function tokensIn(json: JsonObject, key: string): string[] {
  return listOrEmpty(json, key).filter((token): token is string => typeof token === 'string' && token !== '');
}
