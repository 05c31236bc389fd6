/*
 * Asks how many presses the person made, next to the number that the app received, so that the two
 * can be compared. The field starts with the test's target, and its text is the only state: the
 * count is worked out from it at each render. Finishing closes the dialog with that count, and
 * going on with the test closes it with nothing.
 */
import { Input } from '@base-ui/react/input';
import { type SyntheticEvent, useState } from 'react';
import AddIcon from '~icons/material-symbols/add-rounded';
import RemoveIcon from '~icons/material-symbols/remove-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { plainDigits } from '../../ui/controls/plainDigits.ts';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { type CloseModal, showDialog } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { HeadsetTest } from '../runs/HeadsetTest.ts';
import styles from './HowManyDialog.module.css';

const most = 999;

export const HowManyDialog = {
  /** `received` is what the app has counted. Null when the person would rather go on with the test. */
  async ask(test: HeadsetTest, received: number): Promise<number | null> {
    const count = await showDialog<number>(
      (close) => <HowMany test={test} received={received} close={close} />,
      { maxWidth: 400 },
    );
    // Closing without a count gives undefined, which becomes null. A count of 0 is a real answer
    // and passes through, which it would not with a test for truthiness.
    return count ?? null;
  },
};

interface HowManyProps {
  test: HeadsetTest;
  received: number;
  close: CloseModal<number>;
}

function HowMany({ test, received: n, close }: HowManyProps) {
  const [typed, setTyped] = useState(String(test.target ?? ''));
  const isDouble = test.kind === 'doubleTaps';
  const title = t(isDouble ? 'livedebug.howManyDoubleTitle' : 'livedebug.howManyTitle');
  // An empty field counts as 0, so finishing with it reports no presses, and one more makes it 1.
  const count = Number(typed);
  // The buttons stay within 0 and 999: one less at 0 remains 0, and one more at 999 remains 999.
  const step = (by: number) => setTyped(String(Math.min(Math.max(count + by, 0), most)));

  function finish(event: SyntheticEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    close(count);
  }

  return (
    <form className={styles.dialog} onSubmit={finish}>
      <ModalTitle>{title}</ModalTitle>
      <p>{t('livedebug.howManyBody')}</p>
      <strong>{t(isDouble ? 'livedebug.appRaisedSos' : 'livedebug.appReceived', { n })}</strong>
      <div className={styles.number}>
        <IconButton
          label="One less"
          icon={<RemoveIcon />}
          data-testid="headset-check-how-many-less"
          onClick={() => step(-1)}
        />
        <div data-first-focus>
          <Input
            className={styles.field}
            value={typed}
            onValueChange={(text) => setTyped(plainDigits(text).replace(/\D/g, ''))}
            inputMode="numeric"
            autoComplete="off"
            maxLength={9}
            aria-label={title}
            data-testid="headset-check-how-many"
          />
        </div>
        <IconButton
          label="One more"
          icon={<AddIcon />}
          data-testid="headset-check-how-many-more"
          onClick={() => step(1)}
        />
      </div>
      <div className={styles.answers}>
        <Button kind="text" onClick={() => close()}>
          {t('livedebug.keepTesting')}
        </Button>
        <Button type="submit" data-testid="headset-check-how-many-done">
          {t('livedebug.finish')}
        </Button>
      </div>
    </form>
  );
}
