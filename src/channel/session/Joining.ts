import { CustomerErrorClassification } from '../../account/contract/CustomerErrorClassification.ts';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import type { ChannelStay } from './ChannelStay.ts';
import { SessionPart } from './SessionPart.ts';

/** Onto a channel, and off it. What the service answers to a join is taken by `JoinAnswer`. */
export class Joining extends SessionPart {
  /** Ends with the service's acknowledgement. The session stands when `joinedRoom` tells so. */
  async joinRoom(room: string, name: string): Promise<void> {
    const { line, session } = this;
    if (!room.trim() || !name.trim()) return;
    if (!session.notices.allowsCustomerFeature('webrtcPtt')) {
      return this.stay.floor.noteRefusal('feature_policy_denied');
    }
    const stay = this.stayOn(room);
    const { floor, lifecycle, recovery } = stay;
    if (lifecycle.isProgressing) {
      const { phase, joinGeneration: attempt } = lifecycle;
      return VoiceTrace.event('join.already_being_set_up', { room, phase, attempt });
    }
    if (!line.isConnected) {
      floor.noteRefusal('socket_not_connected');
      return recovery.sessionIsMissing('join_without_socket');
    }
    if (stay.state.currentRoom !== null) return;

    const attempt = lifecycle.beginAttempt('joinRoom', `asked to join ${room}`);
    const said = await session.requests.socketRequestResponseWithTimeout('ptt-join-request', { room, name });
    // Some services say no more than yes or no.
    const answer = typeof said === 'boolean' ? { ok: said } : readObject(said);
    // The person has gone somewhere else meanwhile, or the connection has and is being made again.
    if (attempt !== lifecycle.joinGeneration) return;
    // Over the same connection, the answer would stay the same.
    if (CustomerErrorClassification.meaningOf(textForm(answer?.error)).about === 'theAdmission') {
      lifecycle.move('failed', 'joinRoom', 'it takes another admission');
      const why = 'channel_permit_mismatch';
      floor.emitFloorState(PttFloorControlState.reconnecting(name, why, room));
      await stay.rebuilding.rebuildAfterAdmissionMismatch();
    } else if (answer ? answer.ok !== false : lifecycle.phase !== 'admissionPending') {
      // An acknowledgement may get lost. When the way in has been told, that says as much.
      session.notices.recordAuditAction({
        category: 'pttJoin',
        outcome: 'succeeded',
        channelScopePresent: true,
      });
    } else {
      lifecycle.move('failed', 'joinRoom', answer ? 'refused' : 'no answer');
      floor.noteRefusal('ptt_join_ack_failed');
      recovery.sessionIsMissing('join_not_acknowledged');
    }
  }

  /** The connection stays: it brings the news of the account, and the way back to this channel. */
  leaveChannel(): void {
    const { session, line } = this;
    // An attempt to make one may hang, and the next channel would wait for it.
    if (!line.isConnected) session.connection.drop();
    session.comeOff({ isTheirWish: true });
    void AudioRouteController.instance.leaveChannelAudio();
    AudioPlayerHelper.setInVoiceSession(false);
    this.tellThatTheyLeft();
    session.events.closed.next();
  }

  tellThatTheyLeft(): void {
    void this.session.requests.socketRequestWithTimeout('ptt-leave-channel', {});
  }

  /** The service is not told: it notices, and the next channel needs another admission anyway. */
  closeSocketForSwitch(why = { isTheirWish: true }): void {
    this.session.connection.drop();
    this.session.comeOff(why);
  }

  disconnect(): void {
    const { session } = this;
    this.closeSocketForSwitch();
    session.events.closed.next();
    session.events.disconnected.next();
    session.notices.emitGuardrailNotice('manual_disconnect', 'Connection closed.', {
      always: true,
      isWarning: true,
    });
  }

  /** A session that the phone kept while the app was away. `ensureChannelSession` then makes it whole. */
  restoreJoinedSessionSnapshot(name: string, room: string): void {
    const { line } = this;
    const restored = room.trim() || line.roomName;
    if (!restored || !(name.trim() || line.displayName)) return;
    const { state, floor } = this.stayOn(restored);
    state.currentRoom = null;
    floor.emitFloorState(PttFloorControlState.idle);
  }

  /** A stay has one room: whoever wants to be in another comes off this one first. */
  private stayOn(room: string): ChannelStay {
    const { wantedRoom } = this.state;
    if (wantedRoom !== null && wantedRoom !== room) this.session.comeOff({ isTheirWish: false });
    this.state.wantedRoom = room;
    return this.stay;
  }
}
