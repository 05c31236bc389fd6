import { AppNotifications } from './AppNotifications.ts';

const looksLikeNothingAfter = 1000;
const goesWithTheOutcome = 600_000;

/** A slow server must not look like a press that did nothing. */
export async function sayWhileItIsSlow<T>(
  words: string,
  doing: Promise<T>,
  after = looksLikeNothingAfter,
): Promise<T> {
  const toasts = AppNotifications.instance;
  const isSlow = setTimeout(() => toasts.info(words, { duration: goesWithTheOutcome }), after);
  try {
    return await doing;
  } finally {
    clearTimeout(isSlow);
    toasts.takeBack(words);
  }
}
