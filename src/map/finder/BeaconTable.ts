import { intAt, objectsAt } from '../../messages/fields.ts';
import { type JsonObject, unreadable } from '../../network/contractReaders.ts';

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
    for (const peer of objectsAt(json, 'peers')) {
      const userId = intAt(peer, 'user_id') ?? 0;
      if (userId < 1) continue;
      for (const token of tokensIn(peer, 'tokens')) peers.set(token.toLowerCase(), userId);
    }
    intAt(json, 'rotates_in_seconds');
    return { peers, mine: tokensIn(json, 'mine') };
  },
};

function tokensIn(json: JsonObject, key: string): string[] {
  const tokens = json[key] ?? [];
  if (!Array.isArray(tokens)) unreadable(`${key} must be a list.`);
  return tokens.filter((token): token is string => typeof token === 'string' && token !== '');
}
