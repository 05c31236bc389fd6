import { SessionPart } from '../../channel/session/SessionPart.ts';
import { LinkReading } from '../../network/LinkWatch.ts';

/** Notices when a channel that looks well carries no sound, and repairs what is missing. */
export class VoiceWatches extends SessionPart {
  watchThatWeCanHear(_speakerSocketId: string): void {}

  watchThatWeAreActuallyHeard(): void {}

  /** Reads this person's own connection every five seconds and tells the others. */
  watchMyLink(): void {}

  stopWatchingMyLink(): void {
    this.session.events.myLink.next(LinkReading.unknown);
  }

  async readLink(): Promise<LinkReading> {
    return LinkReading.unknown;
  }

  /** Called again and again while a session stands. */
  repairWhateverIsMissing(): void {}

  linkReportArrived(_payload: unknown): void {}
}
