import { onTestFinished, vi } from 'vitest';
import { OwnPlace } from './OwnPlace.ts';

const positionAt = ({ foundAt = Date.now(), ...place }: Place) => ({
  coords: { accuracy: 9, altitude: null, speed: 0, heading: Number.NaN, ...place },
  timestamp: foundAt,
});

interface Place {
  latitude: number;
  longitude: number;
  accuracy?: number;
  foundAt?: number;
}

/** A browser keeps up to date what it answered once, so all tests have the same one. */
const status = Object.assign(new EventTarget(), { state: 'granted' as PermissionState });

/**
 * A browser's location, until the test is over. As in a real one, nothing is answered while its question is open. Where the
 * device was in another test, nobody knows.
 */
export class LocationInTest {
  now: Place | 'nowhere' | 'searching' = 'nowhere';
  /** Found long ago, unless the test says when. */
  before: Place | null = null;
  questions = 0;
  readonly searches: PositionOptions[] = [];

  /** What each running watch does with a position. */
  readonly watches = new Map<number, (position: object) => void>();

  private lastWatch = 0;
  private readonly refusals: ((error: object) => void)[] = [];
  private readonly waiting: (() => void)[] = [];

  constructor() {
    OwnPlace.now.next(null);
    this.permission = 'granted';
    const getCurrentPosition = this.read.bind(this);
    const watchPosition = (found: (position: object) => void, failed: (error: object) => void) => {
      this.watches.set(++this.lastWatch, found);
      this.refusals.push(failed);
      return this.lastWatch;
    };
    const clearWatch = (watch: number) => this.watches.delete(watch);
    const query = async () => status;
    const own = Object.getOwnPropertyDescriptor(globalThis, 'navigator');
    vi.stubGlobal('navigator', {
      // Dialogs ask for it as they are loaded, which may come first here.
      userAgent: navigator.userAgent,
      geolocation: { getCurrentPosition, watchPosition, clearWatch },
      permissions: { query },
    });
    onTestFinished(() => void Object.defineProperty(globalThis, 'navigator', own ?? {}));
  }

  get permission(): PermissionState {
    return status.state;
  }

  set permission(state: PermissionState) {
    status.state = state;
    status.dispatchEvent(new Event('change'));
    if (state !== 'denied') return;
    this.watches.clear();
    for (const refuse of this.refusals.splice(0)) refuse({ code: 1 });
  }

  /** The running watches hear of it. */
  moveTo(place: Place): void {
    this.now = place;
    for (const found of this.watches.values()) found(positionAt(place));
  }

  personAnswers(permission: PermissionState): void {
    this.permission = permission;
    for (const goOn of this.waiting.splice(0)) goOn();
  }

  private read(found: (position: object) => void, failed: (error: object) => void, options: PositionOptions) {
    const tell = (place: Place) => found(positionAt(place));
    // With no time to search, a browser does not even ask.
    if (this.permission === 'prompt' && options.timeout === 0) failed({ code: 3 });
    else if (this.permission === 'prompt') {
      this.questions++;
      this.waiting.push(() => this.read(found, failed, options));
    } else if (this.permission === 'denied') failed({ code: 1 });
    else if (options.maximumAge === Number.POSITIVE_INFINITY && this.before)
      tell({ foundAt: Date.now() - 3_600_000, ...this.before });
    else if (options.timeout === 0) failed({ code: 3 });
    else {
      this.searches.push(options);
      if (this.now === 'nowhere') failed({ code: 2 });
      else if (this.now !== 'searching') tell(this.now);
    }
  }
}
