/*
 * Holds the text being written and sends it with Enter or the button. The chat judges the text at
 * each drawing, which decides whether the button allows sending and whether the field can be
 * written in. The prepared messages above the field go to the chat directly and leave the draft
 * alone.
 */
import { type KeyboardEvent, useRef, useState } from 'react';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { picksAWord } from '../../ui/picksAWord.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChannelChat } from './ChannelChat.ts';
import styles from './ChannelChatComposer.module.css';
import { ChannelChatPreparedMessages } from './ChannelChatPreparedMessages.tsx';
import { Cli008ChatWorkflowGuard } from './Cli008ChatWorkflowGuard.ts';
import { ComposerSendButton } from './ComposerSendButton.tsx';

const hint = 'Type a message';

export function ChannelChatComposer({ chat }: { chat: ChannelChat }) {
  const [text, setText] = useState('');
  const field = useRef<HTMLTextAreaElement>(null);
  // Also draws the composer anew at each tick, so the decision below is fresh when the wait ends.
  const cooldownLeft = useValue(chat.cooldownLeft);
  const { allowed, code } = chat.decide(text);

  function send() {
    // They may have written on meanwhile.
    const giveBack = () => setText((now) => (now ? `${text}\n${now}` : text));
    // A refused text stays in the field for another try. An accepted one leaves at once, and a
    // failure brings it back through giveBack.
    if (chat.send(text, giveBack)) setText('');
    // A click on the button takes the focus away, so it is put back for the next text.
    field.current?.focus();
  }

  function keyDown(event: KeyboardEvent) {
    // Shift with Enter makes a new line, and an Enter that picks a word of an input method belongs
    // to that method.
    if (event.key !== 'Enter' || event.shiftKey || picksAWord(event)) return;
    // Otherwise the browser would also put a line break into the field.
    event.preventDefault();
    send();
  }

  return (
    <div className={styles.composer}>
      <ChannelChatPreparedMessages chat={chat} />
      <div className={styles.row}>
        <textarea
          ref={field}
          className={styles.field}
          aria-label={hint}
          placeholder={hint}
          rows={1}
          dir={chatTextDirection(text)}
          enterKeyHint="send"
          readOnly={code === 'protected_bot_identity' || code === 'chat_identity_required'}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={keyDown}
        />
        <ComposerSendButton
          allowed={allowed}
          cooldownLeft={cooldownLeft}
          cooldown={Cli008ChatWorkflowGuard.cooldown(chat.partner !== null)}
          onSend={send}
        />
      </div>
    </div>
  );
}
