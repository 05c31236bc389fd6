import type { Consumer } from 'mediasoup-client/types';
import { merge } from 'rxjs';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { VoicePlayer } from '../../voice/VoicePlayer.ts';
import { SessionPart } from '../session/SessionPart.ts';

/** How the channel is heard: loud, quiet or not at all. */
export class ChannelOutput extends SessionPart {
  /** The person has cut the sound off. */
  channelAudioMuted = false;

  private readonly players = new Map<string, VoicePlayer>();
  private voicesVolume = 1;
  private isHushed = false;

  /** Follows what the person cuts off. */
  start(): void {
    const { session } = this;
    const routes = AudioRouteController.instance;
    this.channelAudioMuted = routes.speakerOutputMuted;
    const cutOff = routes.changes.subscribe(() => {
      if (routes.speakerOutputMuted === this.channelAudioMuted) return;
      this.setChannelAudioMuted(routes.speakerOutputMuted);
      this.publishOwnListenStatus();
    });
    session.add(cutOff);
    const { sosStarted, sosEnded } = session.events;
    session.add(merge(sosStarted, sosEnded).subscribe(() => this.letThrough()));
    routes.voiceHushers.add(this.hushVoices);
    session.add(() => routes.voiceHushers.delete(this.hushVoices));
  }

  configureAudioOutput(): void {
    void AudioRouteController.instance.reapply();
  }

  setChannelAudioMuted(muted: boolean): void {
    this.channelAudioMuted = muted;
    this.letThrough();
    if (!muted) void this.stay.sync.syncChannelState('speaker_restored');
  }

  /** Tells the others whether this person hears the channel, and takes whispers. */
  publishOwnListenStatus(): void {
    const { line, session } = this;
    const { roomName: room, socketId: socket_id, whisperStatus } = line;
    if (!session.notices.allowsCustomerFeature('webrtcPtt') || !room) return;
    void session.requests.socketRequestWithTimeout('ptt-listen-status', {
      room,
      socket_id,
      audio_muted: AudioRouteController.instance.speakerOutputMuted,
      whisper_closed: !whisperStatus,
    });
  }

  /** While the app reads something aloud, the voices are lower. */
  async setVoicesVolume(volume: number): Promise<void> {
    this.voicesVolume = volume;
    for (const player of this.players.values()) player.volume = volume;
  }

  /**
   * During a whisper, only this member or this voice is heard. With `whileThere`, everybody is as long as it doesn't
   * play.
   */
  hearOnly(id: string, { whileThere = false } = {}): void {
    this.state.focusNeedsAVoice = whileThere;
    // With another microphone, a person has another voice.
    this.state.focusedProducers = new Set([id, this.state.whoseIs(id) ?? id]);
    this.letThrough();
  }

  /** After a whisper, everybody is heard again. */
  resumeAllConsumers(): void {
    this.state.focusedProducers = null;
    this.letThrough();
  }

  /** The member with this socket id is not heard, or is again. */
  shutOut(socketId: string, isShutOut: boolean): void {
    const { shutOutMembers } = this.state;
    if (isShutOut === shutOutMembers.has(socketId)) return;
    if (isShutOut) shutOutMembers.add(socketId);
    else shutOutMembers.delete(socketId);
    this.letThrough();
  }

  play({ producerId, track }: Consumer): void {
    this.stopRemoteAudio(producerId);
    this.players.set(producerId, new VoicePlayer(new MediaStream([track]), this.voicesVolume));
    this.letThrough();
  }

  stopRemoteAudio(producerId: string): void {
    this.players.get(producerId)?.stop();
    if (this.players.delete(producerId)) this.letThrough();
  }

  stopAllRemoteAudio(): void {
    for (const producerId of [...this.players.keys()]) this.stopRemoteAudio(producerId);
  }

  private readonly hushVoices = (hush: boolean): void => {
    this.isHushed = hush;
    this.letThrough();
  };

  /** Whoever calls for help is heard whatever whisper there is. */
  private letThrough(): void {
    const { consumers, focusedProducers, focusNeedsAVoice, shutOutMembers } = this.state;
    const isOpen = !this.channelAudioMuted && !this.isHushed;
    const isInFocus = (producerId: string) =>
      [producerId, this.state.whoseIs(producerId) ?? ''].some((id) => focusedProducers?.has(id));
    const isThere = [...consumers.keys()].some(isInFocus);
    const hasFocus = focusedProducers !== null && (isThere || !focusNeedsAVoice);
    for (const [producerId, { track }] of consumers) {
      const speaker = this.state.whoseIs(producerId);
      const isShutOut = speaker !== null && shutOutMembers.has(speaker);
      const isWanted = !isShutOut && (!hasFocus || isInFocus(producerId));
      const isHeard = isOpen && (isWanted || this.state.callsForHelp(speaker));
      track.enabled = isHeard;
      // Before a voice's first packet, Chromium overhears that its track is off.
      this.players.get(producerId)?.letBeHeard(isHeard);
    }
  }
}
