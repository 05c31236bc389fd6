import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { WhisperModel } from '../records/WhisperModel.ts';
import { WhisperStatusModel } from '../records/WhisperStatusModel.ts';
import { noAnswer } from './Requests.ts';
import { StayPart } from './StayPart.ts';

/** One member speaks to another alone. */
export class Whispers extends StayPart {
  /** What this person has begun and not yet ended. */
  private own: { readonly target: string } | null = null;

  /** From the press on. `whisperingTo` tells when the other one hears it. */
  get isWhispering(): boolean {
    return this.own !== null;
  }

  /** The others are told whether this person takes whispers. */
  tellWhetherOpen(): void {
    const { line, session } = this;
    this.mayBeUnwanted();
    // The person has asked for nothing here, so they read of no refusal.
    if (!CustomerFeaturePolicySnapshot.fromPrefs(session.store).allows('whisper')) return;
    const { roomName: room, socketId: socket_id, whisperStatus: status } = line;
    void session.requests.socketRequestWithTimeout('ptt-whisper-status', { room, socket_id, status });
    session.output.publishOwnListenStatus();
  }

  /** From now on this person hears only the other one. */
  pttWhispering(targetSocketId: string): void {
    const target = targetSocketId.trim();
    const { stay, session } = this;
    if (!target || !session.notices.allowsCustomerFeature('whisper')) return;
    // Everybody is to hear that one.
    if (session.sos.isOn)
      return void AppNotifications.instance.error(t('ptt.noWhisperInAnSos'), { waitsForThem: false });
    if (stay.media.whyUnheard)
      return void AppNotifications.instance.error(t('ptt.noVoice'), { waitsForThem: false });
    VoiceTrace.event('whisper.start', { target });
    const own = { target };
    this.own = own;
    // A key or a headset may hold a talk, and what they say now is for one alone.
    void stay.floor.release();
    stay.events.ownWhisper.next();
    this.listen();
    void this.begin(own);
  }

  endPttWhispering(): void {
    if (!this.own && !this.state.whispering) return;
    VoiceTrace.event('whisper.end');
    this.ownWhisperEnded('whisper_end');
    this.tellTheEnd();
  }

  /** Else the other one would hear nobody at all. */
  nobodyHears(why: 'ptt.noMicrophone' | 'ptt.noVoice'): void {
    if (!this.own) return;
    this.endPttWhispering();
    AppNotifications.instance.error(t(why), { waitsForThem: false });
  }

  /** And with it every whisper. The other one hears everybody again, who may not have lost theirs. */
  soundEnds(): void {
    const { state, stay } = this;
    if (state.isWanted) this.nobodyHears('ptt.noVoice');
    this.own = null;
    state.whispering = false;
    state.focusedProducers = null;
    state.shutOutMembers.clear();
    this.publishWhisperingTo(null);
    stay.events.whisperToMe.next(null);
  }

  whisperArrived(payload: unknown): void {
    const { line, stay } = this;
    const whisper = WhisperModel.fromJson(payload);
    if (!whisper) return;
    const socket_id = line.socket?.id ?? null;
    const { socketId: from_socket_id, producerId: producer_id, target } = whisper;
    const for_me = whisperIsAddressedTo(target, socket_id, line.socketId);
    VoiceTrace.event('whisper.received', { from_socket_id, producer_id, for_me, socket_id });
    if (!for_me || this.shutOutIfUnwanted(whisper)) return;
    stay.events.whisperToMe.next(whisper);
    this.listen();
  }

  /** Whoever is blocked in the middle of a whisper is heard no longer, and nobody is once this person takes none. */
  mayBeUnwanted(): void {
    const { value: whisper } = this.stay.events.whisperToMe;
    if (whisper && this.shutOutIfUnwanted(whisper)) this.isNotWhisperedTo();
  }

  /**
   * When an unwanted whisper ends, its last words are still on their way. So its speaker stays shut out until they have
   * the floor, or somebody has whom the service doesn't name.
   */
  somebodySpeaksToAll(socketId: string | null): void {
    const heardAgain = socketId ? [socketId] : [...this.state.shutOutMembers];
    for (const member of heardAgain) this.session.output.shutOut(member, false);
  }

  /** Not every service tells that a whisper from them, or to them, went with them. */
  memberLeft(socketId: string | null): void {
    if (!socketId) return;
    if (this.stay.events.whisperToMe.value?.socketId === socketId) this.isNotWhisperedTo();
    if (this.own?.target === socketId) this.refused();
  }

  /** The service ends this person's own whisper too, when somebody else needs the channel more. */
  whisperWasEnded(payload: unknown): void {
    const json = readObject(payload);
    const whisperer = textForm(json?.socket_id).trim();
    const target = textForm(json?.target).trim();
    const { line, own, stay } = this;
    const socket_id = line.socket?.id ?? null;
    if (whisperer && whisperer === socket_id) {
      const reason = textForm(json?.reason);
      VoiceTrace.event('whisper.ended_by_service', { reason, target });
      // By now, they may whisper to somebody else.
      if (!target || !own || target === own.target) this.serviceEnded('whisper_ended_by_service');
      return;
    }
    // Some services tell everybody of each whisper. This person's id may be another one than at its beginning.
    const isForMe =
      target === stay.events.whisperToMe.value?.target.trim() ||
      whisperIsAddressedTo(target, socket_id, line.socketId);
    if (isForMe || !target) this.isNotWhisperedTo();
  }

