import { filter } from 'rxjs';
import { NetworkInfoBloc } from '../network/NetworkInfoBloc.ts';
import { getIt } from '../services.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import type { PlainKey } from '../storage/StoredKey.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { ChannelListRepository } from './channels/ChannelListRepository.ts';
import { ChannelsLocalDataSource } from './channels/ChannelsLocalDataSource.ts';
import { PersonPictureStore } from './pictures/PersonPictureStore.ts';
import { MyAccount } from './profile/MyAccount.ts';
import { AppPermissionsController } from './rights/AppPermissionsController.ts';
import { SessionState } from './SessionState.ts';
import { CustomerAuthRemoteDataSource } from './session/CustomerAuthRemoteDataSource.ts';
import { handedToTheAccount } from './session/handedToTheAccount.ts';
import { SessionKeeper } from './session/SessionKeeper.ts';
import type { SubjectStart } from './visit/SubjectStart.ts';

/** Of these texts, each account of the device has a copy of its own. */
const copiedForTheAccount: readonly PlainKey[] = [
  'app_permissions',
  'connected_system',
  'active_restriction',
  'avatar_privacy',
  'display_name',
  'my_handle',
  'my_bio',
  'password_from',
];

export const account: SubjectStart = {
  register(store) {
    getIt.lazySingleton(LocalStore, () => new LocalStore());
    getIt.lazySingleton(
      ChannelsLocalDataSource,
      () => new ChannelsLocalDataSource(getIt.get(LocalStore), store),
    );
    getIt.lazySingleton(
      ChannelListRepository,
      () =>
        new ChannelListRepository(
          getIt.get(ChannelsLocalDataSource),
          getIt.get(CustomerAuthRemoteDataSource),
          store,
        ),
    );
    getIt.factory(NetworkInfoBloc, () => new NetworkInfoBloc());
    handedToTheAccount.fill({ heardOfMe: (me) => MyAccount.instance.heard(store, me) });
  },

  later: { localStore: () => getIt.get(LocalStore).warmUp() },

  accountCame: {
    sessionKeeper(visit, { store }) {
      visit.add(() => SessionKeeper.instance.stop());
      SessionKeeper.instance.start(store);
    },
    /** The phone's unseen page may hear it first, and leads nobody anywhere. */
    passwordIsDue(visit, { store }) {
      const isDue = store.follow('must_change_password', (key) => store.getBoolValue(key));
      visit.add(isDue.pipe(filter(Boolean)).subscribe(() => SessionState.instance.next()));
    },
    accountScope: (_visit, { store }) =>
      CustomerAccountScope.keepActiveAccountInStep(store, copiedForTheAccount),
  },

  cameBack: {
    rights: () => AppPermissionsController.instance.refresh(),
    session: () => SessionKeeper.instance.renewIfDueSoon(),
  },

  async forget(leaving, store) {
    PersonPictureStore.instance.forget(leaving);
    const { wasInForce, elsewhere } = leaving;
    if (!wasInForce) return;
    await Promise.all([
      MyAccount.instance.clear(elsewhere ? null : store),
      // The server says it again to whoever it is true for.
      !elsewhere && store.setBoolValue('must_change_password', false),
    ]);
  },
};
