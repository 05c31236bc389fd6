/*
 * Decides whether a message may be read aloud, and speaks it on request. The person's own speech
 * settings are the base, with the scope and the filter replaced for this one call.
 */
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ChatScope } from '../../messages/ChatScope.ts';
import { getIt } from '../../services.ts';
import { ChatSpeech } from '../../speech/chat/ChatSpeech.ts';
import { ChatSpeechMessage } from '../../speech/chat/ChatSpeechMessage.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

export function mayReadAloud({ origin }: ChatMessage): boolean {
  // A system message is turned down before the stored policy is read.
  return origin !== 'system' && CustomerFeaturePolicySnapshot.fromPrefs(prefs()).allows('textToSpeech');
}

/** Because the person asks for it: also their own message, and also while reading aloud is switched off. */
export function readAloud(scope: ChatScope, { mine, sender, body, language }: ChatMessage): void {
  const tts = getIt.get(TtsService);
  // The overrides must come after the spread, or the saved values would win. Where no words come
  // back, the speech service is not called.
  const words = ChatSpeech.whatToSay(
    ChatSpeechMessage.of({ scope, senderName: mine ? '' : sender, text: body }),
    {
      ...tts.settings.chatSpeechSettings,
      autoplayScopes: new Set([scope]),
      messageFilter: 'everyMessage',
    },
  );
  if (words) void tts.speak(words, { language, evenWithReadingOff: true });
}
