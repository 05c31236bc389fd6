/*
 * Sends a request for an account with a name, an e-mail address and a chosen password. Like the
 * other panels it leaves the values in the flow, and flow.join() takes them from there when the
 * form is submitted.
 */
import { TextField } from '../../ui/controls/TextField.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PasswordField } from '../PasswordField.tsx';
import { emailInput } from './emailInput.ts';
import type { SignInFlow } from './SignInFlow.ts';
import { SignInPanel } from './SignInPanel.tsx';
import { useFields } from './useFields.ts';

/** Asks the manager for an account. */
export function JoinForm({ flow }: { flow: SignInFlow }) {
  // Each input gets its binding from here by name; the props that follow the spread add to it or
  // override it.
  const field = useFields(flow);
  return (
    <SignInPanel
      flow={flow}
      title={t('join.tab')}
      intro={<p>{t('join.whatHappens')}</p>}
      submit={t('join.send')}
      onSubmit={() => flow.join()}
    >
      <TextField {...field('name')} label={t('join.name')} autoComplete="name" />
      <TextField {...field('email')} {...emailInput} label={t('signIn.yourEmail')} />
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
