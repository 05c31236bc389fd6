/*
 * Turns the present talk situation into the words and the colour of the floor card. `fromFloor`
 * asks its questions in order of weight and returns at the first that settles the matter: whether
 * they are joined, whether they can hear, what keeps them from talking, and who else speaks. What
 * is left goes to `wordsFor`, which picks a tuple of text keys, and `written` translates it. A
 * call for help, or a speaker that is cut, changes those words just where they would have said
 * that nobody is speaking.
 */
import { whyNotHeard } from '../channel/bloc/whyNotHeard.ts';
import { theyTalk } from '../channel/bloc/whyNotNow.ts';
import { PttFloorControlState, whyGivenUp } from '../channel/PttFloorControlState.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import type { FloorLook } from './button/talkButtonLook.ts';
import type { TalkSituation } from './TalkSituation.ts';

/** Who speaks, and what the person can do now. */
export interface PttFloorStatusViewModel {
  /** One word, where there is no room for more. */
  readonly title: string;
  readonly line: string;
  readonly hint: string;
  /** It has the colour that the talk button has for the same thing. */
  readonly look: FloorLook;
  /** It says whose voice they hear. */
  readonly isAVoice?: boolean;
}

/**
 * Keys and not texts, so that translation waits until `written` runs. `wordsFor` also compares
 * these tuples by identity, so a copy of `available` would not count as `available`.
 */
type Words = readonly [title: TextKey, line: TextKey, hint: TextKey, look: FloorLook];

const disconnected: Words = [
  'ptt.floorStatus.disconnected',
  'ptt.floorStatus.disconnected',
  'ptt.connectFirst',
  'disabled',
];
const connecting: Words = ['ptt.connecting', 'ptt.connecting', 'ptt.connectingHint', 'disabled'];
const muted: Words = ['ptt.floorStatus.muted', 'ptt.localMuted', 'ptt.floorMutedHint', 'disabled'];
const available: Words = [
  'ptt.floorStatus.available',
  'ptt.nobodySpeaking',
  'ptt.floorAvailableHint',
  'idle',
];
/**
 * Differs from `available` in its hint alone. The line has the same key, so `fromFloor` can still
 * put a call for help in its place.
 */
const availableAgain: Words = ['ptt.floorStatus.available', 'ptt.nobodySpeaking', 'ptt.tryAgain', 'idle'];
const listening: Words = [
  'ptt.channels.listenOnly',
  'ptt.nobodySpeaking',
  'ptt.listenOnlySubtitle',
  'disabled',
];
const silent: Words = ['ptt.floorStatus.silent', 'ptt.tapToHear', 'ptt.tapToHearHint', 'blocked'];
const alone: Words = ['ptt.floorStatus.local', 'ptt.youAreSpeaking', 'ptt.nobodyElse', 'active'];
const denied: Words = ['ptt.floorStatus.denied', 'ptt.floorDenied', 'ptt.floorDeniedHint', 'blocked'];
const notAllowed: Words = [
  'ptt.floorStatus.denied',
  'ptt.notAllowedToTalk',
  'ptt.notAllowedToTalkHint',
  'blocked',
];

/**
 * A status without an entry, such as idle or released, falls back to `available` in `wordsFor`.
 */
const byStatus: Partial<Record<PttFloorControlState['status'], Words>> = {
  requesting: ['ptt.floorStatus.requesting', 'ptt.requestingFloor', 'ptt.floorRequestHint', 'active'],
  granted: ['ptt.floorStatus.local', 'ptt.youAreSpeaking', 'ptt.floorLive', 'active'],
  busy: ['ptt.floorStatus.busy', 'ptt.floorBusy', 'ptt.floorLive', 'blocked'],
  denied,
  timeout: ['ptt.floorStatus.timeout', 'ptt.floorTimeout', 'ptt.floorTimeoutHint', 'disabled'],
};

