import { timer } from 'rxjs';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { TheAnswerComesFirst } from '../../ui/TheAnswerComesFirst.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { mayTalkHere } from '../list/mayTalkHere.ts';
import { type AskedFor, PttFloorControlState, whyGivenUp } from '../PttFloorControlState.ts';
import { noAnswer } from '../session/Requests.ts';
import { StayPart } from '../session/StayPart.ts';
import { PressGenerations } from './PressGenerations.ts';

/** Long enough to read that a press came to nothing. */
const timeToRead = 5000;

let lastRequestId = 0;

/** What was asked of the service for a press. Whether the button is still down, `TalkPresses` knows. */
export interface FloorRequest {
  readonly asked: AskedFor;
  readonly generation: number;
  readonly since: number;
  /** Names the floor that was granted, when the service gave it a name. */
  floorId: string | null;
}

/** Asks for the floor when the talk button goes down, and gives it back when it comes up. */
export class FloorRequests extends StayPart {
  private readonly generations = new PressGenerations();
  /** Sent and not given back yet: for all that this device knows, it holds the floor. */
  private request: FloorRequest | null = null;
  private failedAt = -Infinity;

  /** The last press was never answered. Giving it back, and whatever the service says to that, is no news. */
  get showsATimeout(): boolean {
    return (
      this.state.currentFloorState.reasonCode === 'floor_press_timeout' &&
      !this.session.sos.takesTheMicrophone
    );
  }

  /** The last press was not answered, or given up, and the person reads so. */
  get hasJustFailed(): boolean {
    const { currentFloorState: floor } = this.state;
    const isToldOf = this.showsATimeout || whyGivenUp.has(floor.reasonCode);
    return isToldOf && performance.now() - this.failedAt < timeToRead;
  }

  /** This person has talked, and does no more. */
  get hasLetGo(): boolean {
    return this.request === null && this.line.mayHold.length > 0 && !this.session.sos.isOn;
  }

  /** Whether a release of this person's, as the service tells of it, is older than the press that is on. */
  isPressedAgainSince({ requestId, holderSocketId }: PttFloorControlState): boolean {
    if (!this.request) return false;
    if (holderSocketId !== null && holderSocketId !== this.line.socket?.id) return true;
    if (requestId !== null) return requestId !== this.request.asked.requestId;
    return this.state.currentFloorState.status === 'requesting';
  }

  /** Ends when the press has been answered or refused. */
  async push(givenRoom: string, givenName: string): Promise<void> {
    const { line, state, stay, session } = this;
    const { status, local } = state.currentFloorState;
    VoiceTrace.event('floor.pressed', { floor_status: status, floor_is_mine: local });
    const room = givenRoom.trim() || line.roomName;
    const name = givenName.trim() || line.displayName;
    if (!session.notices.allowsCustomerFeature('webrtcPtt')) {
      VoiceTrace.event('floor.press_refused', { why: 'feature_denied' });
      return this.refuse('feature_policy_denied', room, name);
    }
    if (!room || !name) return this.refuse('missing_joined_channel', room, name);
    if (!mayTalkHere(session.store)) return this.refuse('webrtc_ptt_permission_denied', room, name);
    const { whyUnheard } = stay.media;
    if (whyUnheard === 'socket_not_connected' || whyUnheard === 'media_closed') {
      this.emitFloorState(PttFloorControlState.reconnecting(name, whyUnheard, room));
      return this.noteRefusal(whyUnheard);
    }
    // Once released, a press is over, even while the floor still looks taken because the service hasn't answered.
    if (this.request && local && (status === 'requesting' || status === 'granted')) {
      return VoiceTrace.event('floor.press_refused', { why: `already_${status}` });
    }
    if (whyUnheard && !line.isCallSession && !session.sos.takesTheMicrophone) {
      this.emitRefusal(whyUnheard, { name, room });
      void stay.microphone.ensureVoiceCaptureReady();
      return this.noteRefusal(whyUnheard);
    }
    await this.ask({ name, requestId: newRequestId(), room });
  }

