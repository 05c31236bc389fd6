/*
 * Draws the controlled text field for a server's address and words what is wrong with it. The
 * parent owns both the text and the moment from which problems show. ServerAddress judges the
 * text; this code only hands it the translations.
 */
import Key from '~icons/material-symbols/key-rounded';
import { ServerAddress } from '../../network/ServerAddress.ts';
import { TextField } from '../controls/TextField.tsx';
import { t } from '../texts/PttLocalizations.ts';
import styles from './ServerAddressField.module.css';

interface ServerAddressFieldProps {
  value: string;
  onValueChange: (value: string) => void;
  /** Only then is a wrong address marked: nobody is corrected while still typing the first letters. */
  showProblem: boolean;
}

/**
 * Null means that there is nothing to correct, and the field takes it as no error. `t` serves both
 * for plain texts and for those with values.
 */
export const problemWithServerAddress = (typed: string): string | null =>
  ServerAddress.problemWith(typed, { text: t, format: t });

export function ServerAddressField({ value, onValueChange, showProblem }: ServerAddressFieldProps) {
  return (
    <div className={styles.field}>
      <TextField
        autoCapitalize="none"
        autoComplete="off"
        autoCorrect="off"
        error={showProblem ? problemWithServerAddress(value) : null}
        helper={t('address.helper')}
        hint={t('address.hint')}
        inputMode="url"
        label={t('address.label')}
        leading={<Key aria-hidden="true" />}
        name="address"
        onValueChange={onValueChange}
        spellCheck={false}
        value={value}
      />
    </div>
  );
}
