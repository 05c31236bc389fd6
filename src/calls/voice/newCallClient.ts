import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { SocketService } from '../../channel/SocketService.ts';
import { sessionHooks } from '../../channel/session/SessionHooks.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';

/** A second connection to the voice service, beside the talk channel's. The account's news come over both. */
export function newCallClient(): SocketService {
  return new SocketService(prefs(), { hooks: sessionHooks.all, liveState: getIt.get(LiveStateService) });
}
