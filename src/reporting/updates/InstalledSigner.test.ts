/*
 * Checks that the signer is read again until the phone has answered and is then kept for the run,
 * and how a missing, null or malformed history affects the current digests.
 */
import { expect, it, vi } from 'vitest';
import { installedSignerChannel } from '../../host/channels/installedSignerChannel.ts';
import { InstalledSigner } from './InstalledSigner.ts';

vi.mock('../../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));

it('asks a phone that was late to answer again, and one that has answered no more', async () => {
  const digest = 'ab'.repeat(32);
  const read = vi
    .spyOn(installedSignerChannel, 'read')
    .mockResolvedValueOnce({ kind: 'noAnswerYet' })
    .mockResolvedValue({ kind: 'answered', value: { current: [digest] } });
  const reported = async () => (await InstalledSigner.read()).reported;
  expect([await reported(), await reported(), await reported()]).toEqual(['', digest, digest]);
  expect(read).toHaveBeenCalledTimes(2);
});

it('knows the certificate also where the phone gives no earlier ones', () => {
  const current = ['ab'.repeat(32)];
  const read = [{ current }, { current, history: null }, { current, history: 'none' }].map(
    (answer) => InstalledSigner.fromNative(answer).current,
  );
  // A missing or null history counts as empty, but the text 'none' is no list and makes the whole
  // answer unknown, current digest included.
  expect(read).toEqual([current, current, []]);
});