export const PttFloorStatusViewModel = {
  fromFloor(now: TalkSituation): PttFloorStatusViewModel {
    const { floor, whyNot } = now;
    if (!now.isJoined) return written(now.isConnecting ? connecting : disconnected);
    // Who speaks is of no use to somebody who can't hear them.
    const unheard = whyNotHeard(now.voiceWay);
    // Of the reasons for hearing nothing, just this one goes before everything below. The others
    // wait for `wordsFor`, which weighs them against the person's own talk and their right to
    // talk.
    if (unheard && now.voiceWay === 'blocked') return written(unheard);
    if (now.isSilent) return written(silent);
    if (whyNot) return whyNot.card();
    // Nothing is in the way: whoever may talk here may cut in.
    if (!floor.local && PttFloorControlState.isTaken(floor)) {
      // An alert can hold the floor without a voice on it. Then the call for help replaces the
      // speaker's line and `isAVoice` is false. Without a text for the call, the line of the card
      // stays.
      const card = theyTalk(floor).card();
      const whoNeedsHelp = PttFloorControlState.isFromAnAlert(floor) && now.callForHelp;
      return {
        ...card,
        line: whoNeedsHelp || card.line,
        isAVoice: !whoNeedsHelp,
        look: now.mayTalk ? 'cutIn' : 'blocked',
      };
    }
    const words = wordsFor(now);
    // The line's key is the test, since `available`, `availableAgain` and `listening` share it.
    // Any other line tells of something that a call for help must not cover.
    if (words[1] !== 'ptt.nobodySpeaking') return written(words);
    const card = written(words);
    // Either the text or false, so that `||` below falls back to the usual words. It takes the
    // line when nobody calls for help, and moves to the hint when somebody does.
    const hearNobody = now.isCut && t('ptt.youHearNobody');
    if (!now.callForHelp) return { ...card, line: hearNobody || card.line };
    if (now.callersCutOff.length > 0) return cutOff(now.callersCutOff);
    // Some services let others speak meanwhile, and whoever calls for help is heard all the same.
    return { ...card, line: now.callForHelp, hint: hearNobody || card.hint };
  },
};

const cutOff = (names: readonly string[]): PttFloorStatusViewModel => ({
  title: t('ptt.floorStatus.noVoice'),
  line: t('ptt.cannotBeHeard', { names }),
  hint: t('ptt.cannotBeHeardHint'),
  look: 'disabled',
});

const written = ([title, line, hint, look]: Words): PttFloorStatusViewModel => ({
  title: t(title),
  line: t(line),
  hint: t(hint),
  look,
});

/**
 * Picks the words for a floor that `fromFloor` found nobody else speaking on. The order matters: a
 * refused right first, then the person's own talk or press, and what holds on a free floor last.
 */
function wordsFor(now: TalkSituation): Words {
  const { floor, isMuted, mayTalk } = now;
  if (PttFloorControlState.refusedTheRightToTalk(floor)) return notAllowed;
  const wasGivenUp = whyGivenUp.has(floor.reasonCode);
  // A listener has no talk to be denied, so their press counts as a free floor and ends at
  // `listening` further down.
  const isAListenersPress = floor.status === 'denied' && !mayTalk;
  const words = wasGivenUp || isAListenersPress ? available : (byStatus[floor.status] ?? available);
  const talks = floor.status === 'granted';
  const unheard = whyNotHeard(now.voiceWay, talks);
  // Their own talk is always worth this warning. On a free floor it goes to those who may talk,
  // and listeners read that they are listeners instead.
  if (unheard && (talks || (words === available && mayTalk))) return unheard;
  if (talks && now.isAlone) return alone;
  if (words !== available) return words;
  if (isMuted) return muted;
  if (!mayTalk) return listening;
  // Said only after a press in vain, since nothing tells when a restriction has run out.
  if (now.isHeldInVain && now.isRestricted) return notAllowed;
  return wasGivenUp || now.isHeldInVain ? availableAgain : available;
}
