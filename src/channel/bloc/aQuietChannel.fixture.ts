import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { noSocketRepository } from '../noSocketRepository.fixture.ts';
import { SocketBloc } from './SocketBloc.ts';

/** For tests of what asks how the person's channel stands: they are on none, and nobody calls for help. */
export function aQuietChannel(store: SharedPrefsStorageService): SocketBloc {
  const channel = new SocketBloc(noSocketRepository, store);
  getIt.lazySingleton(SocketBloc, () => channel);
  return channel;
}
