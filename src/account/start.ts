/*
 * Ties the account's services and background work to the moments of the app's life: registration,
 * later start-up, an account coming, settling, coming back and leaving. Registration only says how
 * services are made and connects two hooks. Work that has to be stopped again is added to the
 * `running` or `visit` it is given. On leaving, what is cleared depends on whether the account was
 * in force and whether it has signed out.
 */
import { timer } from 'rxjs';
import { NetworkInfoBloc } from '../network/NetworkInfoBloc.ts';
import { getIt } from '../services.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { Reserve } from '../storage/Reserve.ts';
import { whatIsKnown } from '../storage/whatIsKnown.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { BootstrapRouteGuard } from './BootstrapRouteGuard.ts';
import { CustomerAccountScope, copiedTexts } from './CustomerAccountScope.ts';
import { ChannelListRepository } from './channels/ChannelListRepository.ts';
import { ChannelsLocalDataSource } from './channels/ChannelsLocalDataSource.ts';
import { PersonPictureStore } from './pictures/PersonPictureStore.ts';
import { AccountChoices } from './profile/AccountChoices.ts';
import { MyAccount } from './profile/MyAccount.ts';
import { knockWhileSilent } from './requests/knockWhileSilent.ts';
import { AppPermissionsController } from './rights/AppPermissionsController.ts';
import { forgetGuests } from './saved/forgetGuests.ts';
import { removeWhatWasReceived } from './saved/removeWhatWasReceived.ts';
import { CustomerAuthRemoteDataSource } from './session/CustomerAuthRemoteDataSource.ts';
import { handedToTheAccount } from './session/handedToTheAccount.ts';
import { SessionKeeper } from './session/SessionKeeper.ts';
import { hasSignedOut } from './visit/AccountLeaving.ts';
import type { SubjectStart } from './visit/SubjectStart.ts';
import { sayWhatWasCutOff } from './visit/sayIfCutOff.ts';

/**
 * Ten minutes, in milliseconds.
 */
const looksAtTheReserveEvery = 600_000;

export const account: SubjectStart = {
  register(store) {
    getIt.lazySingleton(LocalStore, () => new LocalStore());
    getIt.lazySingleton(
      ChannelsLocalDataSource,
      () => new ChannelsLocalDataSource(getIt.get(LocalStore), store),
    );
    // Both parts are looked up when the repository is made, so the remote data source, which is
    // not registered here, must be by then.
    getIt.lazySingleton(
      ChannelListRepository,
      () =>
        new ChannelListRepository(
          getIt.get(ChannelsLocalDataSource),
          getIt.get(CustomerAuthRemoteDataSource),
        ),
    );
    getIt.factory(NetworkInfoBloc, () => new NetworkInfoBloc());
    // Looked up at each call, not now: `isCarried` starts out as null and this method doesn't fill
    // it.
    whatIsKnown.isNeeded = () => handedToTheAccount.all.isCarried();
    handedToTheAccount.fill({ heardOfMe: (me) => MyAccount.instance.heard(store, me) });
  },

  later: {
    localStore: () => getIt.get(LocalStore).warmUp(),
    // The first look comes at once, because the timer starts at 0; the others follow at the
    // interval.
    reserve: ({ running }) => running.add(timer(0, looksAtTheReserveEvery).subscribe(() => Reserve.keep())),
  },

  accountCame: {
    sessionKeeper(visit, { store }) {
      // Added before the start, so the keeper is sure to be stopped with the visit even if
      // starting it throws.
      visit.add(() => SessionKeeper.instance.stop());
      SessionKeeper.instance.start(store);
    },
    /** The browser may clear all that is stored. */
    changesFromOutside(visit, { store }) {
      // Other keys changed elsewhere have no effect here; only the sign-in flag leads to a check.
      const changes = store.changedElsewhere.subscribe((key) => {
        if (key === 'is_user_login') void BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
      });
      visit.add(changes);
    },
    knocks: (visit, { store }) => knockWhileSilent(visit, store),
    accountScope: (_visit, { store }) => CustomerAccountScope.keepActiveAccountInStep(store, copiedTexts),
  },

  accountSettled: {
    whatWasCutOff: sayWhatWasCutOff,
    untoldChoices: (_visit, { store }) => AccountChoices.goOn(store),
  },

  cameBack: {
    rights: () => AppPermissionsController.instance.refresh(),
    session: () => SessionKeeper.instance.renewIfDueSoon(),
  },

  // An account that leaves while another is in force loses its pictures, and what it received if
  // it signed out. The cards on screen stay.
  async forget(leaving, store) {
    // What a card says, or one that still waits, is not for whoever comes next.
    if (leaving.wasInForce) AppNotifications.instance.clear();
    PersonPictureStore.instance.forget(leaving);
    forgetGuests(store);
    if (hasSignedOut(leaving)) await removeWhatWasReceived(store, leaving.scopeId);
    // What follows is kept for the account in force, so clearing it for any other would take it
    // from somebody still signed in.
    if (!leaving.wasInForce) return;
    // The server says again whose password must change.
    await Promise.all([MyAccount.instance.clear(store), store.setBoolValue('must_change_password', false)]);
  },
};
