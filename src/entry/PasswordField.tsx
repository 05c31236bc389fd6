/*
 * Wraps the common text field with a button that switches between dots and readable text, and
 * turns off the keyboard's corrections, which would alter a password.
 */
import { useState } from 'react';
import HideIcon from '~icons/material-symbols/visibility-off-rounded';
import ShowIcon from '~icons/material-symbols/visibility-rounded';
import { IconButton } from '../ui/controls/IconButton.tsx';
import { TextField, type TextFieldProps } from '../ui/controls/TextField.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';

/**
 * `type` and `trailing` are left out because the field sets both itself.
 */
type PasswordFieldProps = Omit<TextFieldProps, 'type' | 'trailing'> & {
  /** Tells password managers which one is meant. */
  autoComplete: 'current-password' | 'new-password';
  canBeShown?: boolean;
};

/** A password that can be looked at while it is typed. */
export function PasswordField({ canBeShown = true, ...props }: PasswordFieldProps) {
  const [wanted, setShown] = useState(false);
  // Setting `canBeShown` to false hides the text at once, even if it was being shown. The wish
  // itself is kept in `wanted`, so the text is readable again if `canBeShown` returns to true.
  const shown = wanted && canBeShown;
  return (
    <TextField
      {...props}
      type={shown ? 'text' : 'password'}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      trailing={
        canBeShown && (
          <IconButton
            label={t(shown ? 'password.hide' : 'password.show')}
            icon={shown ? <HideIcon /> : <ShowIcon />}
            onClick={() => setShown(!shown)}
          />
        )
      }
    />
  );
}
