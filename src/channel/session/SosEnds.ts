import { SosPriorityCallState } from '../sos/SosPriorityCallState.ts';
import type { SosRequest } from '../sos/UnfinishedSos.ts';
import { noAnswer } from './Requests.ts';
import { SessionPart } from './SessionPart.ts';
import { SosReports } from './SosReports.ts';
import { sosTroubleIn } from './sosTroubleIn.ts';
import { tellOfSos } from './tellOfSos.ts';

const triesAgainAfter = 5_000;

/**
 * This person's calls for help that are over. Whoever has one on their screen, or in their records, hears of its end
 * now, or as soon as the person is on that channel again.
 */
export class SosEnds extends SessionPart {
  /** Those whose end the service has yet to hear of. */
  owed: readonly SosRequest[] = [];
  private readonly reports = new SosReports(this.session);
  /** The latest whose end it has heard of. Whoever was away then has not. */
  private told: SosRequest | null = null;
  private nextTry: ReturnType<typeof setTimeout> | undefined;

  async end(request: SosRequest): Promise<void> {
    const answer = this.canTell(request) ? this.tell(request) : null;
    this.owed = [...this.owed, request];
    this.session.sos.remember();
    if (!request.wasOut) return;
    // Of the last one on the channel, the records never hear more than that, and the app may be closed any moment.
    const isTheLast = () => this.state.activeSos.length === 0;
    const said = isTheLast() ? null : await answer;
    const call = SosPriorityCallState.fromEndAck(said);
    if (!answer) await this.reports.report('end', request, 'local_cleanup', 'sos_end_local_cleanup');
    else if (isTheLast()) await this.reports.report('end', request, 'idle', null);
    else if (said === noAnswer) await this.reports.report('end', request, 'timeout', 'sos_end_timeout');
    else await this.reports.report('end', request, call.status, call.reasonCode);
  }

  canTell({ room }: SosRequest): boolean {
    return this.state.isConnected && room === this.state.roomName;
  }

  /** Some services know one call a person, so never while they call for help on that channel. */
  tellWhatIsOwed(): void {
    if (this.session.sos.room === this.state.roomName || this.isOnAnotherDevice) return;
    for (const request of this.owed) if (this.canTell(request)) void this.tell(request);
  }

  tellNewcomers(): void {
    const { told } = this;
    if (told && this.canTell(told) && !this.isOnAnotherDevice) void this.tell(told);
  }

  private async tell(request: SosRequest): Promise<unknown> {
    const answer = await tellOfSos(this.session, 'end', request);
    if (!this.owed.includes(request)) return answer;
    if (sosTroubleIn(answer)) {
      clearTimeout(this.nextTry);
      this.nextTry = setTimeout(() => this.tellWhatIsOwed(), triesAgainAfter);
    } else {
      this.owed = this.owed.filter((one) => one !== request);
      this.told = request;
      this.session.sos.remember();
    }
    return answer;
  }

  private get isOnAnotherDevice(): boolean {
    const { activeSos, participants, displayName } = this.state;
    return activeSos.some(
      (alert) =>
        alert.name === displayName &&
        !this.state.isOwnSocket(alert.socketId) &&
        participants.some(({ socketId }) => socketId === alert.socketId),
    );
  }
}
