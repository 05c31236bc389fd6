import { CorvaneRinger } from '../../host/channels/CorvaneRinger.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { callRingbackChoice, callRingtoneChoice } from './CallRingtoneChoice.ts';
import { Ringing } from './Ringing.ts';
import { ringsAtMost } from './ringsAtMost.ts';
import { isSwitchedOn, SfxCue } from './SfxCue.ts';

const press = new SfxCue('press');
const release = new SfxCue('release');
const notification = new SfxCue('notif');
const message = new SfxCue('message');
const sent = new SfxCue('sent');
const channelChanged = new SfxCue('channel_changed');
const dialTick = new SfxCue('dial_tick', 28);
const alert = new SfxCue('alert', 500);
const whisper = new SfxCue('whisper');
const channelInvite = new SfxCue('ringtones/channel_invite');
const callEnded = new SfxCue('ringtones/call_ended');
const callConnected = new SfxCue('ringtones/two_note');

const previewLasts = 2_000;

const ringtone = new Ringing();
const ringback = new Ringing();

const voice = { inSession: false, inConversation: false, overMedia: false, onHeadset: false };
let noticesAreSilent = false;

/**
 * The app's short sounds, and what rings. Each play returns at once and never fails; what the person has switched off
 * stays silent, and so does everything until the page was touched for the first time.
 */
export const AudioPlayerHelper = {
  /** Makes the sounds ready, so that the first one is not late. */
  async warmUp(): Promise<void> {
    if (!isSwitchedOn([])) return;
    const often = [press, release, notification, message, sent, channelChanged, dialTick, alert];
    await Promise.all(often.map((cue) => cue.load()));
  },

  /** The talk button went down, or came up. */
  playPress: () => press.play(['sound_ptt_hold']),
  playRelease: () => release.play(['sound_ptt_release']),
  hushPttCues(): void {
    press.hush();
    release.hush();
  },

  playNotif: () => playNotice(notification, ['sound_notification']),
  /** A notice that a manager sends to everyone. */
  playBroadcast: () => playNotice(message, ['sound_notification']),
  playHandRaised: () => playNotice(notification, ['sound_hand_raised', 'sound_notification'], 0.45),
  playChannelMessage: () => playNotice(message, ['sound_message_channel', 'sound_message']),
  playPrivateMessage: () => playNotice(message, ['sound_message_private', 'sound_message']),
  playTeamMessage: () => playNotice(message, ['sound_message_team', 'sound_message']),
  playBranchMessage: () => playNotice(message, ['sound_message_branch', 'sound_message']),
  /** Somebody came onto the channel or left it. */
  playChannelPresence: () => playNotice(dialTick, ['sound_channel_presence'], 0.35),
  /** While the person wants no notices, none of these is heard. */
  setNotificationsSilenced(areSilent: boolean): void {
    noticesAreSilent = areSilent;
  },

  playSent: () => sent.play(['sound_sent']),
  playChannelChg: () => channelChanged.play(['sound_channel_change']),
  /** The channel dial moved on by one. */
  playDialTick: () => dialTick.play(['sound_dial_tick', 'sound_channel_change'], 0.5),
  /** Somebody calls for help. */
  playAlert: () => alert.play(['sound_sos_alert']),
  /** An alarm of the branch, which no switch silences. */
  playAlarm: () => alert.play('always'),
  playWhisper: () => whisper.play(['sound_whisper']),
  playChannelInvite: () => channelInvite.play([]),

  /** Somebody calls. Rings until it is stopped, a minute at most. */
  playCallRingtone(ringtoneId?: string): void {
    ring(ringtoneId, ringsAtMost);
  },
  previewCallRingtone(ringtoneId: string): void {
    AudioPlayerHelper.stopCallRingtone();
    ring(ringtoneId, previewLasts);
  },
  stopCallRingtone(): void {
    ringtone.stop();
    void CorvaneRinger.stop();
  },

  /** The others' phones ring. */
  playCallRingback(ringbackId?: string): void {
    ringBack(ringbackId);
  },
  previewCallRingback(ringbackId: string): void {
    const isLatest = ringBack(ringbackId);
    setTimeout(() => isLatest() && ringback.stop(), previewLasts);
  },
  stopCallRingback: () => ringback.stop(),

  playCallConnected(): void {
    ringback.stop();
    callConnected.play(['sound_call_connected']);
  },
  playCallEnded: () => callEnded.play([]),

  normalizedCallRingtone: (stored?: string | null): string => callRingtoneChoice(stored).id,
  normalizedCallRingback: (stored?: string | null): string => callRingbackChoice(stored).id,
  callRingtoneChoice,
  callRingbackChoice,

  /** A channel or a call holds the phone's sound. */
  get isInVoiceSession(): boolean {
    return voice.inSession;
  },
  setInVoiceSession: (isIn: boolean) => follow('inSession', isIn),
  /** The phone is in its mode for calls. */
  setConversationHeld: (isHeld: boolean) => follow('inConversation', isHeld),
  /** The voices come the way of the music. */
  setVoiceOverMedia: (isOver: boolean) => follow('overMedia', isOver),
  /** The sounds go right into somebody's ears. */
  setHeadsetOn: (isOn: boolean) => follow('onHeadset', isOn),
};

function playNotice(cue: SfxCue, switches: readonly PlainKey[], volume?: number): void {
  if (!noticesAreSilent) cue.play(switches, volume);
}

function ring(ringtoneId: string | undefined, atMost: number): void {
  if (!isSwitchedOn(['sound_incoming_call'])) return;
  const { id, asset } = callRingtoneChoice(ringtoneId ?? prefs().getStringValue('call_ringtone'));
  const onThePhone = CorvaneRinger.ring(`corvane_ring_${id}`);
  // Where there is no phone to ring, the page does. A phone that doesn't ring has its reasons.
  const isLatest = ringtone.start(onThePhone.then((rings) => (rings || inAndroidHost ? null : asset)));
  // The phone stops by itself, and by then may ring for a call that another page has raised.
  if (inAndroidHost && atMost === ringsAtMost) return;
  setTimeout(() => isLatest() && AudioPlayerHelper.stopCallRingtone(), atMost);
}

function ringBack(ringbackId?: string): () => boolean {
  if (!isSwitchedOn(['sound_call_ringback'])) return () => false;
  return ringback.start(callRingbackChoice(ringbackId ?? prefs().getStringValue('call_ringback')).asset);
}

/** The sounds go the way of the voices. */
function follow(part: keyof typeof voice, isOn: boolean): void {
  if (voice[part] === isOn) return;
  voice[part] = isOn;
  SfxCue.reopen();
}
