// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { AttachmentSendError } from '../../../chat/uploads/AttachmentSendError.ts';
import { type ImageSendError, ImageSendOutcome } from '../../../chat/uploads/ImageSendOutcome.ts';
import { PendingAttachment } from '../../../chat/uploads/PendingAttachment.ts';
import { SendOnItsWayCard } from './SendOnItsWayCard.tsx';
import { UploadingBubble } from './UploadingBubble.tsx';

// Takes the rendered card away after each case; otherwise the next one would find the buttons of
// both.
afterEach(cleanup);

/**
 * One refused picture with the given error. Being the only one, it alone decides whether the card
 * regards the send as hopeless.
 */
function picture(error: ImageSendError) {
  const one = { file: new File(['x'], 'a.jpg'), clientKey: '', place: 0, progress: 'refused' } as const;
  const send = { pictures: [{ ...one, failure: ImageSendOutcome.fail(error) }], caption: '' };
  return <SendOnItsWayCard send={send} width={240} onRetry={() => {}} onDiscard={() => {}} />;
}

/**
 * The failure is laid over a fresh upload, as the bubble reads nothing else to learn that it
 * failed.
 */
function upload(kind: 'file' | 'video', error: AttachmentSendError) {
  const outgoing = { conversation: { scope: 'team' }, kind, name: 'Plan', file: new Blob() } as const;
  const failed = { ...PendingAttachment.of('1', outgoing), failure: { error } };
  return <UploadingBubble upload={failed} width={240} onDrop={() => {}} onRetry={() => {}} />;
}

// Each row holds a name, the element to render, the words expected and whether another try is
// offered. The rows cover both components and both outcomes, so a reason that can be retried
// cannot be mixed up unnoticed with one that cannot.
it.each([
  ['a broken picture', picture('badImage'), "That picture couldn't be read. Try a different one.", false],
  ['a picture without a line', picture('network'), 'Not sent', true],
  ['a picture whose answer got lost', picture('unanswered'), 'No answer came', true],
  ['an empty file', upload('file', 'empty'), 'This file is empty.', false],
  [
    'a format that nobody reads',
    upload('video', 'unsupportedType'),
    'This file type is not supported.',
    false,
  ],
  ['a video without a line', upload('video', 'offline'), /^Couldn't reach the server/, true],
])('offers another try for %s only where that can work', (_, failed, words, offersATry) => {
  // Has to come before rendering, because pictures may ask for an object URL as soon as they are
  // drawn. Any fixed text will do, as nothing is loaded from it.
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:');
  render(failed);
  expect(screen.getByText(words)).toBeTruthy();
  // The query returns an empty list where getByRole would throw, so the absence of the button can
  // be checked as well.
  expect(screen.queryAllByRole('button', { name: 'Try again' }).length > 0).toBe(offersATry);
  // A way to get rid of the failed send must exist in every row. The card says "Discard" while a
  // retry is possible and "Remove" when it is hopeless, hence both words.
  expect(screen.getByRole('button', { name: /^(Remove|Discard)$/ })).toBeTruthy();
});
