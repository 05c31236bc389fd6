/*
 * Sets up examples of sends and uploads for the component gallery, without a server. Each example
 * starts from a made-up upload or a set of progress marks, and its buttons only show a notice that
 * names the action.
 */
import { PendingAttachment } from '../../../chat/uploads/PendingAttachment.ts';
import type { GalleryPage } from '../../../ui/gallery/GalleryPage.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import type { PictureProgress } from '../SendOnItsWay.ts';
import { SendOnItsWayCard } from './SendOnItsWayCard.tsx';
import { UploadingBubble } from './UploadingBubble.tsx';

/**
 * Takes the text first and returns the handler, so nothing is shown until a button is pressed.
 */
const says = (what: string) => () => AppNotifications.instance.info(what);

/**
 * The base of all upload examples. Its 800,000 zero bytes exist for their size alone, which the
 * bubble shows or measures progress against.
 */
const report = PendingAttachment.of('send-1', {
  conversation: { scope: 'team' },
  kind: 'file',
  name: 'Avalanche report.pdf',
  file: new Blob([new Uint8Array(800_000)]),
});

/**
 * The changes are laid over a copy of the report, so the examples do not affect one another.
 * Fields that are not named, such as the file name, stay: the video example is still called
 * "Avalanche report.pdf".
 */
const upload = (changes: Partial<PendingAttachment>) => () => (
  <UploadingBubble
    upload={{ ...report, ...changes }}
    width={240}
    onDrop={says('Drops')}
    onRetry={says('Retries')}
  />
);

/**
 * Draws the picture as SVG text, so the page needs no image files. At 400 by 300 it also lets the
 * single card show a box that is not square.
 */
function hillside(hue: number): File {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300">
    <path d="M0 0h400v300H0z" fill="hsl(${hue} 60% 70%)"/><path d="M0 300 160 90l240 210z" fill="#456"/></svg>`;
  return new File([drawing], 'hillside.svg', { type: 'image/svg+xml' });
}

function card(marks: PictureProgress[], caption = '') {
  // The position gives each picture its key and its colour: four marks give the hues 200, 240, 280
  // and 320. No failure is set, so refused pictures count as worth another try.
  const pictures = marks.map((progress, place) => ({
    file: hillside(200 + 40 * place),
    clientKey: '',
    place,
    progress,
  }));
  const send = { pictures, caption };
  return () => (
    <SendOnItsWayCard send={send} width={240} onRetry={says('Retries')} onDiscard={says('Discards')} />
  );
}

export const page: GalleryPage = {
  title: 'Sends on their way',
  about: 'What stands under the newest message until the server has it.',
  examples: {
    'A file': upload({ sentBytes: 300_000 }),
    'A file that did not go': upload({ failure: { error: 'offline' } }),
    'A file that is too large': upload({ failure: { error: 'tooLarge', limitMb: 32, sentMb: 40 } }),
    'A video': upload({ kind: 'video', width: 16, height: 9, preparing: 0.5 }),
    'A picture': card(['going']),
    'An album': card(['arrived', 'going', 'waiting', 'refused'], 'The path above the second hut'),
    'Pictures that did not go': card(['refused', 'refused']),
  },
};
