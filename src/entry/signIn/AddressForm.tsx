/*
 * Asks for the server's address, with the text and its problem both held by the flow. The
 * connection check below takes the text as it is typed, so it can be run before the address has
 * been confirmed. The saved accounts follow as a shorter way in.
 */
import { ServerAddressField } from '../../ui/elements/ServerAddressField.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { ConnectionCheckButton } from '../connectionCheck/ConnectionCheckButton.tsx';
import { SavedAccounts } from './SavedAccounts.tsx';
import type { SignInFlow } from './SignInFlow.ts';
import { BackToSignIn, EntryForm } from './SignInPanel.tsx';

export function AddressForm({ flow }: { flow: SignInFlow }) {
  const { fields, problems } = useValue(flow.state);
  // Without a server there is no sign-in to go back to, so that button is left out.
  const server = useValue(flow.server);
  return (
    <>
      <EntryForm flow={flow} submit={t('address.next')} onSubmit={() => flow.confirmAddress()}>
        <ServerAddressField
          value={fields.address}
          onValueChange={(address) => flow.set('address', address)}
          showProblem={problems.address !== undefined}
        />
      </EntryForm>
      <ConnectionCheckButton address={fields.address} />
      {server && <BackToSignIn flow={flow} />}
      <SavedAccounts flow={flow} />
    </>
  );
}
