/*
 * Checks which admission answers let a device into a channel's voice, and which ones can't be read
 * and must throw.
 */
import { expect, it } from 'vitest';
import { RtcAdmissionResponseModel } from './RtcAdmissionResponseModel.ts';

const answer = {
  decision: 'GRANTED',
  policy_revision: 3,
  rtc_admission_token: 'adm-1',
  expires_at: '2026-05-01T12:00:00Z',
  signaling_url: 'wss://radio.harbour.example/rtc/signaling',
};

// The first three are all readable, so a refusal here is a false and not an error. The word must
// be "granted" in any case of letters, and a blank token counts as none.
it.each([
  ['granted with a token', {}, true],
  ['granted without one', { rtc_admission_token: ' ' }, false],
  ['allowed, which is no word for it', { decision: 'allow' }, false],
  ['granted by a server on this machine', { signaling_url: 'ws://localhost:8080/rtc/signaling' }, true],
])('an admission %s', (_what, change, isGranted) => {
  const read = RtcAdmissionResponseModel.fromJson({ ...answer, ...change });
  expect(RtcAdmissionResponseModel.isGranted(read)).toBe(isGranted);
});

// Plain ws is refused for a remote host, though the case above accepts it for localhost. An
// undefined policy_revision stands for a missing one.
it.each([
  ['signaling_url is not trusted.', { signaling_url: 'ws://radio.harbour.example/rtc/signaling' }],
  ['policy_revision is required.', { policy_revision: undefined }],
  ['password is required.', { turn: { urls: [], username: 'u' } }],
])('fails with "%s"', (message, change) => {
  expect(() => RtcAdmissionResponseModel.fromJson({ ...answer, ...change })).toThrow(message);
});
