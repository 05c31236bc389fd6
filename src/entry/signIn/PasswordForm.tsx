/*
 * Signs in with an e-mail address and a password, with the chosen server and the saved accounts
 * above the form and the help for trouble below it. Everything typed or ticked goes to the flow,
 * and flow.signIn() works from there. What the server offers only decides which help is given for
 * a forgotten password.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { Checkbox } from '../../ui/controls/Checkbox.tsx';
import { TextField } from '../../ui/controls/TextField.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { ConnectionCheckButton } from '../connectionCheck/ConnectionCheckButton.tsx';
import { PasswordField } from '../PasswordField.tsx';
import { emailInput } from './emailInput.ts';
import { SavedAccounts } from './SavedAccounts.tsx';
import { ServerLine } from './ServerLine.tsx';
import type { SignInFlow } from './SignInFlow.ts';
import { EntryForm } from './SignInPanel.tsx';
import { tellWhoHelpsWithThePassword } from './tellWhoHelpsWithThePassword.tsx';
import { useFields } from './useFields.ts';

/** For whoever has an account. */
export function PasswordForm({ flow }: { flow: SignInFlow }) {
  // A password that was filled in cannot be made visible here, only one that somebody has typed.
  // The notice decides about the connection check: it is offered after an error, but not after a
  // refusal.
  const { remember, notice, passwordIsFilledIn } = useValue(flow.state);
  // The check goes to the host of the chosen server, not to a typed address, so without a server
  // there is no button for it.
  const server = useValue(flow.server);
  const { passwordsFromWorkplace } = useValue(flow.ways);
  const field = useFields(flow);
  return (
    <>
      <ServerLine flow={flow} />
      <SavedAccounts flow={flow} />
      <EntryForm flow={flow} submit={t('signIn.submit')} onSubmit={() => flow.signIn()}>
        <TextField {...field('email')} {...emailInput} label={t('signIn.email')} />
        <PasswordField
          {...field('password')}
          canBeShown={!passwordIsFilledIn}
          label={t('signIn.password')}
          autoComplete="current-password"
          enterKeyHint="go"
        />
        <Checkbox checked={remember} onCheckedChange={(checked) => flow.setRemember(checked)}>
          {t('signIn.remember')}
        </Checkbox>
      </EntryForm>
      {notice?.kind === 'error' && !notice.isRefusal && server && (
        <ConnectionCheckButton address={server.host} />
      )}
      <Button kind="text" wide onClick={() => tellWhoHelpsWithThePassword(passwordsFromWorkplace)}>
        {t('password.forgot')}
      </Button>
    </>
  );
}
