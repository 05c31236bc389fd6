import { textForm } from '../../../network/contractReaders.ts';

/** What a person can do with the one button of a headset: tap, tap twice quickly, hold it down. */
export const gestures = ['one', 'two', 'hold'] as const;
export type Gesture = (typeof gestures)[number];

export const Gesture = {
  fromWire: (value: unknown): Gesture | null => gestures.find((gesture) => gesture === value) ?? null,
};

/** The end of a press may come so many milliseconds after its beginning. */
export const longestPress = 1_500;

/** As the phone names its keys, without the prefix that they all have. */
export const keyNameOf = (value: unknown): string => textForm(value).replace(/^KEYCODE_/, '') || 'unknown';
