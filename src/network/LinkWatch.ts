import { readText } from '../host/readers.ts';
import { readNumber, statisticsOf } from './statisticsOf.ts';

/** From the best to the worst. `quiet` is only ever heard of others: nothing comes from them. */
const qualities = ['good', 'weak', 'bad', 'quiet'] as const;
const roads = ['udp', 'relay', 'tcp'] as const;

export type LinkQuality = (typeof qualities)[number];
/** How the sound travels. */
export type LinkRoad = (typeof roads)[number] | 'unknown';

export const LinkQuality = {
  fromWire: (word: string): LinkQuality | null => qualities.find((known) => known === word.trim()) ?? null,

  isWorse: (one: LinkQuality, other: LinkQuality): boolean =>
    qualities.indexOf(one) > qualities.indexOf(other),
};

export const LinkRoad = {
  fromWire: (word: string): LinkRoad => roads.find((known) => known === word.trim()) ?? 'unknown',

  toWire: (road: LinkRoad): string => (road === 'unknown' ? '' : road),
};

export interface LinkReading {
  readonly quality: LinkQuality;
  readonly road: LinkRoad;
  /** In milliseconds; 0 when unknown. */
  readonly roundTripTime: number;
  /** In percent; 0 when unknown. */
  readonly loss: number;
  readonly connected: boolean;
}

export const LinkReading = {
  /** Nothing is known of the connection yet, and nothing speaks against it. */
  unknown: { quality: 'good', road: 'unknown', roundTripTime: 0, loss: 0, connected: false },

  /** Numbers change all the time. What watches the link is told when it changes its kind. */
  equals: (one: LinkReading, other: LinkReading): boolean =>
    one.quality === other.quality && one.road === other.road && one.connected === other.connected,

  toText: ({ quality, road, roundTripTime, loss, connected }: LinkReading): string =>
    `link ${quality}/${LinkRoad.toWire(road)} rtt=${roundTripTime}ms loss=${loss.toFixed(1)}%` +
    (connected ? '' : ' (not connected)'),
} satisfies { unknown: LinkReading } & Record<string, unknown>;

/** What the statistics of a connection say about how well somebody can be heard over it. */
export const LinkWatch = {
  read(report: unknown): LinkReading {
    const entries = statisticsOf(report);
    const ofType = (type: string) => entries.filter((entry) => entry.type === type);

    const pairs = ofType('candidate-pair');
    const pair =
      pairs.find(({ selected }) => selected === true) ??
      pairs.find(({ nominated, state }) => nominated === true || state === 'succeeded');
    const local = ofType('local-candidate').find(({ id }) => id && id === pair?.localCandidateId);
    const road = roadOf(readText(local?.candidateType), readText(local?.protocol ?? pair?.protocol));

    // What the other side measured is closer to what is heard there than the road's own time.
    const others = ofType('remote-inbound-rtp');
    const times = [
      ...others.map((entry) => entry.roundTripTime),
      pair?.currentRoundTripTime ?? pair?.totalRoundTripTime,
    ];
    const seconds = times.map(readNumber).find((time) => time !== null && time > 0) ?? 0;
    const roundTripTime = Math.round(seconds * 1000);
    const loss = others.reduce((known, entry) => lossIn(entry, entries) ?? known, 0);

    const isUp = ofType('transport').some(({ dtlsState, iceState }) =>
      ['connected', 'completed'].includes(readText(dtlsState ?? iceState) ?? ''),
    );
    const quality = LinkWatch.grade(road, roundTripTime, loss);
    return { quality, road, roundTripTime, loss, connected: pair !== undefined || isUp };
  },

  /** Over a relay or TCP, what is late or lost does more harm. */
  grade(road: LinkRoad, roundTripTime: number, loss: number): LinkQuality {
    const isHard = road === 'tcp' || road === 'relay';
    const { weak, bad } = isHard ? limits.hard : limits.easy;
    if (loss >= bad.loss || roundTripTime >= bad.time) return 'bad';
    return loss >= weak.loss || roundTripTime >= weak.time ? 'weak' : 'good';
  },
};

const limits = {
  easy: { weak: { loss: 4, time: 300 }, bad: { loss: 12, time: 800 } },
  hard: { weak: { loss: 1.5, time: 200 }, bad: { loss: 6, time: 500 } },
};

function roadOf(candidateType: string | null, protocol: string | null): LinkRoad {
  const way = protocol?.toLowerCase();
  if (way === 'tcp') return 'tcp';
  if (candidateType?.toLowerCase() === 'relay') return 'relay';
  return way === 'udp' ? 'udp' : 'unknown';
}

type Entry = Readonly<Record<string, unknown>>;

/** In percent; null when the entry doesn't tell. */
function lossIn(entry: Entry, entries: readonly Entry[]): number | null {
  const lost = readNumber(entry.packetsLost);
  // Chromium counts the packets only where they go out, the lost ones among them.
  const outbound = entries.find(({ type, id }) => type === 'outbound-rtp' && id === entry.localId);
  const all = readNumber(outbound?.packetsSent);
  // Packets that came twice make the count of lost ones negative.
  if (lost !== null && all !== null && all > 0) return (Math.max(lost, 0) / all) * 100;
  const sent = readNumber(entry.packetsSent ?? entry.packetsReceived);
  return lost !== null && sent !== null && sent > 0 ? (lost / (sent + lost)) * 100 : null;
}
