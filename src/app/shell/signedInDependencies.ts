/*
 * Tells the container how to build what the signed-in part of the app needs, from the local store
 * up to the blocs. Almost all of it is registered lazily, so the order of the lines does not
 * matter to the builders, which look up their dependencies when first asked. The socket blocs all
 * receive one and the same repository, and that is how they see the same channel. Lazy singletons
 * are shared across the app, while the two factories give a new object for each request.
 */
import { ChannelListRepository } from '../../account/channels/ChannelListRepository.ts';
import { ChannelsLocalDataSource } from '../../account/channels/ChannelsLocalDataSource.ts';
import { ChannelBloc } from '../../channel/bloc/ChannelBloc.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { MessageBloc } from '../../channel/bloc/MessageBloc.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { GetAllChannelsUseCase } from '../../channel/list/GetAllChannelsUseCase.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { SocketRepositoryImpl } from '../../channel/SocketRepositoryImpl.ts';
import { NetworkInfoBloc } from '../../network/NetworkInfoBloc.ts';
import { ClientAuditActionReporter } from '../../reporting/ClientAuditActionReporter.ts';
import { DeviceTelemetryReporter } from '../../reporting/DeviceTelemetryReporter.ts';
import { getIt } from '../../services.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { LocalStore } from '../../storage/database/LocalStore.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

/** Adds to the container what nobody needs before they are signed in. Called again, it changes nothing. */
export function configureSignedInDependencies(): void {
  // The first registration below doubles as the mark that all of them were made, so 'LocalStore'
  // must be registered nowhere else before this runs.
  if (getIt.has('LocalStore')) return;
  const store = prefs();
  // Looked up as late as the first use. 'CustomerAuthRemoteDataSource' is not registered here and
  // must be in the container by then.
  const remote = () => getIt.get('CustomerAuthRemoteDataSource');

  getIt.lazySingleton('LocalStore', () => new LocalStore());
  getIt.lazySingleton(
    'ChannelsLocalDataSource',
    () => new ChannelsLocalDataSource(getIt.get('LocalStore'), store),
  );
  getIt.lazySingleton(
    'ChannelListRepository',
    () => new ChannelListRepository(getIt.get('ChannelsLocalDataSource'), remote(), store),
  );
  getIt.lazySingleton(
    'GetAllChannelsUseCase',
    () => new GetAllChannelsUseCase(getIt.get('ChannelListRepository')),
  );

  getIt.lazySingleton('LiveStateService', () => new LiveStateService());
  // Takes the shared live state, the same object that ChannelBloc is given below.
  getIt.lazySingleton(
    'SocketService',
    () => new SocketRepositoryImpl(store, remote(), { liveState: getIt.get('LiveStateService') }),
  );
  // A second name for the same object, not a second connection: whoever asks for
  // 'SocketRepository' gets what 'SocketService' gives.
  getIt.lazySingleton('SocketRepository', () => getIt.get('SocketService'));

  // All screens share these: what they hold is true for the whole app.
  getIt.lazySingleton('SocketBloc', () => new SocketBloc(getIt.get('SocketRepository'), store));
  getIt.lazySingleton('MessageBloc', () => new MessageBloc(getIt.get('SocketRepository')));
  getIt.lazySingleton('MapBloc', () => new MapBloc(getIt.get('SocketRepository')));
  getIt.lazySingleton('ParticipantsBloc', () => new ParticipantsBloc(getIt.get('SocketRepository')));
  // One list for the whole app, though it draws on the same use case as the ChannelBloc that each
  // page gets for itself.
  getIt.lazySingleton('ChannelListBloc', () => new ChannelListBloc(getIt.get('GetAllChannelsUseCase')));

  // Each of these belongs to the page that asks for it, and is closed with it.
  getIt.factory(
    'ChannelBloc',
    () => new ChannelBloc(getIt.get('GetAllChannelsUseCase'), getIt.get('LiveStateService')),
  );
  getIt.factory('NetworkInfoBloc', () => new NetworkInfoBloc());

  getIt.lazySingleton('TtsService', () => new TtsService());
  getIt.lazySingleton('ClientAuditActionReporter', () => new ClientAuditActionReporter());
  getIt.lazySingleton('DeviceTelemetryReporter', () => new DeviceTelemetryReporter());
}
