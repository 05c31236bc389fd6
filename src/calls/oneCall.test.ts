import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { noNetwork } from '../account/AccountInTest.fixture.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { callServiceChannel } from '../host/channels/callServiceChannel.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { CallNotifications } from './notices/CallNotifications.ts';
import { IncomingCallWatch } from './notices/IncomingCallWatch.ts';
import { OneVoicePath } from './OneVoicePath.ts';
import { OngoingCall } from './OngoingCall.ts';
import { onTheValleyChannel } from './onTheValleyChannel.fixture.ts';
import { callsInTest, wireCall } from './screen/CallsInTest.fixture.ts';

let here: Awaited<ReturnType<typeof callsInTest>>;
beforeEach(async () => {
  here = await callsInTest();
});

/** On a locked phone, in a call for which they have left their channel. */
async function inThePocket() {
  const { locked } = ThePhoneIsLocked.instance;
  locked.next(true);
  onTestFinished(() => locked.next(false));
  const pocket = { isBack: () => {}, stopCall: vi.spyOn(callServiceChannel, 'stopCall') };
  const comeBackTo = () => new Promise<boolean>((resolve) => (pocket.isBack = () => resolve(true)));
  OneVoicePath.instance.hooks = { ...onTheValleyChannel, comeBackTo };
  here.call = wireCall('answered');
  here.open(false);
  await here.pass(0);
  expect(here.held()).toEqual(['microphone', 'inCall']);
  return pocket;
}

it.each<[string, () => unknown]>([
  ["the phone's notice", () => void OngoingCall.instance.hangUp()],
  [
    'the other side',
    () => {
      here.call = wireCall('ended');
    },
  ],
])(
  "is kept awake until the channel's own service runs, after a call that was ended by %s",
  async (_who, end) => {
    const pocket = await inThePocket();
    end();
    await here.pass(2500);
    expect([here.held(), pocket.stopCall.mock.calls.length]).toEqual([['free'], 0]);
    pocket.isBack();
    await here.pass(0);
    expect(pocket.stopCall).toHaveBeenCalledOnce();
  },
);

it('leaves the notice to the next call that is up before the channel is back', async () => {
  const { stopCall } = await inThePocket();
  void OngoingCall.instance.hangUp();
  here.call = wireCall('answered', { call_id: '8', rtc_room: 'call-8' });
  here.open(false);
  await here.pass(4000);
  expect([OngoingCall.instance.callId, stopCall.mock.calls.length]).toEqual(['8', 0]);
});

it('tells of a missed call where "Answer" was pressed on a dead line, and the caller has given up', async () => {
  appLifecycle.next('hidden');
  IncomingCallWatch.of(here.api.visit).start(here.api.visit);
  await here.pass(0);
  const { answer } = here.api;
  here.api.answer = () => noNetwork;
  CallNotifications.instance.pressed.next({ action: 'answer', callId: '7' });
  await here.pass(9000);
  here.call = wireCall('cancelled');
  here.api.answer = answer;
  await here.pass(6000);
  expect([here.held(), [...here.shade.values()].map(({ title }) => title)]).toEqual([
    ['free'],
    ['Missed call from Mei'],
  ]);
});

it('leaves room on a dead line for the word that they have hung up', async () => {
  here.call = wireCall('answered');
  here.open(false);
  await here.pass(0);
  const before = here.asked('state');
  here.api.answer = () => new Promise(() => {});
  await here.pass(9900);
  expect(here.asked('state') - before).toBeLessThanOrEqual(4);
});

it('takes down the notice of a call that was killed with its run of the app', async () => {
  const stopCall = vi.spyOn(callServiceChannel, 'stopCall');
  new OngoingCall().startListening();
  await here.pass(0);
  expect(stopCall).toHaveBeenCalledOnce();
});
