/*
 * Offers the audio sheet in the gallery behind a button, once with a controller on a test phone
 * and once with the app's own instance.
 */
import { Button } from '../ui/controls/Button.tsx';
import type { GalleryPage } from '../ui/gallery/GalleryPage.ts';
import { showAdaptiveModal } from '../ui/layout/modals.ts';
import { AudioControlSheet } from './AudioControlSheet.tsx';
import { AudioRouteController, audioRouteHooks } from './AudioRouteController.ts';
import { noAudioRouteHooks } from './noAudioRouteHooks.fixture.ts';
import { earphones, headset, PhoneInTest } from './PhoneInTest.fixture.ts';

// Filled while the module loads, so the hooks are there before either example can open its sheet.
audioRouteHooks.fill(noAudioRouteHooks);
const phone = new PhoneInTest();
// One Bluetooth name that has to be cut or wrapped, beside an ordinary wired entry.
phone.connected = [headset('Kim’s earbuds with a name that is too long for one line'), earphones];
const onThePhone = new AudioRouteController(phone.channel);

/**
 * The muted state is read when the modal is drawn, so a sheet opened again starts from what the
 * controller holds by then.
 */
const example = (controller: AudioRouteController) => () => (
  <Button
    kind="outlined"
    onClick={() =>
      showAdaptiveModal(
        () => (
          <AudioControlSheet
            controller={controller}
            speakerCut={controller.speakerOutputMuted}
            onSpeakerCutChanged={(isCut) => controller.setSpeakerOutputMuted(isCut)}
          />
        ),
        { maxWidth: 420 },
      )
    }
  >
    Audio
  </Button>
);

export const page: GalleryPage = {
  title: 'AudioControlSheet',
  about: 'Where the sound plays, and what of it is silent.',
  examples: {
    'On a phone': example(onThePhone),
    'In this browser': example(AudioRouteController.instance),
  },
};
