/*
 * Offers the ways on from a gate page: one button for each account signed in elsewhere, and one
 * for leaving the server altogether. Each way ends in the EntryFlow that drew the page, which then
 * decides again where to go, except that a failed switch of accounts leads to the sign-in. A
 * waiting setup link takes the second way without any click.
 */
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { SwitchAccountUseCase, SwitchServerUseCase } from '../account/accountUseCases.ts';
import type { AccountProfileEntity } from '../account/saved/AccountProfileEntity.ts';
import { ServerProfileLocalDataSource } from '../account/servers/ServerProfileLocalDataSource.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { runWhileHolding } from '../ui/elements/runWhileHolding.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import type { EntryFlow } from './EntryFlow.ts';
import { setupLinkWaits } from './setupLinkWaits.ts';
import { SignedInAccount } from './signIn/SignedInAccount.ts';

/** A server closes itself only: whoever it keeps out goes on at another one. */
export function WaysPastTheGate({ flow }: { flow: EntryFlow }) {
  const navigate = useNavigate();
  // Both lists are read once, on mount, and don't follow later changes in the stores.
  const [servers] = useState(() => getIt.get(ServerProfileLocalDataSource).getAllServers());
  const [accounts] = useState(() => SignedInAccount.elsewhere(prefs()));
  const linkWaits = useValue(setupLinkWaits);
  // Runs on mount as well as on change, so a link that was waiting before the gate appeared is
  // also acted on.
  useEffect(() => {
    if (linkWaits) void flow.leaveTheServer();
  }, [linkWaits, flow]);

  const goOnAs = async (account: AccountProfileEntity) => {
    const switches = {
      switchServer: getIt.get(SwitchServerUseCase),
      switchAccount: getIt.get(SwitchAccountUseCase),
    };
    const problem = await runWhileHolding(t('notice.switchingAccount'), () =>
      SignedInAccount.goBackTo(account, prefs(), switches),
    );
    // No problem means that the other account is now in force. Its server may have a notice of its
    // own, so the flow starts over with `look` instead of going straight on with `goOn`.
    if (!problem) return flow.look();
    // Their server has to prove itself again first.
    await navigate(`/server_setup?${new URLSearchParams({ add: '1', account: account.id })}`);
  };

  return (
    <>
      {accounts.map((account) => {
        // An account whose server is no longer in the list still gets its button, only without a
        // server name.
        const server = servers.find(({ id }) => id === account.serverId)?.name ?? '';
        return (
          <Button key={account.id} kind="outlined" wide onClick={() => goOnAs(account)}>
            {t('gate.goOnAs', { name: account.displayName, server })}
          </Button>
        );
      })}
      <Button kind="text" wide onClick={() => flow.leaveTheServer()}>
        {t('gate.anotherServer')}
      </Button>
    </>
  );
}
