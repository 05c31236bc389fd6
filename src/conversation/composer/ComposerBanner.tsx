/*
 * Renders the strip for a reply or an edit: an icon or a stripe, a title, the trimmed text and a
 * button to end it. It keeps no state of its own; the caller picks the wording through kind and
 * does the closing in onClose.
 */
import type { ReactNode } from 'react';
import Close from '~icons/material-symbols/close-rounded';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import styles from './ComposerBanner.module.css';

/**
 * These keys are also the values that the kind prop accepts, so an entry added here widens the
 * prop.
 */
const kinds = {
  reply: { id: 'chat-composer-replying', close: 'Stop replying' },
  edit: { id: 'chat-composer-editing', close: 'Stop editing' },
};

interface ComposerBannerProps {
  kind: keyof typeof kinds;
  /** A stripe stands where there is none. */
  icon?: ReactNode;
  title: string;
  /**
   * May be blank: its paragraph is then left out, so no empty line is drawn.
   */
  text: string;
  onClose: () => void;
}

/** Says which message is being answered or edited. */
export function ComposerBanner({ kind, icon, title, text, onClose }: ComposerBannerProps) {
  return (
    <div className={styles.banner} data-testid={kinds[kind].id}>
      {icon ?? <span className={styles.stripe} />}
      <div className={styles.words} role="status">
        <p className={styles.title}>{title}</p>
        {text.trim() && (
          <p className={styles.text} dir={chatTextDirection(text)}>
            {text.trim()}
          </p>
        )}
      </div>
      <IconButton
        data-testid={`chat-composer-cancel-${kind}`}
        label={kinds[kind].close}
        icon={<Close className={styles.close} aria-hidden="true" />}
        onClick={onClose}
      />
    </div>
  );
}
