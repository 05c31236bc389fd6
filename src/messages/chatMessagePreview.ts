import { askedForHelp, isCallForHelpText } from './callForHelpText.ts';
import { withEmojiForMarkers } from './emojiMarkers.ts';

/** The text of a message as people read it. It is neither trimmed nor shortened. */
export function chatMessagePreview(text: string): string {
  return isCallForHelpText(text) ? askedForHelp : withEmojiForMarkers(text);
}
