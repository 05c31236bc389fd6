/*
 * Runs switchSender against a made-up sender that remembers the track and the active flag it was
 * last given, and checks that both follow the producer through quick changes and one refused
 * setting.
 */
import type { Producer } from 'mediasoup-client/types';
import { expect, it, vi } from 'vitest';
import { switchSender } from './switchSender.ts';

it('ends as the producer did, however fast that changes and whatever fails', async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  const sent = { track: 'voice' as string | null, active: true };
  const rtpSender = {
    replaceTrack: async (track: string | null) => {
      await Promise.resolve();
      sent.track = track;
    },
    getParameters: () => ({ encodings: [{ active: true }] }),
    setParameters: vi.fn(async ({ encodings: [encoding] }: { encodings: { active: boolean }[] }) => {
      sent.active = encoding?.active ?? true;
    }),
  };
  const producer = { id: 'mine', track: 'voice', paused: false, closed: false, rtpSender };
  const follow = () => switchSender(producer as unknown as Producer, 'test');

  rtpSender.setParameters.mockRejectedValueOnce(new Error('too early'));
  // Only the first call does the work, as the other two find the producer already being switched.
  // By the time it looks again, paused is true as at the start, so one round is enough.
  const following = [true, false, true].map((paused) => {
    producer.paused = paused;
    return follow();
  });
  await Promise.all(following);
  // The refused setting leaves active at true, yet the track is gone.
  expect(sent).toEqual({ track: null, active: true });

  producer.paused = false;
  await follow();
  expect(sent).toEqual({ track: 'voice', active: true });
  producer.paused = true;
  await follow();
  expect(sent).toEqual({ track: null, active: false });
});
