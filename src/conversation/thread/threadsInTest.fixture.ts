/*
 * Builds an account visit over a faked chat service and hands a test the means to steer it. The
 * test sets `server.says`, opens threads with `open`, and moves the clock to let answers and later
 * requests come. The spies sit on the service's prototype, so they hold for whichever instance the
 * visit uses, and they are undone when the test finishes.
 */
import { onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { ChatFailure } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import '../../ui/texts/homeTexts.ts';
import { ChatThread, type ThreadInputs } from './ChatThread.ts';

/** An account whose history is whatever `server.says`, on a clock that the test moves. */
export async function threadsInTest() {
  const store = await signedInPrefs();
  // Services of an earlier test go first, so that the storage registered next is the one found.
  getIt.clear();
  await getIt.builtNow(SharedPrefsStorageService, async () => store);
  const visit = new AccountVisit({ scopeId: 'harbour-ada', accountId: 'ada', serverId: 'harbour' });
  vi.useFakeTimers();
  onTestFinished(() => {
    visit.end();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  // Read anew at each request: a test may replace it between two polls, with messages or with a
  // failure.
  const server: { says: ChatMessage[] | ChatFailure } = { says: [] };
  const service = CustomerChatService.prototype;
  vi.spyOn(service, 'unreadCounts').mockResolvedValue({ kind: 'offline' });
  const history = vi.spyOn(service, 'history').mockImplementation(async () => {
    const { says } = server;
    // A copy each time, as from a real server: messages that haven't changed still arrive as new
    // objects.
    return Array.isArray(says) ? { kind: 'ok', value: structuredClone(says) } : says;
  });

  function open(inputs: Partial<ThreadInputs> = {}): ChatThread {
    const usual = {
      conversation: { scope: 'team' },
      mayRead: true,
      openPerson() {},
    } as const;
    // What a test passes wins over the usual inputs, key by key.
    const thread = new ChatThread(visit, { ...usual, ...inputs });
    thread.open();
    return thread;
  }
  // Only watched so far: until `everythingIsOld` is called, a request still reaches the real
  // method.
  const window = vi.spyOn(service, 'window');
  /** Whatever is asked for is found there, among old messages. */
  function everythingIsOld() {
    window.mockImplementation(async () => {
      const { says } = server;
      if (!Array.isArray(says)) return says;
      return { kind: 'ok', value: { messages: structuredClone(says), hasNewer: true, foundAskedFor: true } };
    });
  }
  return { visit, server, history, window, everythingIsOld, open };
}

/**
 * No time passes, but promises that are already resolved get to run their callbacks.
 */
export const answered = () => vi.advanceTimersByTimeAsync(0);
export const nextPoll = () => vi.advanceTimersByTimeAsync(5000);
