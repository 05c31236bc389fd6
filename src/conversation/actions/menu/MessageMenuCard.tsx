/*
 * Draws a message's actions as a vertical menu and reports the one that was pressed. Which actions
 * there are and in what order is settled by the caller; the table here only adds a label and a
 * symbol to each. The card keeps no state and does not close anything itself.
 */
import { Toolbar } from '@base-ui/react/toolbar';
import { Fragment } from 'react';
import Copy from '~icons/material-symbols/content-copy-outline-rounded';
import Delete from '~icons/material-symbols/delete-outline-rounded';
import DoneAll from '~icons/material-symbols/done-all-rounded';
import Download from '~icons/material-symbols/download-rounded';
import Edit from '~icons/material-symbols/edit-outline-rounded';
import Forum from '~icons/material-symbols/forum-outline-rounded';
import Forward from '~icons/material-symbols/forward-rounded';
import Unpin from '~icons/material-symbols/keep-outline-rounded';
import Pin from '~icons/material-symbols/keep-rounded';
import Mood from '~icons/material-symbols/mood-outline-rounded';
import Reply from '~icons/material-symbols/reply-rounded';
import Share from '~icons/material-symbols/share-outline';
import Speaker from '~icons/material-symbols/volume-up-outline-rounded';
import styles from './MessageMenuCard.module.css';
import type { OfferedAction } from './offeredActions.ts';

/**
 * `satisfies` makes the compiler demand a row for every offered action, so a new one cannot be
 * forgotten here, and the exact type of each row is still kept.
 */
const rows = {
  showInChat: { label: 'Show in the conversation', Icon: Forum },
  reply: { label: 'Reply', Icon: Reply },
  copy: { label: 'Copy', Icon: Copy },
  forward: { label: 'Forward', Icon: Forward },
  pin: { label: 'Pin', Icon: Pin },
  unpin: { label: 'Unpin', Icon: Unpin },
  edit: { label: 'Edit', Icon: Edit },
  speak: { label: 'Read it out', Icon: Speaker },
  save: { label: 'Save', Icon: Download },
  share: { label: 'Share', Icon: Share },
  whoReacted: { label: 'Who reacted', Icon: Mood },
  info: { label: 'Message info', Icon: DoneAll },
  delete: { label: 'Delete', Icon: Delete },
} satisfies Record<OfferedAction, unknown>;

interface MessageMenuCardProps {
  actions: readonly OfferedAction[];
  /**
   * Gets the action's name and not its label, so the words can change without touching what is
   * done.
   */
  onPick: (action: OfferedAction) => void;
}

export function MessageMenuCard({ actions, onPick }: MessageMenuCardProps) {
  // The toolbar brings the movement by arrow keys, up and down because of its orientation.
  // `MessageMenu` finds this card by its `menu` role and focuses its first button, so a change of
  // the role breaks the step down from the marks.
  return (
    <Toolbar.Root
      role="menu"
      orientation="vertical"
      aria-label="Actions"
      className={styles.card}
      data-testid="the-card"
    >
      {actions.map((action, index) => {
        // The action is also the React key, so the list must not name one twice.
        const { label, Icon } = rows[action];
        // Deleting is set apart by colour and by a line above it. When it is the only action, its
        // index is 0 and there is nothing to divide it from, so the line is left out.
        const isDanger = action === 'delete';
        return (
          <Fragment key={action}>
            {isDanger && index > 0 && <hr className={styles.divider} />}
            <Toolbar.Button
              role="menuitem"
              className={styles.row}
              data-danger={isDanger || undefined}
              onClick={() => onPick(action)}
            >
              <Icon aria-hidden width={20} height={20} />
              <span>{label}</span>
            </Toolbar.Button>
          </Fragment>
        );
      })}
    </Toolbar.Root>
  );
}
