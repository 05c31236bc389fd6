import { BehaviorSubject, interval, merge, of, Subscription, startWith, switchMap } from 'rxjs';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { AppPermissionsController } from '../../account/rights/AppPermissionsController.ts';
import { ago } from '../../host/ago.ts';
import { appCameBack } from '../../host/appLifecycle.ts';
import { hasMoved } from '../../host/OwnPlace.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import { type PositionReading, type WhyNoPosition, watchPosition } from '../../host/readPosition.ts';
import { OverlappingQuestions } from '../../network/OverlappingQuestions.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { FinderNotAllowed, FinderService } from './FinderService.ts';
import type { FinderTarget } from './FinderTarget.ts';
import { type HeadingReading, HeadingSource } from './HeadingSource.ts';

export interface FinderState {
  /** `unreachable`: the last question got no answer. `notAllowed` is final. */
  readonly phase: 'loading' | 'answered' | 'unreachable' | 'notAllowed';
  readonly targets: readonly FinderTarget[];
  /** Only the person chooses somebody else. Null for one whom no answer has named yet. */
  readonly selected: FinderTarget | null;
  /** The last answer was without the chosen colleague. */
  readonly isLost: boolean;
  readonly heading: HeadingReading | null;
  readonly me: PositionFix | null;
  /** Why the device doesn't find itself any more, or not yet; null while it is being looked for. */
  readonly whyNotMe: WhyNoPosition | null;
}

const refreshEvery = 15_000;
const leastStepMetres = 2;
const seconds = 1000;
/** An answer may lack somebody by mistake. */
const lostIsShownFor = 120 * seconds;

/** Follows the colleagues, the own position and the compass for as long as the finder is open. */
export class TeammateFinder {
  readonly state = new BehaviorSubject<FinderState>({
    phase: 'loading',
    targets: [],
    selected: null,
    isLost: false,
    heading: null,
    me: null,
    whyNotMe: null,
  });

  private readonly store: SharedPrefsStorageService;
  private chosen: number | null;
  private readonly running = new Subscription();
  private readonly questions = new OverlappingQuestions();
  private answeredAt = Date.now();
  private targets: readonly FinderTarget[] = [];
  /** The chosen colleague in the last answer that had them. */
  private lastSeen: { target: FinderTarget; at: number } | null = null;

  constructor(store: SharedPrefsStorageService, firstChoice: number | null) {
    this.store = store;
    this.chosen = firstChoice;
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
    // After a while in a pocket, no question has had its time yet.
    const rounds = merge(of(null), appCameBack).pipe(
      switchMap(() => interval(refreshEvery).pipe(startWith(null))),
    );
    running.add(
      rounds.subscribe((round) => {
        // On a line that hangs, a failure comes much later.
        const isUnanswered = round !== null && this.questions.isWaiting;
        if (ago(this.answeredAt) > refreshEvery)
          this.show(isUnanswered ? 'unreachable' : this.state.value.phase);
        void this.load();
      }),
    );
  }

  stop(): void {
    this.running.unsubscribe();
    this.questions.end();
  }

  select(userId: number): void {
    const { phase, targets } = this.state.value;
    if (!targets.some((target) => target.userId === userId)) return;
    this.chosen = userId;
    this.show(phase);
  }

  private async load(): Promise<void> {
    try {
      const service = new FinderService(this.store);
      const targets = await this.questions.ask((signal) => service.targets(signal));
      if (!targets) return;
      this.targets = targets;
      this.answeredAt = Date.now();
      this.show('answered');
    } catch (failure) {
      if (failure instanceof FinderNotAllowed) this.closeDown();
      else this.show('unreachable');
    }
  }

  /** What was live at the last answer doesn't stay so. */
  private show(phase: FinderState['phase']): void {
    const { targets, answeredAt } = this;
    this.chosen ??= targets[0]?.userId ?? null;
    const target = targets.find(({ userId }) => userId === this.chosen);
    if (target) this.lastSeen = { target, at: answeredAt };
    else if (this.lastSeen?.target.userId !== this.chosen) this.lastSeen = null;
    const shown = targets.map((one) => olderBy(ago(answeredAt), one));
    const isLost = !target && this.chosen !== null;
    const selected = shown.find(({ userId }) => userId === this.chosen) ?? this.whereTheyWere();
    this.change({ phase, targets: shown, selected, isLost });
  }

  private whereTheyWere(): FinderTarget | null {
    if (!this.lastSeen) return null;
    const { target, at } = this.lastSeen;
    const since = ago(at);
    return since < lostIsShownFor ? olderBy(since, target) : { ...target, position: null };
  }

  private moved({ fix, why }: PositionReading): void {
    const { me } = this.state.value;
    // After a refusal none will follow.
    if (!fix) {
      this.change({ me: why === 'refused' ? null : me, whyNotMe: why });
      return;
    }
    const { latitude, longitude } = me && !hasMoved(me, fix, leastStepMetres) ? me : fix;
    // It is found, but not well enough to say more than what was known.
    const whyNotMe = PositionFix.isNew(fix) ? null : 'notFound';
    this.change({ me: { ...fix, latitude, longitude }, whyNotMe });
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

function olderBy(milliseconds: number, target: FinderTarget): FinderTarget {
  const { position } = target;
  const since = Math.trunc(milliseconds / seconds);
  return since > 0 && position
    ? { ...target, position: { ...position, ageSeconds: position.ageSeconds + since } }
    : target;
}
