/*
 * Gathers the start-up work that can wait as named steps, which the caller runs. Building the
 * record starts none of them; each begins when its function is called.
 */
import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { CallWatchService } from '../../calls/CallWatchService.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { ObservationRecorder } from '../../places/ObservationRecorder.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { keepTheAppOffline } from '../keepTheAppOffline.ts';
import { followTheHeadsetForSounds } from './followTheHeadsetForSounds.ts';
import { reportPresence } from './lifecycle.ts';
import { recoverPendingSosCountdown } from './recoverPendingSosCountdown.ts';
import type { Shell } from './Shell.ts';
import { startEach } from './starting.ts';
import { startTheKeys } from './startTheKeys.ts';
import { watchForCalls } from './watchForCalls.ts';

const soundsBeginAfter = 2_000;

/** What can wait until there is something to see, in its order. */
export function deferred(shell: Shell): Record<string, () => unknown> {
  const { store, onScreen } = shell;
  return {
    localStore: () => getIt.get('LocalStore').warmUp(),
    keys: () => startTheKeys(shell),
    headset: followTheHeadsetForSounds,
    // The step itself ends at once. The warm-up comes two seconds later, outside the run that
    // called it, and so goes through a `startEach` of its own.
    sounds: () =>
      setTimeout(
        () => startEach('audio_warmup', { sounds: () => AudioPlayerHelper.warmUp() }),
        soundsBeginAfter,
      ),
    ...(appLifecycle.value === 'resumed' && {
      // Decided once, when the record is built. If the app isn't in front then, these three steps
      // are missing from it and don't come later by themselves.
      presence: () => reportPresence('resumed', 'startup_ready', true),
      onScreen: () => onScreen.keepSaying(),
      telemetry: () => getIt.get('DeviceTelemetryReporter').start(),
    }),
    observations: () => sendKeptObservations(store),
    sosCountdown: () => recoverPendingSosCountdown(shell),
    // The watch for calls begins after `configure` has finished, and not at all if that fails.
    async callWatch() {
      await CallWatchService.configure();
      await watchForCalls(store);
    },
    offline: keepTheAppOffline,
  };
}

/**
 * Observations are sent for the account in force. Without one, nothing is sent.
 */
async function sendKeptObservations(store: SharedPrefsStorageService): Promise<void> {
  const accountId = CustomerAccountScope.activeAccountId(store);
  if (accountId) await ObservationRecorder.flush(store, accountId);
}
