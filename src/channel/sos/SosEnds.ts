import { noAnswer } from '../session/Requests.ts';
import { SessionPart } from '../session/SessionPart.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';
import { type Outcome, SosReports } from './SosReports.ts';
import { sosTroubleIn } from './sosTroubleIn.ts';
import { tellOfSos } from './tellOfSos.ts';
import type { SosRequest } from './UnfinishedSos.ts';

const triesAgainAfter = 5_000;

/**
 * This person's calls for help that are over. Whoever has one on their screen, or in their records, hears of its end
 * now, or as soon as the person is on that channel again.
 */
export class SosEnds extends SessionPart {
  /** Those whose end the service has yet to hear of. */
  owed: readonly SosRequest[] = [];
  private readonly reports = new SosReports(this.session);
  /** Those whose end it has heard of. */
  private told: readonly SosRequest[] = [];
  /** Those of them whose end somebody may have missed, until it is told again. */
  private readonly missed = new Set<SosRequest>();
  /** Those whose end it is being told of. */
  private readonly underWay = new Set<SosRequest>();
  private nextTry: ReturnType<typeof setTimeout> | undefined;

  async end(request: SosRequest): Promise<void> {
    const answer = this.mayTell(request) ? this.tell(request) : null;
    this.owed = [...this.owed, request];
    this.session.sos.remember();
    if (request.wasOut) await this.reports.report('end', request, this.outcomeOf(answer));
  }

  canTell({ room }: SosRequest): boolean {
    return this.line.isConnected && room === this.line.roomName;
  }

  tellWhatIsOwed(): void {
    for (const request of this.owed) {
      if (this.mayTell(request) && !this.underWay.has(request)) void this.tell(request);
    }
    const { alerts } = this.stay;
    const listed = new Set(this.state.activeSos.map(({ socketId }) => alerts.requestIdOf(socketId)));
    for (const request of this.missed) {
      // One that is listed was sent again since, from another device.
      if (!this.mayTell(request) || listed.has(request.requestId)) continue;
      this.missed.delete(request);
      void this.tell(request);
    }
  }

  /** To somebody who was away: now, or once no other call of this person's is on. */
  tellAgain(): void {
    for (const request of this.told) this.missed.add(request);
    this.tellWhatIsOwed();
  }

  private async outcomeOf(answer: Promise<unknown> | null): Promise<Outcome> {
    if (!answer) return { status: 'local_cleanup', reasonCode: 'sos_end_local_cleanup' };
    // Of the last one on the channel, the records never hear more than that, and the app may be closed any moment.
    const isTheLast = () => this.state.activeSos.length === 0;
    const said = isTheLast() ? null : await answer;
    if (isTheLast()) return { status: 'idle', reasonCode: null };
    if (said === noAnswer) return { status: 'timeout', reasonCode: 'sos_end_timeout' };
    return SosPriorityCallState.fromEndAck(said);
  }

  /** Never over a call for help that is on, here or on another device: the service may take it for that one's end. */
  private mayTell(request: SosRequest): boolean {
    const { alerts } = this.stay;
    const { sos } = this.session;
    return this.canTell(request) && sos.room !== request.room && !alerts.isTakenOver(request);
  }

  private async tell(request: SosRequest): Promise<unknown> {
    this.underWay.add(request);
    const answer = await tellOfSos(this.session, 'end', request);
    this.underWay.delete(request);
    if (!this.owed.includes(request)) return answer;
    if (sosTroubleIn(answer)) {
      clearTimeout(this.nextTry);
      this.nextTry = setTimeout(() => this.tellWhatIsOwed(), triesAgainAfter);
    } else {
      this.owed = this.owed.filter((one) => one !== request);
      this.told = [...this.told, request];
      this.session.sos.remember();
      // The service hears again.
      this.tellWhatIsOwed();
    }
    return answer;
  }
}
