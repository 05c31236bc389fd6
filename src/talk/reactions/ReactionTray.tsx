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

  return (
    <fieldset className={styles.tray} aria-label={t('ptt.reactions.title')}>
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
