/*
 * Lays out everything around the composer for one thread and passes keyboard events to its writing
 * state. A system thread gets a line of explanation instead. Elsewhere the texts left from another
 * conversation and the composer stay even while writing is closed; the offered messages and the
 * emoji panel need the right to write.
 */
import type { KeyboardEvent } from 'react';
import Robot from '~icons/material-symbols/smart-toy-outline-rounded';
import { isSystemThread } from '../../messages/ConversationId.ts';
import { useKeyboardOpened } from '../../ui/elements/useKeyboardOpened.ts';
import { useBackStop } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { ChatComposer } from './ChatComposer.tsx';
import { EmojiPanel } from './emoji/EmojiPanel.tsx';
import { keepTheFocus } from './keepTheFocus.ts';
import { OfferedMessages } from './prepared/OfferedMessages.tsx';
import styles from './WritingArea.module.css';
import { WrittenForAnother } from './WrittenForAnother.tsx';

/** The prepared messages, the composer and the panel under it. */
export function WritingArea({ thread }: { thread: ChatThread }) {
  const { conversation } = thread.inputs;
  const mayWrite = useValue(thread.mayWrite);
  const { panels, text } = thread.writing;
  const panel = useValue(panels.panel);
  const keyboardHeight = useValue(panels.keyboardHeight);
  useBackStop(() => panels.closeEverything());
  useKeyboardOpened((height) => panels.sawKeyboardHeight(height));

  // Stands below the hooks, since React needs them called in the same order on every render.
  if (isSystemThread(conversation)) {
    return (
      <p className={styles.nobodyThere} data-testid="chat-composer-nobody-there">
        <Robot aria-hidden="true" />
        {thread.writing.whyTheyCannotWrite()}
      </p>
    );
  }

  function keyDown(event: KeyboardEvent) {
    // While an input method is composing, Escape belongs to it and must not cancel a reply or an
    // edit.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    // One press undoes one layer: with the emoji panel open during an edit that was begun over a
    // reply, the first closes the panel, the second ends the edit, the third drops the reply. With
    // nothing left to undo, the key keeps its default.
    if (thread.writing.stepBack()) event.preventDefault();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what happens to the controls in it
    <div className={styles.area} onMouseDown={keepTheFocus} onKeyDown={keyDown}>
      <WrittenForAnother writing={thread.writing} mayWrite={mayWrite} />
      {mayWrite && <OfferedMessages thread={thread} />}
      <ChatComposer thread={thread} />
      {mayWrite && panel === 'emoji' && (
        <EmojiPanel
          height={keyboardHeight}
          onEmoji={(emoji) => text.insert(emoji)}
          onBackspace={() => text.backspace()}
        />
      )}
    </div>
  );
}
