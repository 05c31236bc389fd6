/*
 * Tells getIt how to build the channel's services, blocs and use case. Each factory fetches what
 * it depends on when it runs, so the order of the registrations here doesn't matter.
 * ChannelListRepository and CustomerAuthRemoteDataSource are needed but not registered here, so
 * getIt has to know them by the time a factory asks. The given store goes to both the repository
 * and SocketBloc.
 */
import { ChannelListRepository } from '../account/channels/ChannelListRepository.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { ChannelBloc } from './bloc/ChannelBloc.ts';
import { ChannelListBloc } from './bloc/ChannelListBloc.ts';
import { MapBloc } from './bloc/MapBloc.ts';
import { MessageBloc } from './bloc/MessageBloc.ts';
import { ParticipantsBloc } from './bloc/ParticipantsBloc.ts';
import { SocketBloc } from './bloc/SocketBloc.ts';
import { GetAllChannelsUseCase } from './list/GetAllChannelsUseCase.ts';
import { LiveStateService } from './live/LiveStateService.ts';
import { SocketRepository } from './SocketRepository.ts';
import { SocketRepositoryImpl } from './SocketRepositoryImpl.ts';
import { sessionHooks } from './session/SessionHooks.ts';

export function registerChannelServices(store: SharedPrefsStorageService): void {
  getIt.lazySingleton(
    GetAllChannelsUseCase,
    () => new GetAllChannelsUseCase(getIt.get(ChannelListRepository)),
  );
  // SocketRepositoryImpl and ChannelBloc both get this one. As a factory it would give each its
  // own, and they would share no state through it.
  getIt.lazySingleton(LiveStateService, () => new LiveStateService());
  // Registered under SocketRepository, so the blocs ask for that and don't depend on the
  // implementation. The hooks are looked up when it is built, not when it is registered.
  getIt.lazySingleton(
    SocketRepository,
    () =>
      new SocketRepositoryImpl(store, getIt.get(CustomerAuthRemoteDataSource), {
        hooks: sessionHooks.all,
        liveState: getIt.get(LiveStateService),
      }),
  );

  // All screens share these: what they hold is true for the whole app.
  getIt.lazySingleton(SocketBloc, () => new SocketBloc(getIt.get(SocketRepository), store));
  getIt.lazySingleton(MessageBloc, () => new MessageBloc(getIt.get(SocketRepository)));
  getIt.lazySingleton(MapBloc, () => new MapBloc(getIt.get(SocketRepository)));
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc(getIt.get(SocketRepository)));
  // The second argument is a function, so the repository is asked for its stored channels when the
  // bloc calls it, not while the bloc is built.
  getIt.lazySingleton(
    ChannelListBloc,
    () =>
      new ChannelListBloc(getIt.get(GetAllChannelsUseCase), () =>
        getIt.get(ChannelListRepository).storedChannels(),
      ),
  );

  // It belongs to the page that asks for it, and is closed with it.
  getIt.factory(
    ChannelBloc,
    () => new ChannelBloc(getIt.get(GetAllChannelsUseCase), getIt.get(LiveStateService)),
  );
}