  /** Ends when the release has been answered. Whatever has changed since the press, it is given back. */
  async release(): Promise<void> {
    const { request, state, stay, session } = this;
    const { status, local } = state.currentFloorState;
    // Without a press nothing becomes outdated: the release before may still wait for its answer.
    const generation = request && this.generations.pressed();
    this.request = null;
    stay.microphone.stopRecord();
    if (!request) {
      return VoiceTrace.event('floor.release_withheld', { floor_status: status, floor_is_mine: local });
    }
    const { asked, floorId: floor_id } = request;
    const since = session.metrics.latency.markStart();
    VoiceTrace.event('floor.release_sent', { request_id: asked.requestId, floor_id });
    const answer = await this.giveBack(request);
    const floor =
      answer === noAnswer
        ? PttFloorControlState.refused('timeout', 'floor_release_timeout', asked)
        : PttFloorControlState.fromReleaseAck(answer, asked);
    const isFree = PttFloorControlState.isFree(floor);
    session.metrics.latency.recordElapsed('release', since, isFree);
    // This must not cover up a newer press, a call for help, or somebody else who speaks by now.
    const isOutdated = generation !== this.generations.current || session.sos.takesTheMicrophone;
    // The service may have told everybody that it is free, and only its answer got lost.
    if (answer === noAnswer && PttFloorControlState.isFree(state.currentFloorState)) return;
    if (!isOutdated && state.currentFloorState.local && !this.showsATimeout) this.emitFloorState(floor);
  }

  /** The service takes this person for the speaker. If they aren't, it missed a release, and nobody else can speak. */
  async releaseAgain(): Promise<void> {
    const { state, stay, session } = this;
    if (this.request || session.sos.isOn || stay.microphone.wantsToBeHeard) return;
    const before = state.currentFloorState;
    VoiceTrace.event('floor.release_sent_again', { presses: this.line.mayHold.length });
    const answers = await Promise.all(this.line.mayHold.map((request) => this.giveBack(request)));
    if (!answers.includes(noAnswer) && before === state.currentFloorState && !this.hasJustFailed) {
      this.emitFloorState(PttFloorControlState.idle);
    }
  }

  /** A floor that nobody is heard on only keeps the others from speaking. */
  giveUp(because: 'microphone_unavailable' | 'voice_not_sent'): void {
    const { request, line, state, stay, session } = this;
    if (!request || line.isCallSession || session.sos.takesTheMicrophone) return;
    this.generations.pressed();
    this.request = null;
    stay.microphone.stopRecord();
    void this.giveBack(request);
    this.failedAt = performance.now();
    if (!state.currentFloorState.local) return;
    this.emitFloorState(PttFloorControlState.refused('denied', because, request.asked));
  }

  /** The sound ends, and every talk with it. The service may leave the floor with somebody who only joins anew. */
  soundEnds(): void {
    const { request } = this;
    const { local, status, name, room } = this.state.currentFloorState;
    this.generations.pressed();
    this.request = null;
    if (request) void this.giveBack(request);
    const isTheirs = local && (status === 'requesting' || status === 'granted');
    // Whoever has left doesn't come back.
    if (!isTheirs || !this.state.isWanted) return;
    this.emitFloorState(PttFloorControlState.reconnecting(name, 'media_closed', room));
  }

  /** Tells everybody how the floor stands now. */
  emitFloorState(told: PttFloorControlState): void {
    const { line, state, stay } = this;
    // Without sound nobody is heard here, and nobody can be told that the floor is free.
    const isUnheard = stay.recovery.isSoundLost && told.status !== 'denied' && told.status !== 'reconnecting';
    const floor = isUnheard
      ? PttFloorControlState.reconnecting(line.displayName, 'media_closed', told.room)
      : (PttFloorControlState.isFree(told) && stay.alerts.ownFloor) || told;
    state.currentFloorState = { ...floor, myPriority: line.myPriority ?? floor.myPriority };
    stay.events.floorControl.next(state.currentFloorState);
  }

  emitRefusal(reason: string, asked: Partial<AskedFor>): void {
    const { currentFloorState: before } = this.state;
    this.emitFloorState(PttFloorControlState.refused('denied', reason, asked));
    // Whoever speaks meanwhile is still heard.
    if (PttFloorControlState.isTaken(before) && !before.local) this.emitFloorState(before);
  }

  noteRefusal(reasonCode: string, channelScopePresent = true): void {
    this.session.notices.recordAuditAction({
      category: 'pttDenied',
      outcome: 'denied',
      channelScopePresent,
      reasonCode,
    });
  }

  private refuse(reason: string, room: string, name: string): void {
    this.emitRefusal(reason, { room: room || null, name: name || null });
    this.noteRefusal(reason, reason !== 'missing_joined_channel');
  }

  private async ask(asked: AskedFor): Promise<void> {
    const { microphone } = this.stay;
    const { requests, metrics } = this.session;
    const since = metrics.latency.markStart();
    const request: FloorRequest = { asked, generation: this.generations.pressed(), since, floorId: null };
    this.request = request;
    this.line.mayHold = [...this.line.mayHold, request];
    TheAnswerComesFirst.isAwaited();
    const { requestId: request_id, room } = asked;
    VoiceTrace.event('floor.press_sent', { request_id, room });
    const answering = requests.socketRequestWithTimeout(
      'user-pushed-ptt-button',
      payloadOf(request, 'press'),
      // An acknowledgement that says nothing grants nothing.
      (answer) => answer !== null && this.answered(request, answer),
    );
    // Whatever else follows from the press comes after the request: a slow phone takes milliseconds over it.
    this.emitFloorState(PttFloorControlState.requesting(asked));
    void microphone.ensureVoiceCaptureReady();
    if (!(await answering)) this.answered(request, noAnswer);
  }

