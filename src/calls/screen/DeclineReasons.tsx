/*
 * Draws a menu of reasons, each a button that hands its own text to `onChoose`. That text is the
 * React key, the end of the test id and the value chosen all at once, so no two reasons may be the
 * same. Choosing does nothing else here: sending the reason or closing the menu is left to
 * `onChoose`.
 */
import ReasonIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import menu from '../../ui/elements/showActionMenu.module.css';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './DeclineReasons.module.css';

interface DeclineReasonsProps {
  title?: string;
  reasons: readonly string[];
  /** Each reason's own words follow it. */
  testId?: string;
  onChoose: (reason: string) => void;
}

export function DeclineReasons({
  title = t('call.sayWhy'),
  reasons,
  testId = 'reason',
  onChoose,
}: DeclineReasonsProps) {
  return (
    <div className={menu.menu}>
      <div className={styles.heading}>
        <ModalTitle className={styles.title}>{title}</ModalTitle>
        <p>{t('call.sayWhyHint')}</p>
      </div>
      {reasons.map((reason) => (
        <button
          key={reason}
          type="button"
          className={menu.entry}
          data-testid={`${testId}-${reason}`}
          onClick={() => onChoose(reason)}
        >
          <ReasonIcon aria-hidden="true" />
          {reason}
        </button>
      ))}
    </div>
  );
}
