import { expect, it } from 'vitest';
import { readRtpParameters } from './mediaParameters.ts';

it.each(['q3/Xw+0a==', '{0f3c-11}', 'ada@phone-2.example:5004'])('keeps the name %s of a voice', (cname) => {
  const parameters = { minptime: 10, 'sprop-stereo': 1, channel_mapping: '0,1' };
  const rtcp = { cname, reducedSize: true };
  const read = readRtpParameters({ codecs: [{ parameters }], rtcp });
  expect([read?.codecs[0]?.parameters, read?.rtcp]).toEqual([parameters, rtcp]);
});
