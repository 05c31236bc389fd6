import { volumeKeysControlChannel } from '../host/channels/volumeKeysControlChannel.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { hotkeysRecord } from '../voice/hotkeysRecord.ts';
import { sosKey, talkKey } from './chosenKeys.ts';

const [volumeUp, volumeDown] = [24, 25];

/** A volume key that is the talk or the SOS key changes no volume. */
export const VolumeKeysControl = {
  async apply(): Promise<void> {
    const store = prefs();
    const isChosen = (code: number) => [talkKey, sosKey].some((key) => key.codeInForce(store) === code);
    await volumeKeysControlChannel.setInterceptVolumeKeys({
      ...hotkeysRecord(store),
      volumeUp: isChosen(volumeUp),
      volumeDown: isChosen(volumeDown),
    });
  },

  /** For while a key is being learned: the app hears no volume key that it has not asked for. */
  async interceptBoth(): Promise<void> {
    await volumeKeysControlChannel.setInterceptVolumeKeys({
      ...hotkeysRecord(prefs()),
      volumeUp: true,
      volumeDown: true,
    });
  },
};
