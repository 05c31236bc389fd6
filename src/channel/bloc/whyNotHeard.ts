import type { TextKey } from '../../ui/texts/TextKey.ts';
import type { VoiceWay } from '../sound/VoiceWay.ts';

/** For the talk screen. The notice and the call page take of it what they have room for. */
type Unheard = readonly [
  title: TextKey,
  line: TextKey,
  hint: TextKey,
  look: 'active' | 'blocked' | 'disabled',
];

const opening: Unheard = ['ptt.connecting', 'ptt.connecting', 'ptt.voiceOpeningHint', 'active'];

const reasons: Readonly<Record<VoiceWay, Unheard | null>> = {
  closed: opening,
  opening,
  open: null,
  noMicrophone: ['ptt.floorStatus.noMicrophone', 'ptt.noMicrophone', 'ptt.noMicrophoneHint', 'blocked'],
  refused: ['ptt.floorStatus.noVoice', 'ptt.noVoice', 'ptt.noVoiceHint', 'blocked'],
  blocked: ['ptt.floorStatus.noWay', 'ptt.noWay', 'ptt.noWayHint', 'disabled'],
};

/** Why nobody would hear this person. What is only a matter of a moment counts while they talk. */
export const whyNotHeard = (way: VoiceWay, talks = false): Unheard | null =>
  reasons[way] === opening && !talks ? null : reasons[way];
