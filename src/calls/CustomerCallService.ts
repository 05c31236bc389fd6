import { askTheServer, type Question } from '../account/requests/askTheServer.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ago } from '../host/ago.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { readList, readObject } from '../host/readers.ts';
import { traceOnDevice } from '../host/traceOnDevice.ts';
import type { ChatScope } from '../messages/ChatScope.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import { type LinkReading, LinkRoad } from '../network/LinkWatch.ts';
import { readOnce } from '../network/readOnce.ts';
import { bodyOfSuccess, errorCodeOf, mayHaveBeenDone, type ServerAnswer } from '../network/ServerAnswer.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { type CallHistoryPage, callHistoryPageFrom } from './records/CallHistoryPage.ts';
import { CallState } from './records/CallState.ts';
import type { WhoIsRinging } from './records/WhoIsRinging.ts';
import { tellUntilHeard } from './tellUntilHeard.ts';

/** The code of a start whose answer got lost: the call may ring. */
export const nobodyKnows = 'nobody_knows';

/** The call, or the code of what kept it from starting. Neither, when the server said yes and named no call. */
export interface CallStart {
  readonly call: CallState | null;
  readonly error: string | null;
}

interface Insisting {
  readonly body?: JsonObject;
  /** Between the first tries. */
  readonly wait?: number;
  readonly isWanted?: () => boolean;
  /** Told with each try: whether the server may have heard of it by now. */
  readonly mayBeKnown?: (may: boolean) => void;
}

const readHistory = readOnce(callHistoryPageFrom);
/** One refusal may have crossed a renewal on its way. */
const refusalsThatEndASession = 3;
/** The other side waits. One that got lost on its way is sent again soon. */
const takesAtMost = 10_000;

/** What the customer's server knows of calls. Nothing here throws. */
export class CustomerCallService {
  private readonly whose: Pick<Question, 'visit' | 'store'>;
  private refusalsInARow = 0;

  /** Without a visit, each request is that of the account in force. Code without a screen names its store. */
  constructor(whose: Pick<Question, 'visit' | 'store'> = {}) {
    this.whose = whose;
  }

  async incoming(): Promise<WhoIsRinging> {
    const answer = await this.ask('incoming', { timeout: takesAtMost });
    if (hasNoSession(answer)) return { reachable: true, call: null, error: '' };
    if (!bodyOfSuccess(answer)) {
      const error = 'status' in answer ? `bad answer ${answer.status}` : answer.why;
      return { reachable: false, call: null, error };
    }
    const named = readObject(dataOf(answer)?.call);
    const call = CallState.fromJson(named);
    return named && !call
      ? { reachable: false, call, error: 'unreadable' }
      : { reachable: true, call, error: '' };
  }

  /** Null when the page can't be had now. */
  async history(beforeId: number | null = null): Promise<CallHistoryPage | null> {
    const body = beforeId && beforeId > 0 ? { before_id: beforeId } : {};
    const answer = await this.ask('history', { body });
    return bodyOfSuccess(answer) && readHistory(dataOf(answer) ?? {});
  }

  async start(calleeUserId: number): Promise<CallStart> {
    const answer = await this.ask('start', { body: { callee_user_id: calleeUserId } });
    const data = dataOf(answer);
    const call = CallState.fromJson(data);
    return { call, error: errorOf(answer) ?? (data && !call ? 'call_failed' : null) };
  }

  async startGroup(calleeUserIds: readonly number[]): Promise<CallStart> {
    const answer = await this.ask('group/start', { body: { callee_user_ids: calleeUserIds } });
    const call = groupCallFrom(dataOf(answer));
    return { call, error: call ? null : (errorOf(answer) ?? 'call_failed') };
  }

  async startConversationGroup(groupId: number | null, scope: ChatScope): Promise<CallStart> {
    const body = { scope, ...(groupId !== null && groupId > 0 && { group_id: groupId }) };
    const answer = await this.ask('group/start-conversation', { body });
    return { call: groupCallFrom(dataOf(answer)), error: errorOf(answer) };
  }

  // These three are told until the server hears them, or the visit is over: the other side waits.

