import { readObject } from '../../host/readers.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SessionPart } from './SessionPart.ts';

/** Onto a channel, and off it. What the service answers to a join is taken by `JoinAnswer`. */
export class Joining extends SessionPart {
  /** Ends with the service's acknowledgement. The session stands when `joinedRoom` tells so. */
  async joinRoom(room: string, name: string): Promise<void> {
    const { state, session } = this;
    const { lifecycle } = session;
    if (!room.trim() || !name.trim()) return;
    if (!session.notices.allowsCustomerFeature('webrtcPtt')) return this.noteRefusal('feature_policy_denied');
    if (state.joinRequest?.room === room) return;
    if (lifecycle.isProgressing && session.answer.roomBeingSetUp === room) {
      const { phase, joinGeneration: attempt } = lifecycle;
      return VoiceTrace.event('join.already_being_set_up', { room, phase, attempt });
    }
    state.wantedRoom = room;
    if (!state.isConnected) {
      this.noteRefusal('socket_not_connected');
      return session.recovery.sessionIsMissing('join_without_socket');
    }
    if (state.currentRoom === room && state.currentName === name) return;

    const request = { room };
    state.joinRequest = request;
    lifecycle.beginAttempt('joinRoom', `asked to join ${room}`);
    session.answer.roomBeingSetUp = room;
    const answer = readObject(
      await session.requests.socketRequestResponseWithTimeout('ptt-join-request', { room, name }),
    );
    // The person has gone somewhere else meanwhile, or the connection has and is being made again.
    if (state.joinRequest !== request) return;
    state.joinRequest = null;
    if (answer?.error === 'channel_mismatch') {
      lifecycle.move('failed', 'joinRoom', 'the permit is for another channel');
      const why = 'channel_permit_mismatch';
      session.floor.emitFloorState(PttFloorControlState.reconnecting(name, why, room));
      await session.rebuilding.rebuildAfterAdmissionMismatch(room, name);
    } else if (answer ? answer.ok !== false : lifecycle.phase !== 'admissionPending') {
      // An acknowledgement may get lost. When the way in has been told, that says as much.
      session.notices.recordAuditAction({
        category: 'pttJoin',
        outcome: 'succeeded',
        channelScopePresent: true,
      });
    } else {
      lifecycle.move('failed', 'joinRoom', answer ? 'refused' : 'no answer');
      this.noteRefusal('ptt_join_ack_failed');
      session.recovery.sessionIsMissing('join_not_acknowledged');
    }
  }

  /** The connection stays: it brings the news of the account, and the way back to this channel. */
  leaveChannel(): void {
    const { session } = this;
    this.comeOff();
    void AudioRouteController.instance.leaveChannelAudio();
    AudioPlayerHelper.setInVoiceSession(false);
    void session.requests.socketRequestWithTimeout('ptt-leave-channel', {});
    session.events.closed.next();
  }

  /** The service is not told: it notices, and the next channel needs another admission anyway. */
  closeSocketForSwitch(): void {
    this.state.networkRecoveryInFlight = false;
    this.session.connection.drop();
    this.comeOff();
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
    const { state, session } = this;
    const restored = room.trim() || state.roomName;
    if (!restored || !(name.trim() || state.displayName)) return;
    state.mediaRoom = restored;
    state.wantedRoom = restored;
    state.forgetCurrentRoom();
    session.floor.emitFloorState(PttFloorControlState.idle);
  }

  /** Whoever comes back to this channel has to ask for it again. */
  private comeOff(): void {
    const { state, session } = this;
    state.wantedRoom = null;
    session.answer.abandon();
    session.recovery.rejoinSucceeded();
    session.recovery.stopRecoveryWatchdog();
    session.watches.stopWatchingMyLink();
    session.alerts.forgetChannel();
    session.sos.interrupted('leftChannel');
    session.microphone.stopRecord();
    session.media.resetMediaSession();
    session.media.forgetTrouble();
    session.floor.emitFloorState(PttFloorControlState.idle);
    session.location.forgetChannel();
    session.roster.forgetChannel();
    state.forgetCurrentRoom();
  }

  private noteRefusal(reasonCode: string): void {
    this.session.notices.recordAuditAction({
      category: 'pttDenied',
      outcome: 'denied',
      channelScopePresent: true,
      reasonCode,
    });
  }
}
