import { Subject } from 'rxjs';
import type { AirKind } from './AirKind.ts';

/** A voice whose end was never told must not silence everything for good. */
const aVoiceCountsFor = 150_000;
/** How long reading aloud and voice notes wait once it has gone quiet. */
export const settleTime = 600;

/** What is happening on the air. Reading aloud listens here, so that it never talks over the radio. */
export class OnTheAir {
  static readonly instance = new OnTheAir();

  readonly changes = new Subject<void>();
  private readonly holds = new Map<string, { kind: AirKind; since: number }>();

  /** Each holder has a name of its own. Null releases its hold. */
  hold(name: string, kind: AirKind | null): void {
    const before = this.holds.get(name)?.kind ?? null;
    if (kind) this.holds.set(name, { kind, since: performance.now() });
    else this.holds.delete(name);
    if (kind !== before) this.changes.next();
  }

  releaseEverythingFrom(namesBeginWith: string): void {
    const names = [...this.holds.keys()].filter((name) => name.startsWith(namesBeginWith));
    for (const name of names) this.holds.delete(name);
    if (names.length > 0) this.changes.next();
  }

  /** The kinds of hold that count just now. */
  held(): Set<AirKind> {
    const counting = [...this.holds.values()].filter(
      ({ kind, since }) => kind !== 'voiceArriving' || performance.now() - since < aVoiceCountsFor,
    );
    return new Set(counting.map(({ kind }) => kind));
  }

  /** Milliseconds until a voice stops counting, which no event tells. */
  get lookAgainIn(): number | null {
    const waits = [...this.holds.values()]
      .filter(({ kind }) => kind === 'voiceArriving')
      .map(({ since }) => since + aVoiceCountsFor - performance.now())
      .filter((wait) => wait >= 0);
    return waits.length > 0 ? Math.min(...waits) : null;
  }
}