  answer(callId: string, how: Pick<Insisting, 'isWanted' | 'mayBeKnown'> = {}): Promise<CallState | null> {
    return this.insist(callId, 'answer', { wait: 600, ...how });
  }

  reject(callId: string, reason = ''): Promise<CallState | null> {
    return this.insist(callId, 'reject', { body: reason.trim() ? { reason: reason.trim() } : {} });
  }

  end(callId: string): Promise<CallState | null> {
    return this.insist(callId, 'end');
  }

  /** One try: it is polled. The reading tells the other side how this one is connected. */
  async state(callId: string, reading: LinkReading | null = null): Promise<CallState | null> {
    const link = reading?.connected && { quality: reading.quality, protocol: LinkRoad.toWire(reading.road) };
    return callIn(await this.act(callId, 'state', { body: link ? { link } : {}, timeout: takesAtMost }));
  }

  /** True once the server has refused the session several times in a row, renewed or not. */
  async sessionRevoked(): Promise<boolean> {
    const answer = await this.ask('incoming', { token: 'both' });
    const isRefused = answer.kind === 'answered' && answer.status === 401;
    this.refusalsInARow = isRefused ? this.refusalsInARow + 1 : 0;
    return this.refusalsInARow >= refusalsThatEndASession;
  }

  private async insist(
    callId: string,
    action: string,
    { body = {}, wait, isWanted = () => true, mayBeKnown = () => {} }: Insisting = {},
  ): Promise<CallState | null> {
    // On the next account's server the same id may be another call.
    const { visit = AccountVisit.current.value } = this.whose;
    let hasArrived = false;
    const answer = await tellUntilHeard({
      tell: async () => {
        const keepalive = appLifecycle.value === 'detached';
        mayBeKnown(true);
        const heard = await this.act(callId, action, { body, visit, keepalive, timeout: takesAtMost });
        const call = callIn(heard);
        // One that comes after the call's end changes nothing.
        hasArrived ||= call ? !CallState.isOver(call) : mayHaveBeenDone(heard);
        mayBeKnown(hasArrived);
        return heard;
      },
      isHeard: (heard) => !isUndecided(heard),
      isWanted: () => !visit?.isOver && isWanted(),
      ...(wait && { wait }),
    });
    return callIn(answer);
  }

  private async act(callId: string, action: string, question: Question): Promise<ServerAnswer> {
    // An id may come from a notification. Dots alone are a step in a path however they are encoded.
    if (/^\.{0,2}$|\p{Surrogate}/u.test(callId)) return { kind: 'dropped', why: 'cancelled' };
    const path = `${encodeURIComponent(callId)}/${action}`;
    const since = Date.now();
    const answer = await this.ask(path, question);
    const what = callIn(answer) ? 'request' : 'did not get through after';
    traceOnDevice('CorvaneCall', `${path}: ${what} ${ago(since)}ms`);
    return answer;
  }

  private ask(path: string, question: Question = {}): Promise<ServerAnswer> {
    return askTheServer(`/calls/${path}`, { ...this.whose, ...question });
  }
}

const hasNoSession = (answer: ServerAnswer) => answer.kind === 'dropped' && answer.why === 'noSession';

const dataOf = (answer: ServerAnswer) => readObject(bodyOfSuccess(answer)?.data);

/** The server may still hear of it. */
const isUndecided = ({ kind }: ServerAnswer) => kind === 'offline' || kind === 'busy';

const callIn = (answer: ServerAnswer) => CallState.fromJson(dataOf(answer));

function errorOf(answer: ServerAnswer): string | null {
  if (bodyOfSuccess(answer)) return null;
  if (hasNoSession(answer)) return 'not_signed_in';
  if (mayHaveBeenDone(answer)) return nobodyKnows;
  return errorCodeOf(answer) || 'call_failed';
}

/** The server names only the room and who is rung; the room is the call's id as well. */
function groupCallFrom(data: JsonObject | null): CallState | null {
  const room = textForm(data?.group_room ?? data?.rtc_room);
  if (!room) return null;
  return CallState.fromJson({
    call_id: room,
    rtc_room: room,
    status: 'answered',
    outgoing: true,
    is_group: true,
    peer_name: NoticeWords.format('notice.call.group', { count: readList(data?.peers).length }),
  });
}
