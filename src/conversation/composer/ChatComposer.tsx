/*
 * Puts together the composer of a thread: a banner for the edit or reply, an error line, and the
 * box with attaching, text, emoji and sending. What is written and its state live in the thread's
 * writing, which this component listens to and calls. Files and spoken messages take another way,
 * through the thread's attaching. Whether one may write is passed down to the field and the send
 * button, and decides if there is an emoji button.
 */
import Edit from '~icons/material-symbols/edit-outline-rounded';
import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import Keyboard from '~icons/material-symbols/keyboard-outline-rounded';
import Smile from '~icons/material-symbols/mood-outline-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { quotedPreview } from '../../messages/QuotedMessage.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { useValue } from '../../ui/useValue.ts';
import { AttachControl } from '../attach/AttachControl.tsx';
import type { ChatThread } from '../thread/ChatThread.ts';
import type { SpokenMessage } from '../voice/VoiceHold.ts';
import styles from './ChatComposer.module.css';
import { ComposerBanner } from './ComposerBanner.tsx';
import { ComposerField } from './ComposerField.tsx';
import { ComposerSend } from './ComposerSend.tsx';

/** The box in which one writes, under what is being answered or edited and what went wrong. */
export function ChatComposer({ thread }: { thread: ChatThread }) {
  const { writing } = thread;
  const mayWrite = useValue(thread.mayWrite);
  const { reply, edit, error, sending } = useValue(writing.state);
  const emojiAreOpen = useValue(writing.panels.panel) === 'emoji';
  // The permissions stand first because a hook has to run at each render, which it would not
  // behind a false mayWrite. Without both rights ComposerSend gets no onSpoken.
  const maySpeak = usePermissions().sendVoice && mayWrite;

  // The kind and the name follow the spread, so they win over fields of the same name in the
  // spoken message. The upload is started but not waited for.
  function sendSpoken(spoken: SpokenMessage) {
    void thread.attaching.startUpload({ ...spoken, kind: 'voice', name: spoken.file.name });
  }

  // The edit is asked first, as in the choice of the banner, so the button cancels the one that is
  // on show.
  function closeBanner() {
    writing.text.takeTheFocusBack();
    if (edit) writing.cancelEdit();
    else writing.cancelReply();
  }

  // An edit hides the banner of a reply, while the error has its own line beside either. The empty
  // data-failed puts the attribute on the box, and undefined leaves it off. The kind of pointer is
  // asked at the click and not at the render, so a mouse connected meanwhile is taken into account
  // when the emoji panel is toggled.
  return (
    <div className={styles.composer}>
      {edit ? (
        <ComposerBanner
          kind="edit"
          icon={<Edit aria-hidden="true" />}
          title="Editing message"
          text={edit.before}
          onClose={closeBanner}
        />
      ) : (
        reply && (
          <ComposerBanner
            kind="reply"
            title={`Replying to ${reply.to.sender}`}
            text={quotedPreview({ ...reply.to, kind: contentOf(reply.to).kind })}
            onClose={closeBanner}
          />
        )
      )}
      {error && (
        <p className={styles.error} role="alert" data-testid="chat-composer-error">
          <ErrorIcon aria-hidden="true" />
          {error}
        </p>
      )}
      <div className={styles.box} data-failed={error ? '' : undefined} data-testid="chat-composer-box">
        <AttachControl thread={thread} />
        <ComposerField
          writing={writing}
          mayWrite={mayWrite}
          onPictures={(pictures) => void thread.attaching.sendPasted(pictures)}
        />
        {mayWrite && (
          <IconButton
            className={styles.emoji}
            data-testid="chat-composer-emoji"
            label="Emoji"
            icon={emojiAreOpen ? <Keyboard aria-hidden="true" /> : <Smile aria-hidden="true" />}
            aria-expanded={emojiAreOpen}
            disabled={sending}
            onClick={() =>
              writing.panels.toggleEmoji(matchMedia('(pointer: fine)').matches ? 'real' : 'onScreen')
            }
          />
        )}
        <ComposerSend writing={writing} mayWrite={mayWrite} onSpoken={maySpeak ? sendSpoken : undefined} />
      </div>
    </div>
  );
}