  whisperStatusArrived(payload: unknown): void {
    const status = WhisperStatusModel.fromJson(payload);
    if (!status) return;
    const { participants } = this.state;
    // Else this person would talk on to somebody who wants to hear nothing.
    if (!status.status && this.own && status.socketId === this.own.target) this.refused();
    this.stay.events.whisperStatusEvents.next({ status, participants });
  }

  /** What the service says of whispers when it is asked for everything. */
  applyWhisperFromState(answer: unknown): void {
    const json = readObject(answer);
    const [whisperedBy, whisperingTo] = [json?.whispered_by, json?.whispering_to].map((id) =>
      textForm(id).trim(),
    );
    if (this.state.whispering && !whisperingTo) this.serviceEnded('whisper_missing_from_state');
    // Its end got lost, and the other one still hears nobody else.
    if (whisperingTo && !this.own) this.tellTheEnd();
    if (!whisperedBy && this.stay.events.whisperToMe.value) this.isNotWhisperedTo();
  }

  /** The microphone opens once the service has taken the others off: nobody else hears the first instant. */
  private async begin(own: { readonly target: string }): Promise<void> {
    const { line, state, stay, session } = this;
    const { target } = own;
    const isWanted = () => this.own === own;
    await stay.microphone.ensureVoiceCaptureReady();
    if (!isWanted()) return;
    VoiceTrace.event('whisper.announcing', { target });
    const answer = await session.requests.socketRequestResponseWithTimeout('ptt-whispering', {
      room: line.roomName,
      name: line.displayName,
      socket_id: line.socket?.id ?? line.socketId,
      target,
      target_socket_id: target,
      producer_id: state.producer?.id ?? null,
    });
    const timed_out = answer === noAnswer;
    const json = readObject(answer);
    const refused = json?.ok === false;
    const reason = json && textForm(json.reason);
    VoiceTrace.event('whisper.answered', { target, refused, timed_out, reason });
    if (!isWanted()) return;
    if (refused || timed_out) return this.refused();
    state.whispering = true;
    stay.tracing.startFlowSampler();
    stay.microphone.resumeLocalProducer('whisper_start');
    this.publishWhisperingTo(target);
  }

  private refused(): void {
    this.sayThatNobodyHears();
    this.endPttWhispering();
  }

  /** This person may still speak to the other one. */
  private serviceEnded(reason: string): void {
    const { isWhispering } = this;
    this.ownWhisperEnded(reason);
    if (isWhispering) this.sayThatNobodyHears();
  }

  /** Whoever holds the button reads it, however the connection is. */
  private sayThatNobodyHears(): void {
    AppNotifications.instance.warning(t('ptt.whisperRefused'), { whenLocked: true, waitsForThem: false });
  }

  private tellTheEnd(): void {
    const { roomName: room } = this.line;
    void this.session.requests.socketRequestWithTimeout('ptt-end-whispering', { room });
  }

  private ownWhisperEnded(reason: string): void {
    const { state, stay } = this;
    this.own = null;
    state.whispering = false;
    stay.tracing.stopFlowSampler();
    if (!stay.microphone.wantsToBeHeard) stay.microphone.pauseLocalProducer(reason);
    this.publishWhisperingTo(null);
    this.listen();
  }

  private isNotWhisperedTo(): void {
    this.stay.events.whisperToMe.next(null);
    this.listen();
  }

  /** In a whisper only to the other one. Whoever whispers to this person comes before whom they whisper to. */
  private listen(): void {
    const { stay, session, own } = this;
    const whisper = stay.events.whisperToMe.value;
    const voice = whisper?.producerId.trim();
    if (voice) stay.speakers.focusOnProducer(voice);
    else if (whisper) session.output.hearOnly(whisper.socketId, { whileThere: true });
    else if (own) session.output.hearOnly(own.target);
    else session.output.resumeAllConsumers();
  }

  /** Their voice is being received already, as everybody's on the channel is. */
  private shutOutIfUnwanted({ socketId }: WhisperModel): boolean {
    const isUnwanted = !this.line.whisperStatus || this.stay.roster.isBlockedSocket(socketId);
    this.session.output.shutOut(socketId, isUnwanted);
    return isUnwanted;
  }

  private publishWhisperingTo(target: string | null): void {
    const { whisperingTo, ownWhisper } = this.stay.events;
    if (whisperingTo.value !== target) whisperingTo.next(target);
    ownWhisper.next();
  }
}

/** By its id of now, or the one that it had before the last break. */
export function whisperIsAddressedTo(target: string, liveId: string | null, storedId: string): boolean {
  const wanted = target.trim();
  return wanted !== '' && [liveId?.trim(), storedId.trim()].includes(wanted);
}
