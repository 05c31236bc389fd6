/*
 * Checks how the app explains what a phone's do-not-disturb state does to emergency alerts, and
 * when the alert's own tone sounds beside its notification. Whether there is a phone at all is a
 * flag that each test may turn on. The clock, the ringer and the wait are replaced, so minutes
 * pass by changing a number and nothing is really played.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { CorvaneRinger } from '../host/channels/CorvaneRinger.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { DoNotDisturb } from './DoNotDisturb.ts';
import { DoNotDisturbView } from './DoNotDisturbView.ts';
import { EmergencyAlertExplainer } from './EmergencyAlertExplainer.ts';
import { EmergencyAlertTone } from './EmergencyAlertTone.ts';

/**
 * `vi.mock` is lifted above the imports, so the object that its factory reads must be lifted with
 * it.
 */
const host = vi.hoisted(() => ({ isAPhone: false }));
vi.mock('../host/inAndroidHost.ts', () => ({
  // A getter, so that a test which sets the flag after the imports is still heard.
  get inAndroidHost() {
    return host.isAPhone;
  },
}));

afterEach(() => {
  // `restoreAllMocks` knows nothing of this plain object, and a phone left on would change the
  // browser test below.
  host.isAPhone = false;
  vi.restoreAllMocks();
});

// In the third case the bypass is the text 'true' and no boolean, so it doesn't count and the
// alert is held back.
it.each([
  [{ filter: 1 }, 'soundsNow', false],
  [{ filter: 2, channelBypassesDnd: true }, 'throughDoNotDisturb', false],
  [{ filter: 3, channelBypassesDnd: 'true' }, 'heldByDoNotDisturb', true],
  [{ filter: 4, notificationsEnabled: false }, 'notificationsOff', true],
  [{ filter: 5, notificationsEnabled: true }, 'phoneDoesNotSay', false],
])('explains the state %j', (state, explanation, isHeldBack) => {
  const view = DoNotDisturbView.fromAndroid(state);
  expect(EmergencyAlertExplainer.stateFor('android', view)).toBe(explanation);
  expect(DoNotDisturbView.holdsEmergencyAlertsBack(view)).toBe(isHeldBack);
});

it('publishes nothing where no phone answers', async () => {
  expect([(await DoNotDisturb.read()).filter, DoNotDisturb.last.value]).toEqual(['unknown', null]);
});

// Up to about two minutes the notification's own sound is enough: none at 119 seconds, one at 121.
// At -5 the clock was set back, and the phone chimes rather than stay silent.
it.each([
  [119, 0],
  [121, 1],
  [-5, 1],
])(
  '%i seconds after the notification a phone chimes %i times, and always pauses',
  async (seconds, chimes) => {
    host.isAPhone = true;
    const store = await memoryPrefs();
    const chime = vi.spyOn(CorvaneRinger, 'chime').mockResolvedValue(true);
    const now = vi.spyOn(Date, 'now').mockReturnValue(1_000_000);
    const wait = vi.fn(async () => {});
    await EmergencyAlertTone.afterTheNotice(store, { id: 7, status: 'active', endsAt: null });
    now.mockReturnValue(1_000_000 + seconds * 1000);
    await EmergencyAlertTone.before(7, store, wait);
    // The pause of 3,500 ms is expected once in each case, also where nothing chimed.
    expect([chime.mock.calls.length, wait.mock.calls]).toEqual([chimes, [[3_500]]]);
    // Another account's server has an alert of its own under this number.
    await CustomerAccountScope.setActiveAccountForServer(store, 'mei', 'airport');
    expect(EmergencyAlertTone.didTheNoticeSound(store, 7)).toBe(false);
  },
);

it('sounds the alarm in a browser also after its notification, which has none', async () => {
  const store = await memoryPrefs();
  const alarm = vi.spyOn(AudioPlayerHelper, 'playAlarm').mockReturnValue();
  await EmergencyAlertTone.afterTheNotice(store, { id: 7, status: 'active', endsAt: null });
  await EmergencyAlertTone.before(7, store, async () => {});
  expect(alarm).toHaveBeenCalledOnce();
});
