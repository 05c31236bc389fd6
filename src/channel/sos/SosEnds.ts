import { ago } from '../../host/ago.ts';
import type { SosAlert } from '../records/SosAlert.ts';
import { noAnswer } from '../session/Requests.ts';
import { SessionPart } from '../session/SessionPart.ts';
import { SosPriorityCallState } from './SosPriorityCallState.ts';
import { type Outcome, SosReports } from './SosReports.ts';
import { sosTroubleIn } from './sosTroubleIn.ts';
import { tellOfSos } from './tellOfSos.ts';
import type { EndedSos, SosRequest } from './UnfinishedSos.ts';

/** By then, each call whose caller has a line has been told: by the service, or by its caller's app. */
const allAreToldWithin = 5_000;
/** Its device has told it once more by then, also over a slow line. */
const isDoubtedWithin = 5_000;
/** Whoever was away for longer has heard it from others. */
const isToldAgainFor = 12 * 3_600_000;

/**
 * This person's calls for help that are over. Whoever has one on their screen, or in their records, hears of its end as
 * soon as that can't be taken for the end of another one.
 */
export class SosEnds extends SessionPart {
  /** By their request ids. */
  readonly over = new Map<string, EndedSos>();
  private readonly reports = new SosReports(this.session);
  /** The ids of those whose end is to be told, or told again. */
  private readonly due = new Set<string>();
  /** Calls that were told as running again, and whose end was told once more a moment ago. */
  private readonly endedAgain = new Map<string, EndedSos>();
  /** The ids of those whose end the service is being told. */
  private readonly underWay = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** The service has yet to hear of an end. */
  get areOwed(): boolean {
    return this.owed.length > 0;
  }

  /** An end in this channel. One in another waits until they are back there, which may be never. */
  get areOwedHere(): boolean {
    return this.owed.some((request) => this.canTell(request));
  }

  private get owed(): readonly EndedSos[] {
    return [...this.over.values()].filter(({ heardAt }) => heardAt === null);
  }

  /** This person ends it, and is not made to wait. */
  async end(request: SosRequest): Promise<void> {
    const ended = { ...request, heardAt: null };
    this.keep(ended);
    this.due.add(request.requestId);
    const answer = this.mayTell(ended) ? this.tell(ended) : null;
    this.wait();
    if (request.wasOut) await this.reports.report('end', request, this.outcomeOf(answer));
  }

  /** The service has ended it, or somebody else through it. */
  wasEnded(request: SosRequest): void {
    this.keep({ ...request, heardAt: Date.now() });
  }

  /**
   * It was told as running again: its device had no line when it was ended elsewhere. That device doubts the first end that
   * it hears, and tells it once more. Later, somebody there means it. False where it goes on.
   */
  endAgain({ requestId }: SosAlert): boolean {
    const id = requestId ?? '';
    const { over, endedAgain } = this;
    const doubted = endedAgain.get(id);
    if (doubted) over.set(id, doubted);
    const ended = over.get(id);
    if (!ended) return false;
    // They may hear of it before they are on the channel, and tell its end as soon as they are.
    if (!this.canTell(ended)) return false;
    const mayTell = this.mayTell(ended);
    if (ended.heardAt !== null) {
      over.delete(id);
      this.session.sos.remember();
      if (doubted) endedAgain.delete(id);
      else {
        endedAgain.set(id, ended);
        setTimeout(() => endedAgain.delete(id), isDoubtedWithin);
      }
    }
    if (mayTell) void this.tell(ended);
    return mayTell;
  }

  canTell({ room }: SosRequest): boolean {
    return this.line.isConnected && room === this.line.roomName;
  }

  /** Somebody may have missed them: whoever came, and whoever came back while this device was away. */
  tellAgain(): void {
    for (const [requestId, { heardAt }] of this.over) {
      if (heardAt === null || ago(heardAt) < isToldAgainFor) this.due.add(requestId);
      else this.over.delete(requestId);
    }
    if (!this.timer) this.tellWhatIsDue();
  }

  /** Until it is known which other calls of this person's are on. */
  wait(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.tellWhatIsDue(), allAreToldWithin);
  }

  /** A call on another device has ended. The service may have taken an end from here for that: this one is told again. */
  anotherHasEnded(requestId: string | null): void {
    if (!this.over.has(requestId ?? '')) for (const id of this.underWay) this.due.add(id);
    this.wait();
  }

  private tellWhatIsDue(): void {
    this.timer = undefined;
    // The newest first: a service that knows one call a person takes any end for that one's, and tells no other.
    for (const ended of [...this.over.values()].reverse()) {
      if (this.due.has(ended.requestId) && this.mayTell(ended)) void this.tell(ended);
    }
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
    const { runningOfMine: last } = this.stay.alerts;
    // Without ids, a call over this connection is no other.
    const isAnother =
      last && (last.requestId ? !this.over.has(last.requestId) : !this.line.isOwnSocket(last.socketId));
    const { isOn, room, requestId = '' } = this.session.sos;
    const isFromHere = room === request.room && !this.over.has(requestId);
    // One that has stopped may be what the service has, if no other was told since.
    const isInTheWay = isFromHere && (isOn || !last);
    return this.canTell(request) && !isInTheWay && !isAnother;
  }

  private async tell(ended: EndedSos): Promise<unknown> {
    const { requestId } = ended;
    this.due.delete(requestId);
    this.underWay.add(requestId);
    const answer = await tellOfSos(this.session, 'end', ended);
    this.underWay.delete(requestId);
    const trouble = sosTroubleIn(answer);
    const getsAnAdmission = this.session.sos.getsAnAdmission(trouble);
    if (getsAnAdmission || trouble === 'unanswered' || trouble === 'notOnTheChannel') {
      this.keep(ended);
      this.due.add(requestId);
      this.wait();
    } else if (this.over.has(requestId)) this.keep({ ...ended, heardAt: ended.heardAt ?? Date.now() });
    return answer;
  }

  private keep(ended: EndedSos): void {
    this.over.set(ended.requestId, ended);
    this.session.sos.remember();
  }
}
