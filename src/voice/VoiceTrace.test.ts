/*
 * Checks what `VoiceTrace` keeps, prints and reads. One test fills the event list and makes both
 * the sink and the encoding fail; the other turns statistics into the five numbers of a flow. The
 * event list and the sink belong to the module, so restoring the mocks resets neither.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { VoiceFlow, VoiceTrace } from './VoiceTrace.ts';

afterEach(() => void vi.restoreAllMocks());

it('keeps the last 300 events, and never fails its caller', () => {
  const line = vi.spyOn(console, 'debug').mockReturnValue();
  const loop: Record<string, unknown> = {};
  // An object that holds itself makes `JSON.stringify` throw, which leads to the short line with
  // `encode_failed`.
  loop.self = loop;
  VoiceTrace.handOnTo(() => {
    throw new Error('full');
  });
  VoiceTrace.event('test.loop', loop);
  VoiceTrace.handOnTo(null);
  expect(line).toHaveBeenCalledWith('corvane.voice {"what":"test.loop","encode_failed":true}');
  // With `test.loop` that makes 301 events, so the oldest is dropped and the list begins with
  // `each: 1`.
  for (let each = 1; each <= 300; each++) VoiceTrace.event('test.event', { each });
  expect(VoiceTrace.recent()).toHaveLength(300);
  expect(VoiceTrace.recent()[0]).toMatchObject({ what: 'test.event', each: 1 });
});

it('reads from statistics what a voice has sent or received', () => {
  const nothing = VoiceTrace.readFlow([]);
  expect(Object.values(nothing)).toEqual([null, null, null, null, null]);
  expect(VoiceFlow.isCarrying(nothing)).toBe(false);

  const flow = VoiceTrace.readFlow(
    new Map<string, unknown>([
      ['1', { type: 'media-source', totalSamplesDuration: 2.5, totalAudioEnergy: '0.5', audioLevel: 0.1 }],
      ['2', { type: 'outbound-rtp', kind: 'video', bytesSent: 9000 }],
      ['3', { type: 'outbound-rtp', kind: 'audio', bytesSent: 100, packetsSent: 2 }],
      ['4', { type: 'inbound-rtp', bytesReceived: 50, audioLevel: 0.3 }],
      ['5', 'nonsense'],
    ]),
  );
  // Bytes are 100 sent and 50 received: the 9000 of the video are left out, while entry 4 has no
  // `kind` and counts as audio. The level is the last one found, 0.3 rather than 0.1.
  expect(flow).toEqual({
    samples_seconds: 2.5,
    audio_energy: 0.5,
    audio_level: 0.3,
    bytes: 150,
    packets: 2,
  });
  expect(VoiceFlow.isCarrying(flow)).toBe(true);
});
