import { BehaviorSubject, filter, firstValueFrom, of, switchMap, timeout, timer } from 'rxjs';
import type { SpeechItem } from '../SpeechItem.ts';

/** What a window tells the others of the item that it is saying. */
export interface Saying extends Pick<SpeechItem, 'level' | 'kind' | 'order'> {
  readonly lowersTheVoices: boolean;
}

const wordArrivesWithin = 100;
const givesWayWithin = 2000;

/** Each window says its own cues and what is asked of it by hand, so the windows have to take turns. */
export class SpeakingWindows {
  readonly own = new BehaviorSubject<Saying | null>(null);
  /** Every other window, with null for a silent one. */
  readonly others = new BehaviorSubject<ReadonlyMap<string, Saying | null>>(new Map());

  get saidElsewhere(): Saying[] {
    return [...this.others.value.values()].filter((saying) => saying !== null);
  }

  heardFrom(windowId: string, saying: Saying | null): void {
    this.others.next(new Map(this.others.value).set(windowId, saying));
  }

  hasGone(windowId: string): void {
    this.others.next(new Map([...this.others.value].filter(([id]) => id !== windowId)));
  }

  /** A browser has one engine: a window that gave way later would silence this one too. */
  async untilTheOthersAreSilent(): Promise<void> {
    if (this.others.value.size === 0) return;
    await firstValueFrom(
      timer(wordArrivesWithin).pipe(
        switchMap(() => this.others),
        filter(() => this.saidElsewhere.length === 0),
        timeout({ first: givesWayWithin, with: () => of(null) }),
      ),
    );
  }

  /** Ends when no other window says anything for which the channel's voices are lowered. */
  async untilNoneLowersTheVoices(): Promise<void> {
    await firstValueFrom(this.others.pipe(filter(() => !this.anotherLowersTheVoices)));
  }

  get anotherLowersTheVoices(): boolean {
    return this.saidElsewhere.some(({ lowersTheVoices }) => lowersTheVoices);
  }
}
