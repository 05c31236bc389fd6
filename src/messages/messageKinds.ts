import { askedForHelp } from './callForHelpText.ts';
import type { MessageKind } from './contentOf.ts';

interface InWords {
  /** What stands in lists and quotes for a message without words. */
  readonly name: string;
  /**
   * How somebody who isn't in its conversation hears of it: by a toast with its words, which are also read aloud; by
   * one that names it; by one that says only that it came; or not at all.
   */
  readonly told: 'inItsWords' | 'byName' | 'thatItCame' | 'not';
}

export const messageKinds: Record<MessageKind, InWords> = {
  text: { name: '', told: 'inItsWords' },
  image: { name: 'Photo', told: 'thatItCame' },
  video: { name: 'Video', told: 'thatItCame' },
  voice: { name: 'Voice message', told: 'thatItCame' },
  file: { name: 'File', told: 'thatItCame' },
  expired: { name: 'Photo expired', told: 'thatItCame' },
  sos: { name: askedForHelp, told: 'inItsWords' },
  // It has rung. One that was missed is marked on the chat tab, and has a notification if the app was away.
  call: { name: 'Call', told: 'not' },
  contact: { name: 'Contact', told: 'byName' },
  location: { name: 'Location', told: 'byName' },
  live_location: { name: 'Live location', told: 'byName' },
  other: { name: '', told: 'inItsWords' },
};

export const isTold = (kind: MessageKind): boolean => messageKinds[kind].told !== 'not';

/** For what has only the server's word, such as the row of a list. */
export function kindNamed(word: string): MessageKind {
  if (isKind(word)) return word;
  return word === '' ? 'text' : 'other';
}

const isKind = (word: string): word is MessageKind => Object.hasOwn(messageKinds, word);
