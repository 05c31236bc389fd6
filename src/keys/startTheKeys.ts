import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { Shell } from '../account/visit/Shell.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { shownTab } from '../navigation/shownTab.ts';
import { getIt } from '../services.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { openSOS } from '../talk/sos/openSOS.ts';
import { framePath } from '../ui/pages/PageRoute.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { AccessoryControlService } from './AccessoryControlService.ts';
import { followTheKeyPolicy } from './followTheKeyPolicy.ts';
import { HardwareKeys } from './HardwareKeys.ts';
import { HotkeyController } from './HotkeyController.ts';
import { HotkeysOnThePhone } from './HotkeysOnThePhone.ts';
import { SosHotkey } from './SosHotkey.ts';
import { ShakeController } from './shake/ShakeController.ts';
import { VolumeKeysControl } from './VolumeKeysControl.ts';

const volumeDown = 25;

const isTalkPageOpen = () => Pages.top === framePath && shownTab.value === 'talk';

/** Each part waits for the one before it, but goes on without it if that failed. */
export async function startTheKeys({ store, running, attempt }: Shell): Promise<void> {
  const parts = {
    hardwareKeys: () => HardwareKeys.init(),
    firstTalkKey: () => chooseATalkKey(store),
    talkKey() {
      const hotkeys = new HotkeyController({
        store,
        session: getIt.get(SocketBloc),
        channels: getIt.get(ChannelListBloc).state,
        isTalkPageOpen,
      });
      hotkeys.open();
      running.add(() => hotkeys.close());
    },
    // Before the phone is told of any key: a new policy may come meanwhile.
    keyPolicy: () => running.add(followTheKeyPolicy(store)),
    volumeKeys: () => VolumeKeysControl.apply(),
    sosHotkey: () => running.add(SosHotkey.listen({ store, isTalkPageOpen, openSOS })),
    shake() {
      const detector = new ShakeController(() => {
        // For those alone who have the talk screen. Whoever chose a key for it is always taken at their word.
        if (AppPermissions.of(store).pttTab) void openSOS();
      });
      detector.init();
      running.add(() => detector.dispose());
    },
    accessories: () => AccessoryControlService.instance.init(),
    hotkeysOnThePhone: () => HotkeysOnThePhone.remember(store),
  };
  for (const [name, part] of Object.entries(parts)) {
    if (!running.closed) await attempt('startup_deferred_init', name, part);
  }
}

/** For whoever has never chosen one. */
async function chooseATalkKey(store: SharedPrefsStorageService): Promise<void> {
  if (store.hasKey('hotkey_code')) return;
  await store.setBoolValue('hotkey_enabled', true);
  await store.setIntValue('hotkey_code', volumeDown);
  await store.setIntValue('hotkey_scan', 0);
}
