/*
 * Feeds made-up and recorded statistics to LinkWatch.read and compares the outcome as the text of
 * LinkReading.toText, so that one string covers quality, road, time, loss and connection. Other
 * tests call LinkWatch.grade directly near its limits, and check the words and the order of
 * LinkQuality.
 */
import { describe, expect, it } from 'vitest';
import { LinkQuality, LinkReading, LinkWatch } from './LinkWatch.ts';

/**
 * The shared id `me` ties the two together: read takes the road from the candidate whose id the
 * chosen pair names.
 */
const pair = { type: 'candidate-pair', localCandidateId: 'me' };
const candidate = (candidateType: string, protocol: string) => ({
  type: 'local-candidate',
  id: 'me',
  candidateType,
  protocol,
});

describe('a connection', () => {
  // In the measured case 6 lost of 94 + 6 make 6.0%, which is just enough for bad over a relay,
  // and the other side's 120 ms wins over the pair's 300. In the recorded one the outbound entry
  // gives the total: 309 of 714 make 43.3%.
  it.each<[string, unknown, string]>([
    ['that tells nothing', [], 'link good/ rtt=0ms loss=0.0% (not connected)'],
    ['without a pair', [{ type: 'transport', dtlsState: 'connected' }], 'link good/ rtt=0ms loss=0.0%'],
    [
      'whose selected pair comes later',
      [
        { ...pair, state: 'succeeded', localCandidateId: 'other', currentRoundTripTime: 0.9 },
        { ...pair, selected: true, currentRoundTripTime: 0.05 },
        candidate('host', 'UDP'),
      ],
      'link good/udp rtt=50ms loss=0.0%',
    ],
    [
      'over a relay and TCP',
      [{ ...pair, nominated: true, currentRoundTripTime: 0.25 }, candidate('relay', 'tcp')],
      'link weak/tcp rtt=250ms loss=0.0%',
    ],
    [
      'that the other side has measured',
      new Map<string, unknown>([
        ['pair', { ...pair, nominated: true, currentRoundTripTime: 0.3 }],
        ['me', candidate('relay', 'udp')],
        ['them', { type: 'remote-inbound-rtp', packetsLost: 6, packetsSent: 94, roundTripTime: 0.12 }],
      ]),
      'link bad/relay rtt=120ms loss=6.0%',
    ],
    [
      'that loses every other packet, as recorded from Chromium 156',
      [
        {
          id: 'OT01A3925856724',
          type: 'outbound-rtp',
          kind: 'audio',
          packetsSent: 714,
          remoteId: 'RIA3925856724',
        },
        {
          id: 'RIA3925856724',
          type: 'remote-inbound-rtp',
          kind: 'audio',
          packetsLost: 309,
          fractionLost: 0.49609375,
          localId: 'OT01A3925856724',
          roundTripTime: 0.001083,
        },
      ],
      'link bad/ rtt=1ms loss=43.3% (not connected)',
    ],
  ])('%s', (_what, report, text) => {
    expect(LinkReading.toText(LinkWatch.read(report))).toBe(text);
  });

  // 299 ms and 3.9% stay just under the easy limits of 300 and 4, while the same 299 ms is past
  // the relay's 200. The limits themselves belong to the worse grade: 12% is already bad, and so
  // are 500 ms over TCP.
  it('is judged more strictly over a relay', () => {
    expect(LinkWatch.grade('udp', 299, 3.9)).toBe('good');
    expect(LinkWatch.grade('relay', 299, 0)).toBe('weak');
    expect(LinkWatch.grade('udp', 0, 12)).toBe('bad');
    expect(LinkWatch.grade('tcp', 500, 0)).toBe('bad');
  });
});

// Spaces around a word are dropped, but its case counts.
it('reads the words of other devices', () => {
  expect([LinkQuality.fromWire(' weak '), LinkQuality.fromWire('Weak')]).toEqual(['weak', null]);
  expect(LinkQuality.isWorse('quiet', 'bad')).toBe(true);
});
