/*
 * Decides between the full and the small copy of a video. A stored choice of the person comes
 * first, then the measured speed, and the kind of network while no speed is known. begin has to
 * run before the choice and the network count; until then it is 'auto' and not on mobile data. The
 * speed is shared through HowFastIsThis, which downloads feed and a change of network empties.
 */
import { BehaviorSubject, Subscription, skip } from 'rxjs';
import { Connectivity, type ConnectivityKind } from '../../network/Connectivity.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { HowFastIsThis } from './HowFastIsThis.ts';
import type { VideoSize } from './VideoState.ts';

export type VideoSizeChoice = 'auto' | VideoSize;

export const videoSizeLabels: Record<VideoSizeChoice, string> = {
  auto: 'Auto',
  high: 'High',
  small: 'Data saver',
};

const choiceKey = 'video_size_choice';

/** Bytes a second, below which the full copy would keep stopping. */
const fastEnough = 368_640;

/** Which copy of a video is fetched, where its message has two. */
export class VideoQuality {
  static readonly instance = new VideoQuality();

  readonly choice = new BehaviorSubject<VideoSizeChoice>('auto');
  private isOnMobileData = false;
  private following = Subscription.EMPTY;

  /** Follows the network until what it gives is ended. */
  begin(store: SharedPrefsStorageService): Subscription {
    // Beginning again replaces the earlier following, so one change is not handled twice.
    this.following.unsubscribe();
    this.following = Connectivity.changes.subscribe((kind) => this.noteTheNetwork(kind));
    // The first emission after subscribing is skipped, so a speed already measured outlives a new
    // begin.
    this.following.add(Connectivity.changes.pipe(skip(1)).subscribe(() => HowFastIsThis.instance.forget()));
    const stored = store.getStringValue(choiceKey);
    // An absent or unknown value counts as 'auto'.
    this.choice.next(stored === 'high' || stored === 'small' ? stored : 'auto');
    return this.following;
  }

  async choose(store: SharedPrefsStorageService, choice: VideoSizeChoice): Promise<void> {
    // Watchers hear of it before the write is awaited; the write happens even when the choice is
    // unchanged.
    if (choice !== this.choice.value) this.choice.next(choice);
    await store.setStringValue(choiceKey, choice);
  }

  sizeFor(hasSmall: boolean): VideoSize {
    if (!hasSmall) return 'high';
    const choice = this.choice.value;
    return choice === 'auto' ? this.autoSize(HowFastIsThis.instance.bytesPerSecond) : choice;
  }

  /**
   * Explains what 'auto' would do, whatever the person has chosen. The speed is passed in rather
   * than read here.
   */
  whyAuto(bytesPerSecond: number | null, hasSmall: boolean): string {
    if (!hasSmall) return 'This video comes in one size.';
    const label = videoSizeLabels[this.autoSize(bytesPerSecond)];
    if (bytesPerSecond === null) return `${label}, until this connection has been measured.`;
    return `${label}, at about ${((bytesPerSecond * 8) / 1_000_000).toFixed(1)} Mb a second.`;
  }

  private autoSize(bytesPerSecond: number | null): VideoSize {
    // Exactly 368,640 is fast enough; 368,639 is slow.
    const isSlow = bytesPerSecond === null ? this.isOnMobileData : bytesPerSecond < fastEnough;
    return isSlow ? 'small' : 'high';
  }

  /**
   * Other kinds, such as 'none', leave the last answer standing.
   */
  private noteTheNetwork(kind: ConnectivityKind): void {
    if (kind === 'wifi' || kind === 'ethernet') this.isOnMobileData = false;
    if (kind === 'mobile') this.isOnMobileData = true;
  }
}