  private answered(request: FloorRequest, answer: unknown): void {
    const { generations, stay, session } = this;
    const { requestId: request_id } = request.asked;
    const timed_out = answer === noAnswer;
    const said = timed_out ? null : textForm(answer);
    VoiceTrace.event('floor.press_answered', { request_id, timed_out, answer: said });
    const floor = floorAfterPress(answer, request.asked);
    const isGranted = floor.status === 'granted';
    if (isGranted) request.floorId = textForm(readObject(answer)?.floor_id).trim() || null;
    if (isGranted)
      this.line.mayHold = this.line.mayHold.slice(Math.max(this.line.mayHold.indexOf(request), 0));
    else if (!timed_out) this.line.mayHold = this.line.mayHold.filter((one) => one !== request);
    // Once they have read what became of it, they read again who speaks.
    if (!isGranted) stay.add(timer(timeToRead).subscribe(() => void stay.sync.syncChannelState()));

    const does = generations.whatTheAnswerMayDo(isGranted, request.generation);
    if (does !== 'actOnIt') {
      const { generation: pressed_in } = request;
      const fields = { request_id, pressed_in, current: generations.current, answer: floor.status, does };
      VoiceTrace.event('floor.press_answered_after_stop', fields);
      if (does === 'giveItBack') this.grantedTooLate(request, answer);
      return;
    }
    // The service may have granted the floor without being heard: it is still given back, and a later answer too.
    if (timed_out) {
      generations.pressed();
      this.failedAt = performance.now();
    } else if (!isGranted) this.request = null;
    stay.floorEvents.floorEventIsCurrent(answer);
    if (needsTheChannel(answer)) this.comeBackToTheChannel(answer);
    if (isGranted) stay.microphone.startRecord();
    else stay.microphone.stopRecord();
    this.emitFloorState(floor);
    TheAnswerComesFirst.isThere();
    session.metrics.latency.recordElapsed('press', request.since, isGranted);
    if (isGranted) return;
    const reason = floor.reasonCode ?? floor.status;
    if (!timed_out) VoiceTrace.event('floor.press_refused', { request_id, reason });
    this.noteRefusal(reason);
  }

  /** The late grant took the floor from whoever spoke, and nobody else tells that it is free again. */
  private grantedTooLate(request: FloorRequest, answer: unknown): void {
    void this.giveBack(request);
    const { currentFloorState: floor } = this.state;
    const didSomebodySpeak = !floor.local && PttFloorControlState.isTaken(floor);
    if (didSomebodySpeak && this.stay.floorEvents.floorEventIsCurrent(answer)) {
      this.emitFloorState(PttFloorControlState.idle);
    }
  }

  private giveBack(request: FloorRequest): Promise<unknown> {
    const payload = payloadOf(request, 'release');
    return this.session.requests.socketRequestResponseWithTimeout('user-released-ptt-button', payload);
  }

  private comeBackToTheChannel(answer: unknown): void {
    const { lifecycle, rebuilding } = this.stay;
    const { phase } = lifecycle;
    VoiceTrace.event('floor.press_needs_the_channel', { error: textForm(readObject(answer)?.error), phase });
    if (lifecycle.isProgressing || phase === 'leaving') return;
    lifecycle.move('recovering', 'press', 'the service says this device is not in the channel');
    rebuilding.rejoinAfterMediaLoss();
  }
}

/** Microseconds, as services expect them. The clock may stand still between two presses. */
function newRequestId(): string {
  lastRequestId = Math.max(lastRequestId + 1, Date.now() * 1000);
  return `floor-${lastRequestId}`;
}

function payloadOf({ asked, floorId }: FloorRequest, action: 'press' | 'release') {
  const { room, name, requestId: request_id } = asked;
  return { room, name, request_id, action, ...(floorId && { floor_id: floorId }) };
}

const needsTheChannel = (answer: unknown): boolean => readObject(answer)?.rejoin_required === true;

function floorAfterPress(answer: unknown, asked: AskedFor): PttFloorControlState {
  if (answer === noAnswer) return PttFloorControlState.refused('timeout', 'floor_press_timeout', asked);
  const floor = PttFloorControlState.fromPressAck(answer, asked);
  // Nobody has the floor of a channel that they are not on.
  if (floor.status !== 'granted' || !needsTheChannel(answer)) return floor;
  return PttFloorControlState.refused('denied', floor.reasonCode ?? 'rejoin_required', asked);
}
