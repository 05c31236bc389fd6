/*
 * Shows the talk button in its various states, each example being the real SoundRecordingButton
 * with a few props laid over a common free state. Pressing one begins no talk, since the handlers
 * are empty.
 */
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { SoundRecordingButton, type SoundRecordingButtonProps } from './SoundRecordingButton.tsx';

const free: SoundRecordingButtonProps = {
  onPressStart() {},
  onPressEnd() {},
  howItEnded: () => 'ptt.talkHasEnded',
  enabled: true,
  whisperedTo: false,
  blockedBySpeaker: false,
  blockedMessage: null,
  externalActive: false,
  mayCutIn: false,
  cutInHint: '',
  isKeyRefused: false,
};

/**
 * Later props win over those of free. It returns a function, so nothing is drawn until the gallery
 * asks.
 */
const button = (props: Partial<SoundRecordingButtonProps>) => () => (
  <div style={{ display: 'grid', justifyItems: 'center', padding: 24 }}>
    <SoundRecordingButton {...free} {...props} />
  </div>
);

/**
 * TalkSituation.button sets related props together; here they are matched by hand, so
 * blockedBySpeaker goes with enabled false.
 */
export const page: GalleryPage = {
  title: 'Talk button',
  about: 'The talk button. Hold it with a finger, the mouse, Space or Enter.',
  examples: {
    Free: button({}),
    'Somebody talks by a key': button({ externalActive: true }),
    'Blocked by a speaker': button({
      enabled: false,
      blockedBySpeaker: true,
      blockedMessage:
        'Ada Lovelace is speaking. You cannot talk right now. Their team is ranked above yours.',
    }),
    'May cut in': button({
      mayCutIn: true,
      cutInHint:
        'Your rank is higher than Ada Lovelace. You can talk over them, but if it can wait, let them finish.',
    }),
    'Somebody whispers': button({
      enabled: false,
      whisperedTo: true,
      blockedMessage: 'Ada Lovelace is speaking. You cannot talk right now.',
    }),
    'Listen only': button({ enabled: false, blockedMessage: 'You are a listener on this channel' }),
    'In a corner of the map': button({ howMuchRoom: 'aCornerOfAMap' }),
  },
};
