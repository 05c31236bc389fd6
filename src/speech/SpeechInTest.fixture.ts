/*
 * Builds a TtsService whose engine, policy, Do Not Disturb and volume are governed or recorded by
 * the plain fields of `here`. The replacements read those fields when they are called, so a test
 * can change one midway and then move the clock with `pass`. The fake timers have to be switched
 * on by the test itself.
 */
import '../ui/texts/homeTexts.ts';
import { vi } from 'vitest';
import { CustomerFeaturePolicySnapshot } from '../account/rights/CustomerFeaturePolicySnapshot.ts';
import { DoNotDisturbView } from '../notifications/DoNotDisturbView.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { OnTheAir } from '../voice/OnTheAir.ts';
import { ChatSpeechMessage } from './chat/ChatSpeechMessage.ts';
import { SpeechOutput } from './engine/SpeechOutput.ts';
import { type TtsOptions, TtsService } from './TtsService.ts';

/**
 * With 0 it still runs timers that are due and lets settled promises carry on.
 */
export const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

/** A service on fake timers, whose every utterance takes a second. */
export function speechInTest(store: SharedPrefsStorageService, options: TtsOptions = {}) {
  const here = {
    air: new OnTheAir(),
    /** Each text that was begun, and "cut" for each stop. */
    heard: [] as string[],
    volumes: [] as number[],
    deleted: new Set<number>(),
    engine: 'works' as 'works' | 'fails' | 'hangs',
    doNotDisturb: {},
    policyAllows: true,
  };
  // Set on the prototype, so it holds for every snapshot, whoever creates it, until the mocks are
  // restored.
  vi.spyOn(CustomerFeaturePolicySnapshot.prototype, 'decision').mockImplementation(() => ({
    allowed: here.policyAllows,
    reason: 'text_to_speech_disabled',
  }));
  const output = new SpeechOutput(store);
  vi.spyOn(output, 'stop').mockImplementation(async () => void here.heard.push('cut'));
  vi.spyOn(output, 'sayOne').mockImplementation(({ text }) => {
    here.heard.push(text);
    if (here.engine === 'fails') return Promise.reject(new Error('no voice'));
    // Under 'hangs' the promise never settles. The engine is looked at when an utterance begins,
    // so a later change does not touch one under way.
    return new Promise((said) => here.engine === 'works' && setTimeout(said, 1000));
  });
  // The test's own options are spread last and win over these.
  const tts = new TtsService(store, {
    output,
    air: here.air,
    setVoicesVolume: async (volume) => void here.volumes.push(volume),
    knowsTakenBack: (id) => here.deleted.has(id),
    readDoNotDisturb: async () => DoNotDisturbView.fromAndroid(here.doNotDisturb),
    ...options,
  });

  // Ids count up from 101, so messages differ unless `more` names an id.
  let lastId = 100;
  return Object.assign(here, {
    tts,
    /** A message in the team's conversation. */
    arrives: (text: string, more: Partial<ChatSpeechMessage> = {}) =>
      tts.speakChatMessage(
        ChatSpeechMessage.of({ scope: 'team', senderName: '', text, id: ++lastId, ...more }),
      ),
  });
}
