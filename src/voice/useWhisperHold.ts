import { useLayoutEffect, useState } from 'react';
import { ButtonHold, type ButtonHoldInputs } from './ButtonHold.ts';
import { useHeld } from './useHeld.ts';

type WhisperPress = Pick<ButtonHoldInputs, 'enabled' | 'onPressStart' | 'onPressEnd'>;

/** For a button that whispers to somebody while it is held. No talk of others is in its way. */
export function useWhisperHold(press: WhisperPress) {
  const inputs = {
    ...press,
    whisperedTo: false,
    blockedBySpeaker: false,
    externalActive: false,
  };
  const [hold] = useState(() => new ButtonHold(inputs, 'ui_whisper'));
  useLayoutEffect(() => hold.take(inputs));
  return { hold, held: useHeld(hold) };
}
