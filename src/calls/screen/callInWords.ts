/*
 * Turns what is known of a call into the words on its page. `callStatus` goes from the stage to
 * the ringing and then to the voice, and stops at the first condition that holds, so the order of
 * the checks is their rank. `microphoneLine` and `networkLine` add a sentence or null, and keep
 * silent outside the stage 'up'. Nothing is stored here: time and changes come in with each new
 * situation.
 */
import { whyNotHeard } from '../../channel/bloc/whyNotHeard.ts';
import { hasWebRtc } from '../../channel/sound/hasWebRtc.ts';
import type { VoiceWay } from '../../channel/sound/VoiceWay.ts';
import type { LinkReading } from '../../network/LinkWatch.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { LinkWords } from '../../voice/LinkWords.ts';
import { callClockText } from '../callClockText.ts';
import { type CallStage, isAtItsEnd } from '../callSteps.ts';
import { CallState } from '../records/CallState.ts';
import type { CallLinkState } from '../voice/CallLink.ts';

/**
 * The mood steers more than looks: 'live' brings the quality bars and stops the reading aloud,
 * 'waiting' the spinner, 'trouble' the icon for no signal.
 */
export type CallMood = 'waiting' | 'live' | 'trouble' | 'over';

export interface CallStatus {
  readonly line: string;
  readonly mood: CallMood;
}

/** All that the page's words depend on. */
export interface CallSituation {
  readonly call: CallState;
  readonly stage: CallStage;
  readonly isOutOfTouch: boolean;
  readonly link: CallLinkState;
  readonly reading: Pick<LinkReading, 'connected' | 'quality'>;
  /**
   * In milliseconds.
   */
  readonly elapsed: number;
  readonly muted: boolean;
  readonly missedWhileLocked: boolean;
  readonly voiceWay: VoiceWay;
  readonly theirVoiceIsHere: boolean;
}

/** Whoever has no microphone sends no voice, and hears all the same. */
const theirVoiceTakesAtMost = 5_000;

const waiting = (line: string): CallStatus => ({ line, mood: 'waiting' });
const trouble = (line: string): CallStatus => ({ line, mood: 'trouble' });

export const callTitle = (call: CallState): string => (call.isGroup ? t('call.group') : call.peerName);

export function callStatus(now: CallSituation): CallStatus {
  const { call, stage } = now;
  // Asked before all else, because the link may well have failed by then, and an ended call should
  // not speak of trouble.
  if (isAtItsEnd(stage)) return { line: t('call.status.ended'), mood: 'over' };
  if (stage === 'ringing') return waiting(t('call.status.incoming'));
  // The server may not know yet.
  if (stage === 'answering') return waiting(t('call.status.connecting'));
  if (stage === 'placing') return waiting(t('call.status.calling'));
  // A group call can have the status "answered" while nobody else is on it yet. It then still
  // counts as ringing.
  const isRung = CallState.isRinging(call) || (call.isGroup && !CallState.anybodyIsOn(call));
  if (isRung && now.isOutOfTouch) return trouble(t('call.status.failed'));
  if (isRung) return waiting(call.isGroup ? whoIsRung(call) : t('call.status.calling'));
  return CallState.isAnswered(call) ? statusOfTheVoice(now) : waiting(t('call.status.connecting'));
}

/** Why the person is not heard, though they have not muted. */
export function microphoneLine(now: CallSituation): string | null {
  if (now.stage !== 'up') return null;
  if (!hasWebRtc()) return t('ptt.noWebRtc');
  if (now.missedWhileLocked) return t('call.microphoneMissing');
  // The status says "Reconnecting…" by itself.
  const unheard = now.voiceWay === 'blocked' ? null : whyNotHeard(now.voiceWay);
  // Both entries are keys of texts. With no reason to give, null passes through.
  return unheard && `${t(unheard[1])} ${t(unheard[2])}`;
}

export function networkLine({ call, stage, reading }: CallSituation): string | null {
  if (stage !== 'up') return null;
  // The person's own weak network comes before the other side's. While the reading is not
  // connected, its quality is not used at all.
  if (reading.connected && reading.quality !== 'good') return t(ownNetwork[reading.quality]);
  return !call.isGroup && call.peerLink ? LinkWords.about(shortName(call), call.peerLink) : null;
}

/**
 * Has a key for each quality but 'good', which `networkLine` rules out before it looks here.
 */
const ownNetwork = {
  weak: 'ptt.link.mineWeak',
  bad: 'ptt.link.mineVeryWeak',
  quiet: 'call.status.reconnecting',
} as const;

function statusOfTheVoice(now: CallSituation): CallStatus {
  const { call, link, voiceWay } = now;
  // The link comes before the voice and the other side, since nothing can be said of those without
  // it.
  if (link === 'failed' || !hasWebRtc()) return trouble(t('call.status.failed'));
  if (link === 'reconnecting' || voiceWay === 'blocked') return waiting(t('call.status.reconnecting'));
  // A running clock tells the person to speak.
  const isOpening = voiceWay !== 'open' && !now.muted && microphoneLine(now) === null;
  // 'opening' waits here. 'noMicrophone' goes on to the clock, because `microphoneLine` already
  // gives the reason, and a muted person need not wait for a microphone at all.
  if (link === 'connecting' || isOpening) return waiting(t('call.status.connecting'));
  if (now.isOutOfTouch) return trouble(t('call.status.reconnecting'));
  if (!call.isGroup && call.peerReconnecting) {
    return waiting(t('ptt.link.reconnecting', { name: shortName(call) }));
  }
  // Asked after `peerReconnecting`, so that the more exact reason is named. In a group no single
  // voice is waited for.
  const isTheirsComing = !call.isGroup && !now.theirVoiceIsHere && now.elapsed < theirVoiceTakesAtMost;
  if (isTheirsComing) return waiting(t('call.status.connecting'));
  const clock = callClockText(now.elapsed);
  const line = call.isGroup ? t('call.status.group', { clock, count: call.onCallCount }) : clock;
  return { line, mood: 'live' };
}

/**
 * With nobody counted as ringing, the words go without a number and not with a 0.
 */
function whoIsRung(call: CallState): string {
  const count = CallState.ringingCount(call);
  return count > 0 ? t('call.status.ringingPeople', { count }) : t('call.status.ringing');
}

/**
 * Takes the first two words, so "Mei Ling Chen" becomes "Mei Ling", and a blank name becomes the
 * word for "they". Up to 18 characters stay whole; longer names keep 17 and an ellipsis. Spreading
 * into an array counts code points, so no surrogate pair is cut in half.
 */
function shortName({ peerName }: CallState): string {
  const name = [...(peerName.trim().split(/\s+/).slice(0, 2).join(' ') || t('call.they'))];
  return name.length >= 19 ? `${name.slice(0, 17).join('')}…` : name.join('');
}
