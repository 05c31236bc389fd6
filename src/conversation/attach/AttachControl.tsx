/*
 * Draws the composer's attach button and passes a press on to the thread's attaching.
 */
import Attach from '~icons/material-symbols/attach-file-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { useValue } from '../../ui/useValue.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import styles from './AttachControl.module.css';
import { attachmentOptions } from './AttachmentOptions.ts';

/** Where nothing may be attached it is faint, and a press says why. */
export function AttachControl({ thread }: { thread: ChatThread }) {
  const { sending, edit } = useValue(thread.writing.state);
  // A reason found here changes the label and the look but does not disable the button, so that a
  // press can still explain it. Only a running send or an edit disables it.
  const whyNot = thread.attaching.whyNothingMayBeAttached(attachmentOptions(usePermissions()));
  return (
    <IconButton
      className={styles.attach}
      data-testid="chat-composer-attach"
      data-closed={whyNot ? '' : undefined}
      label={whyNot ?? 'Attach'}
      aria-label="Attach"
      icon={<Attach aria-hidden="true" />}
      disabled={sending || edit !== null}
      onClick={() => void thread.attaching.attach()}
    />
  );
}
