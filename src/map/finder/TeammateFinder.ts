import { BehaviorSubject, interval, Subscription } from 'rxjs';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { type PositionReading, type WhyNoPosition, watchPosition } from '../../host/readPosition.ts';
import type { GeoPoint } from '../../places/GeoPoint.ts';
import { distanceMetres } from '../../places/greatCircle.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { FinderNotAllowed, FinderService } from './FinderService.ts';
import type { FinderTarget } from './FinderTarget.ts';
import { type HeadingReading, HeadingSource } from './HeadingSource.ts';

export interface FinderState {
  /** `unreachable`: the last question got no answer. `notAllowed` is final. */
  readonly phase: 'loading' | 'answered' | 'unreachable' | 'notAllowed';
  readonly targets: readonly FinderTarget[];
  readonly selected: FinderTarget | null;
  /** The name of the chosen colleague, if the last answer no longer had them. */
  readonly lost: string | null;
  readonly heading: HeadingReading | null;
  readonly me: GeoPoint | null;
  /** Why `me` is missing; null while it is being looked for. */
  readonly whyNotMe: WhyNoPosition | null;
}

const refreshEvery = 15_000;
const leastStepMetres = 2;

/** Follows the colleagues, the own position and the compass for as long as the finder is open. */
export class TeammateFinder {
  readonly state = new BehaviorSubject<FinderState>({
    phase: 'loading',
    targets: [],
    selected: null,
    lost: null,
    heading: null,
    me: null,
    whyNotMe: null,
  });

  private readonly store: SharedPrefsStorageService;
  private readonly firstChoice: number | null;
  private readonly running = new Subscription();
  private readonly ending = new AbortController();
  private lastAnswer: { targets: readonly FinderTarget[]; at: number } = { targets: [], at: 0 };

  constructor(store: SharedPrefsStorageService, firstChoice: number | null) {
    this.store = store;
    this.firstChoice = firstChoice;
  }

  start(): void {
    const { running } = this;
    running.add(AppPermissionsController.instance.changes.subscribe(() => this.permissionsChanged()));
    if (running.closed) return;

    const compass = new HeadingSource();
    running.add(compass.stream.subscribe((heading) => this.change({ heading })));
    running.add(() => compass.dispose());
    compass.start();
    running.add(
      watchPosition({ accuracy: 'high', mayAsk: true }).subscribe((reading) => this.moved(reading)),
    );
    running.add(interval(refreshEvery).subscribe(() => void this.load()));
    void this.load();
  }

  stop(): void {
    this.running.unsubscribe();
    this.ending.abort();
  }

  select(userId: number): void {
    const selected = this.state.value.targets.find((target) => target.userId === userId);
    if (selected) this.change({ selected });
  }

  private async load(): Promise<void> {
    try {
      const targets = await new FinderService(this.store).targets(this.ending.signal);
      if (this.running.closed) return;
      this.lastAnswer = { targets, at: Date.now() };
      this.show('answered', targets);
    } catch (failure) {
      if (this.running.closed) return;
      if (failure instanceof FinderNotAllowed) return this.closeDown();
      // What was live at the last answer doesn't stay so.
      const seconds = Math.trunc((Date.now() - this.lastAnswer.at) / 1000);
      this.show(
        'unreachable',
        this.lastAnswer.targets.map((target) => olderBy(seconds, target)),
      );
    }
  }

  private show(phase: FinderState['phase'], targets: readonly FinderTarget[]): void {
    const before = this.state.value.selected;
    const found = targets.find(({ userId }) => userId === (before?.userId ?? this.firstChoice));
    const lost = before && !found ? before.name : null;
    this.change({ phase, targets, selected: found ?? targets[0] ?? null, lost });
  }

  private moved({ fix, why }: PositionReading): void {
    const { me } = this.state.value;
    // A receiver fails now and then between two positions; after a refusal none will follow.
    if (!fix) this.change({ me: why === 'refused' ? null : me, whyNotMe: why });
    else if (
      !me ||
      distanceMetres(me.latitude, me.longitude, fix.latitude, fix.longitude) >= leastStepMetres
    ) {
      this.change({ me: fix, whyNotMe: null });
    }
  }

  private permissionsChanged(): void {
    if (!AppPermissions.of(this.store).findTeammate) this.closeDown();
  }

  private closeDown(): void {
    this.stop();
    this.change({ phase: 'notAllowed', targets: [], selected: null });
  }

  private change(changes: Partial<FinderState>): void {
    this.state.next({ ...this.state.value, ...changes });
  }
}

function olderBy(seconds: number, target: FinderTarget): FinderTarget {
  const { position } = target;
  return { ...target, position: position && { ...position, ageSeconds: position.ageSeconds + seconds } };
}
