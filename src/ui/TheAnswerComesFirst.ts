/** Nobody notices that a page stands still for so long. */
const atMostMs = 150;

const waiting = new Set<() => void>();
let limit: ReturnType<typeof setTimeout> | undefined;
let isBeginning = false;

/**
 * On a slow phone, the answer to a press would wait until the page has drawn all that follows from the press. So the
 * drawing waits for the answer, and the button alone shows the press.
 */
export const TheAnswerComesFirst = {
  /** Begins a press. Only then is it known whether there is an answer to wait for. */
  press(begin: () => void): void {
    isBeginning = true;
    try {
      begin();
    } finally {
      isBeginning = false;
      if (limit === undefined) isThere();
    }
  },

  isAwaited(): void {
    limit ??= setTimeout(isThere, atMostMs);
  },

  isThere,

  /** Does it now where no answer is awaited. */
  afterwards(task: () => void): void {
    if (limit === undefined && !isBeginning) task();
    else waiting.add(task);
  },
};

function isNoLongerAwaited(): void {
  clearTimeout(limit);
  limit = undefined;
}

function isThere(): void {
  isNoLongerAwaited();
  const tasks = [...waiting];
  waiting.clear();
  for (const task of tasks) task();
}

// What somebody writes shows at once, or their caret would jump. The rest is drawn only after React has heard of the
// input, or it would put the old text back.
globalThis.window?.addEventListener('input', isNoLongerAwaited, true);
globalThis.window?.addEventListener('input', isThere);
