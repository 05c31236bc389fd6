/*
 * Checks that news in two conversations is read aloud only for the one that is not in front.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { readPrivateConversations } from '../../chat/PrivateConversation.ts';
import { conversationInFront } from '../../navigation/chatOnScreen.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { sayWhatLanded } from './sayWhatLanded.ts';

const rowsAt = (at: number) =>
  readPrivateConversations([{ user_id: 2 }, { user_id: 3 }]).map((row) => ({
    ...row,
    lastMessageAt: new Date(at),
  }));

it('leaves the open conversation to read its own messages', async () => {
  const tts = new TtsService(await memoryPrefs());
  const speak = vi.spyOn(tts, 'speakChatMessage').mockResolvedValue(null);
  // Has to be registered before `sayWhatLanded` runs, so that the code under test finds this spied
  // service.
  getIt.lazySingleton(TtsService, () => tts);
  conversationInFront.next({ scope: 'private', peer: 2 });
  // Both are shared by the whole module, so they are put back even if an expectation fails.
  onTestFinished(() => {
    conversationInFront.next(null);
    getIt.clear();
  });
  // Both rows go from 1000 to 2000 and count as new, so only the open conversation can be what
  // keeps peer 2 silent.
  sayWhatLanded(rowsAt(1000), rowsAt(2000));
  expect(speak.mock.calls).toMatchObject([[{ peerId: 3 }]]);
});
