// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { CallVoiceSession } from '../voice/CallVoiceSession.ts';
import { CallScreen } from './CallScreen.tsx';
import { callsInTest, wireCall } from './CallsInTest.fixture.ts';

it('says nothing of the connection before there is one with the other side', async () => {
  const here = await callsInTest();
  const flow = here.open(true);
  here.call = wireCall('answered');
  await flow.answer();
  render(<CallScreen flow={flow} onStepOut={() => {}} />);
  // These are subjects of the one shared session, so the test can play the connection without any
  // real audio.
  const { link, voiceWay, theirVoiceIsHere } = CallVoiceSession.instance;
  act(() => {
    link.next({ state: 'connected', quality: 'good' });
    voiceWay.next('open');
  });
  // This side is connected with a good link, yet the screen still says it is connecting, because
  // nothing of the other side's voice has come.
  expect([screen.getByRole('status').textContent, screen.queryByText('Good connection')]).toEqual([
    'Connecting…',
    null,
  ]);
  // This alone makes the difference. The lookup after it throws if the quality isn't shown.
  act(() => theirVoiceIsHere.next(true));
  screen.getByText('Good connection');
});
