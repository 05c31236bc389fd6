/*
 * Shows the sheet on which a key is learned by pressing it. open() makes one KeyLearning for the
 * sheet, Sheet draws whichever stage that is in, and its buttons call listen() again or hand the
 * detected event to onSave. The stage picks the icon, the words and the button label from one
 * table, and a refused press adds an alert below them.
 */
import { useState } from 'react';
import CheckIcon from '~icons/material-symbols/check-circle-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import KeyboardIcon from '~icons/material-symbols/keyboard-outline-rounded';
import ListeningIcon from '~icons/material-symbols/radio-button-checked';
import type { HwKeyEvent } from '../../../host/channels/hardwareKeysChannel.ts';
import { inAndroidHost } from '../../../host/inAndroidHost.ts';
import { Button } from '../../../ui/controls/Button.tsx';
import { ModalTitle } from '../../../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../../../ui/layout/modals.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../../ui/useValue.ts';
import { KeyLearning } from './KeyLearning.ts';
import styles from './LearnAPhoneKeySheet.module.css';
import { WhatWasRead } from './WhatWasRead.tsx';

export interface KeyToLearn {
  title: string;
  /** Whether a key has the other job, and what is said to whoever presses it. */
  isTaken: (key: HwKeyEvent) => boolean;
  refusal: string;
  /**
   * Has to reject when the key was not stored: a rejection keeps the sheet open, and anything else
   * closes it.
   */
  onSave: (event: HwKeyEvent) => Promise<void>;
}

export const LearnAPhoneKeySheet = {
  async open(key: KeyToLearn): Promise<void> {
    const learning = new KeyLearning(key.isTaken);
    await showSheetOrDialog((close) => <Sheet {...key} learning={learning} close={close} />, {
      isScrollControlled: true,
    });
    // Runs once the sheet is closed, by its own button or otherwise, so that no key press is
    // caught for a sheet that is gone. When nothing is being listened to, it does nothing.
    learning.stop();
  },
};

const keyboardsKeys = 'a letter, a digit, F1 to F12 or the space bar';

/**
 * Keyed by the stage names of KeyLearningState, so a new stage needs an entry here before Sheet
 * can look it up. Two of the texts depend on the host, as a browser hears the keyboard only.
 */
const stages = {
  ready: {
    Icon: KeyboardIcon,
    listen: 'Start listening',
    words: inAndroidHost
      ? 'Press the button you want to use, once this is listening. Home, Back, Power, and the key the other hotkey uses are ignored.'
      : `Press the key you want to use, once this is listening: ${keyboardsKeys}. The key the other hotkey uses is ignored.`,
  },
  listening: { Icon: ListeningIcon, listen: 'Listening...', words: 'Press the button now.' },
  nothingCame: {
    Icon: InfoIcon,
    listen: 'Try again',
    words: inAndroidHost
      ? 'No button was read. This listens for the keys on the phone itself -- volume, camera, search -- and for a keyboard or remote that sends key presses. A headset button is set on that headset, under its own heading on the Hotkeys page.'
      : `No key was read. A browser hears only the keyboard: ${keyboardsKeys}.`,
  },
  detected: {
    Icon: CheckIcon,
    listen: 'Try another',
    words: 'This is what was read. Save it, or try another.',
  },
};

/**
 * Holds only isSaving itself. The stage belongs to learning, which open() made and also stops, so
 * there is nothing to clean up here on unmounting.
 */
function Sheet({
  title,
  refusal,
  onSave,
  learning,
  close,
}: KeyToLearn & { learning: KeyLearning; close: () => void }) {
  const state = useValue(learning.state);
  const [isSaving, setSaving] = useState(false);
  const { Icon, words, listen } = stages[state.stage];
  // While it listens the start button is busy, and Close can still be used.
  const isListening = state.stage === 'listening';

  // Stores the event and then closes the sheet. On failure the buttons come back and the detected
  // key stays on show, so Save can be tried again without another press of the key. After success
  // isSaving stays true, as the sheet is closing anyway.
  async function save(event: HwKeyEvent): Promise<void> {
    setSaving(true);
    try {
      await onSave(event);
      close();
    } catch {
      setSaving(false);
      AppNotifications.instance.warning('That key could not be saved. Try again.');
    }
  }

  return (
    <div className={styles.sheet}>
      <div className={styles.heading}>
        <span className={styles.sign} data-stage={state.stage}>
          <Icon aria-hidden="true" />
        </span>
        <ModalTitle>{title}</ModalTitle>
      </div>
      <p role="status" data-testid="learn-key-words">
        {words}
      </p>
      {'wasRefused' in state && state.wasRefused && (
        <p role="alert" className={styles.refusal} data-testid="learn-key-refused">
          {refusal}
        </p>
      )}
      {state.stage === 'detected' ? (
        <>
          <WhatWasRead event={state.event} readAt={state.readAt} />
          <div className={styles.actions}>
            <Button
              kind="outlined"
              disabled={isSaving}
              data-testid="learn-key-again"
              onClick={() => learning.listen()}
            >
              {listen}
            </Button>
            <Button busy={isSaving} data-testid="learn-key-save" onClick={() => void save(state.event)}>
              Save
            </Button>
          </div>
        </>
      ) : (
        <div className={styles.actions}>
          <Button kind="outlined" data-testid="learn-key-close" onClick={() => close()}>
            Close
          </Button>
          <Button
            icon={<KeyboardIcon />}
            busy={isListening}
            data-testid="learn-key-listen"
            onClick={() => learning.listen()}
          >
            {listen}
          </Button>
        </div>
      )}
    </div>
  );
}
