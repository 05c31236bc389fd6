import { Counter } from '../../Counter.ts';
import { readJson, readList, readObject } from '../../host/readers.ts';
import { optionalInt, optionalString, textForm } from '../../network/contractReaders.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

export interface OneConnectedSystem {
  readonly id: number;
  readonly name: string;
  readonly features: ReadonlySet<string>;
}

/** The outside systems that manage a branch together with its own panel, and what they switch on in the app. */
export interface ConnectedSystem {
  readonly connected: boolean;
  readonly name: string;
  readonly features: ReadonlySet<string>;
  readonly systems: readonly OneConnectedSystem[];
}

export const connectedSystemKey = 'connected_system';

const notConnected: ConnectedSystem = { connected: false, name: '', features: new Set(), systems: [] };

export const ConnectedSystem = {
  /** Counts the changes of what is stored; the screens that show it read it anew. */
  changes: new Counter(),

  fromJson(value: unknown): ConnectedSystem {
    const json = readObject(value);
    if (json?.connected !== true) return notConnected;
    const systems = readList(json.systems)
      .map(readOne)
      .filter((system) => system !== null);
    return {
      connected: true,
      name: optionalString(json, 'name') ?? systems.find(({ name }) => name)?.name ?? '',
      features: featureWords(json.features),
      systems,
    };
  },

  toJson({ connected, name, features, systems }: ConnectedSystem) {
    return {
      connected,
      name: connected ? name : null,
      features: [...features].sort(),
      ...(systems.length > 0 && {
        systems: systems.map((system) => ({ ...system, features: [...system.features].sort() })),
      }),
    };
  },

  of: (store: SharedPrefsStorageService): ConnectedSystem =>
    ConnectedSystem.fromJson(readJson(store.getStringValue(connectedSystemKey))),

  has: ({ connected, features }: ConnectedSystem, feature: string): boolean =>
    connected && features.has(feature),

  names({ connected, name, systems }: ConnectedSystem): string[] {
    if (!connected) return [];
    const names = systems.map((system) => system.name).filter(Boolean);
    return names.length > 0 ? names : [name].filter(Boolean);
  },

  /** One name, or the first with the number of the others as the caller words it. */
  oneLine(system: ConnectedSystem, andOthers: (first: string, others: number) => string): string | null {
    const [first, ...others] = ConnectedSystem.names(system);
    if (first === undefined) return null;
    return others.length > 0 ? andOthers(first, others.length) : first;
  },
};

/** What says neither which system it is nor what it is called is none. */
function readOne(value: unknown): OneConnectedSystem | null {
  const json = readObject(value);
  if (!json) return null;
  const id = optionalInt(json, 'id') ?? 0;
  const name = optionalString(json, 'name') ?? '';
  return id > 0 || name ? { id, name, features: featureWords(json.features) } : null;
}

function featureWords(value: unknown): Set<string> {
  return new Set(readList(value).map(textForm).filter(Boolean));
}
