/*
 * Checks that names of voices with unusual characters pass through the reader of voice parameters
 * unchanged, and that the reader of servers drops just the addresses which the peer connection
 * refuses.
 */
import { expect, it, vi } from 'vitest';
import { FakePeerConnection } from './FakePeerConnection.fixture.ts';
import { readIceServers, readRtpParameters } from './mediaParameters.ts';

it.each(['q3/Xw+0a==', '{0f3c-11}', 'ada@phone-2.example:5004'])('keeps the name %s of a voice', (cname) => {
  // Words are judged by their text but handed on as they were, so 10 and 1 must come back as
  // numbers.
  const parameters = { minptime: 10, 'sprop-stereo': 1, channel_mapping: '0,1' };
  const rtcp = { cname, reducedSize: true };
  const read = readRtpParameters({ codecs: [{ parameters }], rtcp });
  expect([read?.codecs[0]?.parameters, read?.rtcp]).toEqual([parameters, rtcp]);
});

it('leaves out an address that browsers refuse, and no other', () => {
  vi.stubGlobal('RTCPeerConnection', FakePeerConnection);
  const kim = { username: 'kim', credential: 'secret' };
  const nobody = { username: '', credential: '' };
  const good = ['turn:relay.example:3478?transport=udp', 'turns:relay.example:443?transport=tcp'];
  // The first entry loses its middle address and keeps its account. The next two lose their only
  // one and vanish whole.
  const given = [
    { urls: [good[0], 'turn:relay.example?transport=tls', good[1]], ...kim },
    { urls: 'stun:relay.example?transport=udp' },
    { urls: 'turn:relay.example' },
    { urls: 'stun:relay.example' },
  ];
  expect(readIceServers(given)).toEqual([
    { urls: good, ...kim },
    { urls: ['stun:relay.example'], ...nobody },
  ]);
});
