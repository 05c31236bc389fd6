import { audioModeChannel } from '../host/channels/audioModeChannel.ts';

const givesWayAfter = 1500;

/**
 * What lets voices be heard holds the phone's sound here, under a name of its own. While anything does, other apps
 * are quiet. Between two sentences they stay so.
 */
export class TheSoundComesFirst {
  static readonly instance = new TheSoundComesFirst();

  private readonly holds = new Set<string>();
  private isFirst = false;
  private givingWay: ReturnType<typeof setTimeout> | undefined;

  /** Takes the phone's sound from what arranges it besides the app. In a web view nothing does. */
  static async leaveTheSoundToUs(): Promise<void> {}

  hold(name: string, isOn: boolean): void {
    if (isOn) this.holds.add(name);
    else this.holds.delete(name);
    this.settle();
  }

  releaseEverythingFrom(namesBeginWith: string): void {
    for (const name of this.holds) if (name.startsWith(namesBeginWith)) this.holds.delete(name);
    this.settle();
  }

  /** Everything is over: no next sentence is waited for. */
  giveBackNow(): void {
    this.holds.clear();
    this.giveWay();
  }

  private settle(): void {
    if (this.holds.size > 0) {
      this.keep();
      if (!this.isFirst) void audioModeChannel.soundComesFirst();
      this.isFirst = true;
    } else if (this.isFirst) {
      this.givingWay ??= setTimeout(() => this.giveWay(), givesWayAfter);
    }
  }

  private keep(): void {
    clearTimeout(this.givingWay);
    this.givingWay = undefined;
  }

  private giveWay(): void {
    this.keep();
    if (this.isFirst) void audioModeChannel.soundGivesWay();
    this.isFirst = false;
  }
}
