import { useEffect, useState } from 'react';
import { BehaviorSubject } from 'rxjs';
import MoreIcon from '~icons/material-symbols/chevron-right-rounded';
import HandIcon from '~icons/material-symbols/front-hand-rounded';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { summariseHands } from '../raisedHands.ts';
import styles from './RaisedHandsPanel.module.css';

/** How many are named; the others are behind a tap. */
const named = 2;

/** Who wants to be heard. Nothing while nobody does. */
export function RaisedHandsPanel({ names }: { names: readonly string[] }) {
  const [hands] = useState(() => new BehaviorSubject(names));
  useEffect(() => hands.next(names), [hands, names]);
  // It goes with the channel, and the open list with it.
  useEffect(() => () => hands.next([]), [hands]);
  if (names.length === 0) return null;
  const content = (
    <>
      <span className={styles.hand}>
        <HandIcon aria-hidden="true" />
      </span>
      <span className={styles.words}>
        <span className={styles.who}>{summariseHands(names)}</span>
        <span>
          {names.length > 1 ? t('ptt.hands.waitingMany', { count: names.length }) : t('ptt.hands.waiting')}
        </span>
      </span>
    </>
  );
  if (names.length <= named) {
    return (
      <div className={styles.panel} data-testid="ptt-hands">
        {content}
      </div>
    );
  }
  const showAll = () =>
    showAdaptiveModal((close) => <RaisedHandsSheet hands={hands} onNone={close} />, { maxWidth: 460 });
  return (
    <button type="button" className={styles.panel} onClick={showAll}>
      {content}
      <MoreIcon className={styles.more} aria-hidden="true" />
    </button>
  );
}

interface RaisedHandsSheetProps {
  hands: BehaviorSubject<readonly string[]>;
  onNone: () => void;
}

/** Everybody whose hand is up, until nobody's is. */
function RaisedHandsSheet({ hands, onNone }: RaisedHandsSheetProps) {
  const names = useValue(hands);
  useEffect(() => {
    if (names.length === 0) onNone();
  }, [names, onNone]);
  return (
    <div className={styles.sheet}>
      <ModalTitle>{t('ptt.hands.title')}</ModalTitle>
      <ul>
        {names.map((name, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two people may have the same name
          <li key={place}>{name}</li>
        ))}
      </ul>
    </div>
  );
}
