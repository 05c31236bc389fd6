/*
 * Puts the place cards and the picking sheet on show with sample data. The card examples all
 * spread from one quay and one share, each changing only the fields that its case is about. Taps
 * and choices end in a toast, so nothing goes into a conversation. The sheet stands in a modal
 * whose `close` is passed as `onChosen`, and so the chosen place is what the modal's promise
 * gives.
 */
import type { LivePlace } from '../messages/LivePlace.ts';
import { Button } from '../ui/controls/Button.tsx';
import type { GalleryPage } from '../ui/gallery/GalleryPage.ts';
import { showAdaptiveModal } from '../ui/layout/modals.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { LivePlaceCard } from './cards/LivePlaceCard.tsx';
import { PlaceMapCard } from './cards/PlaceMapCard.tsx';
import type { PlaceToSend } from './sheet/PlacePicker.ts';
import { SendAPlaceSheet } from './sheet/SendAPlaceSheet.tsx';

const say = (what: string) => AppNotifications.instance.info(what);
const quay = { latitude: 60.39, longitude: 5.32 };
/**
 * `movedAt` is fixed when the module loads. The example that has not moved of late therefore works
 * out its own time when it is drawn, 720,000 ms or 12 minutes back.
 */
const share: LivePlace = { ...quay, sharing: true, secondsLeft: 5400, movedAt: new Date(), stopped: false };

async function pick(canShareLive: boolean) {
  // The sheet fills the panel that it stands in, so the wrapper has to give it a height.
  const chosen = await showAdaptiveModal<PlaceToSend>((close) => (
    <div style={{ height: '72dvh' }}>
      <SendAPlaceSheet canSendLocation canShareLive={canShareLive} onChosen={close} />
    </div>
  ));
  // A modal that is closed without a choice has nothing to say. Otherwise a single place at the
  // quay reads "60.3900, 5.3200 for 0 s", and one shared for an hour ends in "3600 s".
  if (chosen) say(`${chosen.latitude.toFixed(4)}, ${chosen.longitude.toFixed(4)} for ${chosen.forSeconds} s`);
}

export const page: GalleryPage = {
  title: 'Places',
  about: 'A place in a conversation, and the sheet that picks one.',
  examples: {
    'A place': () => <PlaceMapCard place={quay} label="Location" onTap={() => say('Opens the place')} />,
    'My live place': () => <LivePlaceCard place={share} mine onStop={() => say('Stops sharing')} />,
    'A live place that has not moved of late': () => (
      <LivePlaceCard place={{ ...share, movedAt: new Date(Date.now() - 720_000) }} mine={false} />
    ),
    'Stopped without a position': () => (
      <LivePlaceCard place={{ ...share, sharing: false, stopped: true, latitude: null }} mine={false} />
    ),
    'Sending one': () => <Button onClick={() => pick(true)}>Send a place</Button>,
    'Without live sharing': () => <Button onClick={() => pick(false)}>Send one place only</Button>,
  },
};
