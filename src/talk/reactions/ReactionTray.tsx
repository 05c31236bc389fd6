/*
 * Shows one button for each known reaction and one to close, and takes care of the keyboard focus
 * while it is there. It holds no open state: whoever renders it removes it, and a tap on a
 * reaction calls onSend alone, so closing after that is up to the handler, as
 * ChannelReactions.send does.
 */
import { useLayoutEffect, useRef } from 'react';
import CloseIcon from '~icons/material-symbols/close-rounded';
import { type PttReaction, pttReactions } from '../../channel/pttReactions.ts';
import { useBackStop } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './ReactionTray.module.css';

interface ReactionTrayProps {
  onSend: (reaction: PttReaction) => void;
  onClose: () => void;
}

export function ReactionTray({ onSend, onClose }: ReactionTrayProps) {
  useBackStop(() => {
    onClose();
    return true;
  });
  const tray = useRef<HTMLFieldSetElement>(null);
  // With a keyboard, it lies far from the button that opens it.
  useLayoutEffect(() => {
    const { current: opened } = tray;
    // Must be read before the focus moves, or it would be the tray's own button.
    const { activeElement: opener } = document;
    opened?.querySelector('button')?.focus();
    return () => {
      // A layout effect is cleaned up while the tray is still in the page, so the focus can still
      // be found in it. If it has moved elsewhere meanwhile, it stays there.
      if (opened?.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus();
    };
  }, []);

  return (
    <fieldset ref={tray} className={styles.tray} aria-label={t('ptt.reactions.title')}>
      {pttReactions.map((reaction) => (
        <button key={reaction.id} type="button" aria-label={reaction.label} onClick={() => onSend(reaction)}>
          {reaction.emoji}
        </button>
      ))}
      <button type="button" className={styles.close} aria-label={t('ptt.reactions.close')} onClick={onClose}>
        <CloseIcon aria-hidden="true" />
      </button>
    </fieldset>
  );
}
