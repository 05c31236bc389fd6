/*
 * Collects an activation code, an e-mail address and a new password, and submits them through the
 * shared sign-in panel. The form keeps no state of its own: the inputs are bound to the flow by
 * useFields, and flow.activate() is called without arguments, so it has to find the values in the
 * flow.
 */
import { TextField } from '../../ui/controls/TextField.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PasswordField } from '../PasswordField.tsx';
import { emailInput } from './emailInput.ts';
import type { SignInFlow } from './SignInFlow.ts';
import { SignInPanel } from './SignInPanel.tsx';
import { useFields } from './useFields.ts';

/** The first sign-in with an account that the manager has made. */
export function ActivationForm({ flow }: { flow: SignInFlow }) {
  // field(name) is spread first in each input, so a label or an attribute written after it wins
  // over one of the same name.
  const field = useFields(flow);
  return (
    <SignInPanel
      flow={flow}
      title={t('signIn.haveCode')}
      submit={t('signIn.activate')}
      onSubmit={() => flow.activate()}
    >
      <TextField
        {...field('activationCode')}
        label={t('signIn.code')}
        helper={t('signIn.codeHelper')}
        autoCapitalize="characters"
        autoComplete="one-time-code"
        autoCorrect="off"
        spellCheck={false}
      />
      <TextField
        {...field('email')}
        {...emailInput}
        label={t('signIn.yourEmail')}
        helper={t('signIn.emailFromNowOn')}
      />
      <PasswordField
        {...field('newPassword')}
        label={t('signIn.choosePassword')}
        helper={t('password.rule')}
        autoComplete="new-password"
        enterKeyHint="go"
      />
    </SignInPanel>
  );
}
