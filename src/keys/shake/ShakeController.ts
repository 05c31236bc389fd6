import {
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  filter,
  type Observable,
  Subscription,
  switchMap,
} from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { deviceMotions, type Motion } from '../../host/channels/deviceMotions.ts';
import { MotionJudge } from './MotionJudge.ts';
import { ShakeSettingsBus } from './ShakeSettingsBus.ts';

const cooldown = 1200;

/** Tells of a hard shake or a fall. The sensors run only while that is wanted and the app is in front. */
export class ShakeController {
  private readonly onShake: () => void;
  private readonly motions: Observable<Motion>;
  private readonly following = new Subscription();
  private lastTriggerAt = Number.NEGATIVE_INFINITY;

  constructor(onShake: () => void, motions = deviceMotions) {
    this.onShake = onShake;
    this.motions = motions;
  }

  init(): void {
    ShakeSettingsBus.initFromPrefs();
    const shakes = combineLatest(
      [ShakeSettingsBus.stream, appLifecycle],
      ({ enabled }, state) => enabled && state === 'resumed',
    ).pipe(
      distinctUntilChanged(),
      switchMap((isListening) => (isListening ? this.shakesFromNowOn() : EMPTY)),
    );
    this.following.add(shakes.subscribe(() => this.maybeTrigger()));
  }

  dispose(): void {
    this.following.unsubscribe();
  }

  private shakesFromNowOn(): Observable<Motion> {
    const judge = new MotionJudge();
    return this.motions.pipe(
      filter(({ linear, raw }) => {
        const [now, settings] = [performance.now(), ShakeSettingsBus.stream.value];
        const isShaken = linear !== null && judge.isShaken(linear, now, settings);
        const isStruck = raw !== null && judge.isStruck(raw, now, settings);
        return isShaken || isStruck;
      }),
    );
  }

  private maybeTrigger(): void {
    const now = performance.now();
    if (now - this.lastTriggerAt < cooldown) return;
    this.lastTriggerAt = now;
    this.onShake();
  }
}
