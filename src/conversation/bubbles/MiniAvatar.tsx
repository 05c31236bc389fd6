/*
 * Draws the face beside a bubble: a plain, untappable sign for a system, which has its own look
 * during an emergency alert, and a button with the person's picture for anybody else.
 */
import CampaignIcon from '~icons/material-symbols/campaign-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { BubbleActions } from './BubbleProps.ts';
import styles from './MiniAvatar.module.css';
import { PersonFace } from './PersonFace.tsx';

/** Stands beside the last bubble of somebody else's run, and leads to their profile. */
export function MiniAvatar({
  message,
  onOpen,
}: {
  message: ChatMessage;
  onOpen: BubbleActions['openPerson'];
}) {
  const { sender: name, origin, hasAvatar, emergencyAlert } = message;
  if (origin === 'system') {
    return (
      <span className={emergencyAlert ? styles.alert : styles.system} data-testid="system-face">
        <CampaignIcon aria-hidden="true" />
      </span>
    );
  }
  // A missing sender becomes 0, and ids below 1 disable the button. The face is still shown, but
  // `onOpen` is never called with a number that belongs to nobody.
  const userId = message.senderId ?? 0;
  return (
    <button
      type="button"
      className={styles.person}
      title={name}
      aria-label={name}
      disabled={userId < 1}
      onClick={() => onOpen(userId)}
    >
      <PersonFace userId={userId} name={name} hasAvatar={hasAvatar} size={30} />
    </button>
  );
}
