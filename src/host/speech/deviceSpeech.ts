/*
 * Picks the speech engine: the channel in the Android host, elsewhere a new BrowserSpeech on each
 * call.
 */
import { speechChannel } from '../channels/speechChannel.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { BrowserSpeech } from './BrowserSpeech.ts';
import type { TextToSpeech } from './TextToSpeech.ts';

export function deviceSpeech(): TextToSpeech {
  return inAndroidHost ? speechChannel : new BrowserSpeech();
}
