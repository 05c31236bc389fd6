/*
 * Carries out switching, adding, removing and signing out for the "me" tab. Switching and adding
 * are refused during a call, and ask first where leaving would end something on the channel.
 * Accounts that need a new proof, and new ones, go through one shared path to the sign-in pages.
 * State is read from services and preferences at the time of each action, and the call check is
 * repeated after a question because things can change while it is open.
 */
import { AccountRepository } from '../../account/AccountRepository.ts';
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { AccountProfileEntity } from '../../account/saved/AccountProfileEntity.ts';
import { SavedLoginStore } from '../../account/saved/SavedLoginStore.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { WhatLeavingEndsNow } from '../../calls/WhatLeavingEndsNow.tsx';
import { WhatSigningOutEndsNow } from '../../calls/WhatSigningOutEndsNow.tsx';
import { whatLeavingEnds } from '../../calls/whatLeavingEnds.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { confirmSignOut } from '../../ui/elements/confirmSignOut.tsx';
import { runWhileHolding } from '../../ui/elements/runWhileHolding.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { nextAccount, ownName, proofPageFor, signOut, switchToAccount } from '../accountActions.ts';

/** What the "me" tab does with accounts, each with its question. The guard follows whoever is in afterwards. */
export const meActions = {
  async switchTo(account: AccountProfileEntity): Promise<void> {
    if (isOnACall()) return;
    // An account that must prove itself again takes the path to the sign-in, which asks its own
    // question about the channel; returning here keeps it from being asked twice.
    const proofPage = proofPageFor(account);
    if (proofPage) return goToTheSignIn(proofPage);
    // The question is skipped when leaving would end nothing.
    if (whatLeavingEnds(ownChannel(), '') && !(await confirmLeavingTheChannel())) return;
    // A failed switch ends in a message naming the account, so the caller gets no rejection from
    // it.
    try {
      await runWhileHolding(t('notice.switchingAccount'), () => switchToAccount(prefs(), account));
    } catch {
      AppNotifications.instance.error(t('me.accounts.switchFailed', { name: account.displayName }));
    }
  },

  add: () => goToTheSignIn('/server_setup?add=1'),

  /** From then on, nobody signs in as them without their password. */
  async remove(account: AccountProfileEntity): Promise<void> {
    // The login can be saved under several addresses of the same account, and each has to be
    // forgotten. This comes before the deletion, so a failure here leaves the account in the list.
    for (const address of AccountProfileEntity.addresses(account)) {
      await getIt.get(SavedLoginStore).forget(address, account.loginEmail ?? '');
    }
    // Compared with the active scope to end an SOS for the account in force and for no other. That
    // happens before the account is deleted.
    const scopeId = CustomerAccountScope.scopeId(account.id, account.serverId);
    // Nobody comes back to it to end an SOS.
    if (scopeId === CustomerAccountScope.activeScopeId(prefs())) getIt.get(SocketBloc).userSosEnd();
    await getIt.get(AccountRepository).deleteAccount(account.id, account.serverId);
  },

  async logout(): Promise<void> {
    const store = prefs();
    // Looked up before the question, because its wording depends on whether another account takes
    // over.
    const movesOn = (await nextAccount(store)) !== null;
    // Passed as a component, so it can change while the question is open, for example when a call
    // begins.
    const warning = <WhatSigningOutEndsNow channel={ownChannel()} />;
    if (await confirmSignOut(ownName(store), movesOn, warning)) {
      await runWhileHolding(t('me.signOut.holding'), () => signOut(store));
    }
  },
};

/** Nothing takes the account from under a call, and the sign-in has no bar that would show it. */
function isOnACall(): boolean {
  // The check also tells the person why nothing happens, so callers can simply return.
  const isBusy = !ActiveCallGuard.instance.canStartCall;
  if (isBusy) AppNotifications.instance.warning(t('call.refused.busy'), { waitsForThem: false });
  return isBusy;
}

async function goToTheSignIn(page: string): Promise<void> {
  if (isOnACall()) return;
  const session = getIt.get(SocketBloc);
  // Any state but notOnAChannel counts, so a channel still being joined is asked about as well.
  if (session.channelLink.value !== 'notOnAChannel') {
    if (!(await confirmLeavingTheChannel())) return;
    // The channel is left after the yes and before making way for the sign-in.
    session.leave();
  }
  // Not awaited, so the sign-in page opens without waiting for it.
  void getIt.get(AccountRepository).makeWay();
  await Pages.goTo(page);
}

/**
 * A missing or blank name becomes an empty string, for which the question has a wording without a
 * name.
 */
const ownChannel = (): string => prefs().getStringValue('active_channel_name')?.trim() ?? '';

/** A call may be answered over the question, and goes on. */
async function confirmLeavingTheChannel(): Promise<boolean> {
  const channel = ownChannel();
  const usual = channel ? t('account.leaveChannel', { channel }) : t('account.leaveTheChannel');
  const isSure = await askQuestion({
    title: t('account.leaveChannelTitle'),
    body: <WhatLeavingEndsNow channel={channel} usually={usual} />,
    no: { label: t('action.cancel') },
    yes: { label: t('account.leaveGoOn') },
  });
  // After a cancel the call check isn't reached, so no busy warning appears. After a yes, a call
  // begun meanwhile turns the answer into no.
  return isSure && !isOnACall();
}
