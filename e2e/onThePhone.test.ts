/*
 * Checks the app together with the phone around it: the service that holds the channel, the audio
 * route, the keys, the headset and the permissions, each played by a part of `host`. A test
 * presses or changes something on the phone's side, then waits for what follows on the page, in
 * the service or in the server's room. Loading another address or reloading takes the app away
 * while `host` stays, which is how a closed or restarted app is played. `host.told` lists the
 * calls the app made to the phone, so it can also show that one was never made.
 */
import { setTimeout as after } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { keyCodes } from './host/keys.ts';
import { countSound, hearsMore, sendsNothing } from './sound.ts';
import { eventually, press, sees, signOut } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

const service = 'corvane/ptt_session_service';
/**
 * Gives the name of whoever talks in room 11 as the server sees it, or null while nobody does. It
 * needs no second window to watch.
 */
const speaker = () => here.server.signaling.roomFor('11').talk?.member.person.name ?? null;

it('keeps a channel in the service, talks by headset and key, takes it up after a reload, and leaves', async () => {
  const { page, host } = await here.newPhone();
  const colleague = await here.newWindow({ permissions: ['microphone'] });
  await Promise.all([countSound(page), countSound(colleague)]);
  await Promise.all([
    comeOnTheChannel(page, here.server, 'amara'),
    comeOnTheChannel(colleague, here.server, 'jonas'),
  ]);
  const { talkService, audio, keys } = host;
  await eventually(() => talkService.notice).toMatchObject({ pttHotkeyCode: keyCodes.volumeDown });
  // Mode and route are read as a pair, so both have to be right at the same moment.
  await eventually(() => [audio.mode, audio.route]).toEqual(['call', 'speaker']);
  expect(host.screen.orientations).toEqual(['portraitUp', 'portraitDown']);
  expect(host.noticeWords).toMatchObject({ 'notice.action.leave': 'Leave Channel' });
  // The notice as it stands while nobody talks. `talks` compares with it twice: the content has to
  // differ during a talk, and the whole notice has to be the same again after it.
  const atRest = talkService.notice;

  // Goes through one whole talk, seen from the colleague's window, the notice and the sound sent.
  // Beginning and end are handed in separately, because a key is held down and let go while a
  // headset gives the same press twice.
  async function talks(begin: () => Promise<void>, end: () => Promise<void>) {
    await begin();
    await sees(colleague, 'Amara Okafor is speaking...');
    await hearsMore(colleague);
    await eventually(() => talkService.notice?.content).not.toBe(atRest?.content);
    await end();
    await sees(colleague, 'Nobody is speaking.');
    await eventually(() => talkService.notice).toEqual(atRest);
    await sendsNothing(page);
  }
  const tapTheHeadset = () => talkService.press('pttToggle');

  await talks(
    () => keys.down(keyCodes.volumeDown),
    () => keys.up(keyCodes.volumeDown),
  );
  await audio.connect();
  await eventually(() => audio.route).toBe('bluetooth');
  await talks(tapTheHeadset, tapTheHeadset);

  await page.reload();
  await talkButton(page).waitFor();
  await sees(page, 'Nobody is speaking.');
  await talks(tapTheHeadset, tapTheHeadset);
  // The app was gone for a moment during the reload, and the service had to outlast it. One
  // `stopSession` would mean that the channel had been dropped and taken up anew.
  expect(host.told(service, 'stopSession')).toEqual([]);
  await audio.disconnect();
  await eventually(() => [audio.mode, audio.route]).toEqual(['call', 'speaker']);

  // From the notice, in the middle of a sentence.
  await tapTheHeadset();
  await eventually(speaker).toBe('Amara Okafor');
  await talkService.press('leaveChannel');
  await eventually(speaker).toBe(null);
  // Leaving in the middle of a talk has to give the phone back entirely: no service, the normal
  // audio mode, and other apps free to sound again.
  await eventually(() => [talkService.isRunning, audio.mode, audio.otherAppsAreQuiet]).toEqual([
    false,
    'normal',
    false,
  ]);
  await sendsNothing(page);
}, 180_000);

it('ends a talk with the key or the headset that holds it, wherever the app is meanwhile', async () => {
  const { page, host } = await here.newPhone();
  const { audio, headset, keys, talkService } = host;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => talkService.notice).toMatchObject({ pttHotkeyCode: keyCodes.volumeDown });

  await turn(page, 'hidden');
  // The key goes down while the app is hidden and comes up while it is in view. Both have to count
  // for the same talk, or it would go on after the key was let go.
  await keys.down(keyCodes.volumeDown);
  await eventually(speaker).toBe('Amara Okafor');
  await turn(page, 'visible');
  await keys.up(keyCodes.volumeDown);
  await eventually(speaker).toBe(null);

  await audio.connect();
  await eventually(() => audio.route).toBe('bluetooth');
  await turn(page, 'hidden');
  await headset.tap();
  await eventually(speaker).toBe('Amara Okafor');
  // Set before the headset goes, so that the spoken words last until `finish` is called and a tap
  // can be made while they are still being said.
  host.speech.takesItsTime = true;
  await audio.disconnect();
  await eventually(speaker).toBe(null);

  // The next tap is meant to end the talk, however late it comes, until they have heard that it has ended.
  await after(4_000);
  // Without a headset there is nobody to hear that the talk has ended, so nothing may be said yet,
  // even after four seconds. The words wait for the next connection.
  expect(host.speech.said).toEqual([]);
  await audio.connect();
  await eventually(() => host.speech.said.at(-1)?.text).toBe('Your talk has ended.');
  await headset.tap();
  host.speech.finish();
  // The tap during the announcement must do nothing. Had it begun a talk, this second one would
  // have ended it, and the room would be silent instead of hearing Amara.
  await headset.tap();
  await eventually(speaker).toBe('Amara Okafor');
});

it('raises an SOS that a headset sent while the app was closed, but none from long ago', async () => {
  const { page, host } = await here.newPhone({ geolocation: { latitude: 60.39, longitude: 5.32 } });
  const { talkService } = host;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => talkService.isRunning).toBe(true);
  async function openTheAppAfter(minutes: number) {
    await page.goto('about:blank');
    await talkService.press('headsetSos');
    // Makes the kept press look older than it is: 11 minutes take 660,000 milliseconds off its
    // time. The app is away at this point, so it first meets the press with the changed time.
    if (talkService.initialAction) talkService.initialAction.at -= minutes * 60_000;
    await page.goto(here.server.origin);
    // The kept press is gone once the app has taken it up, whether or not it acted on it. This
    // also keeps the first round's press out of the second.
    await eventually(() => talkService.initialAction).toBeNull();
  }
  await openTheAppAfter(11);
  await sees(page, 'Nobody is speaking.');
  expect(await page.getByRole('timer').count()).toBe(0);
  await openTheAppAfter(1);
  await page.getByRole('timer').waitFor();
});

it('keeps the channel when the phone is late to tell of it', async () => {
  const { page, host } = await here.newPhone();
  const { talkService } = host;
  await comeOnTheChannel(page, here.server, 'mei');
  await eventually(() => talkService.isRunning).toBe(true);
  // The phone's answer about its session comes six seconds late but is otherwise the usual one.
  // During that wait the app must not take the silence for "no session" and stop the service,
  // which the check for `stopSession` below would show.
  const hurry = host.change(service, 'getSessionState', async (values, usual) => {
    await after(6_000);
    return usual(values);
  });
  await page.reload();
  await talkButton(page).waitFor();
  await sees(page, 'Nobody is speaking.');
  hurry();
  expect(host.told(service, 'stopSession')).toEqual([]);
  await eventually(() => talkService.isRunning).toBe(true);
});

it('starts the service at the next join where it failed, and obeys a "Leave" pressed while the app was gone', async () => {
  const { page, host } = await here.newPhone();
  const mend = host.fail(service, 'startSession');
  await comeOnTheChannel(page, here.server, 'mei');
  await sees(page, 'Nobody is speaking.');
  // That the app tried has to be known first; otherwise a service that is not running could also
  // mean that it had not been asked for yet.
  await eventually(() => host.told(service, 'startSession')).not.toEqual([]);
  expect(host.talkService.isRunning).toBe(false);
  mend();
  await press(page, 'Disconnect');
  await press(page, 'Connect');
  await eventually(() => host.talkService.isRunning).toBe(true);

  await page.goto('about:blank');
  // Pressed while no app is there to hear it. The app has to find it at the next start and leave,
  // instead of taking the channel up again.
  await host.talkService.press('leaveChannel');
  await page.goto(here.server.origin);
  await eventually(() => host.talkService.isRunning).toBe(false);
  await sees(page, 'Join a channel to start talking');
  await eventually(() => host.audio.mode).toBe('normal');
});

it('hears the headset again after the phone has ended the service, once one connects or the app is looked at', async () => {
  const { page, host } = await here.newPhone();
  const { audio, headset, talkService } = host;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => talkService.isRunning).toBe(true);
  await turn(page, 'hidden');
  // Ends the service without a word to the app, which has to find out for itself. Here the
  // headset's connection makes it look, although the page is hidden; further down it is the return
  // to view.
  talkService.isRunning = false;
  await audio.connect();
  await eventually(() => talkService.isRunning).toBe(true);
  await headset.tap();
  await eventually(speaker).toBe('Amara Okafor');
  await headset.tap();
  await eventually(speaker).toBe(null);
  talkService.isRunning = false;
  await turn(page, 'visible');
  await eventually(() => talkService.isRunning).toBe(true);
});

it('hears the headset again after one of its releases got lost', async () => {
  const { page, host } = await here.newPhone();
  const { headset, talkService } = host;
  await comeOnTheChannel(page, here.server, 'amara');
  await eventually(() => talkService.isRunning).toBe(true);
  // A press without its release, made two seconds ago. It begins a talk, and the next full tap has
  // to end that talk rather than be taken for the missing half. The double tap then shows that an
  // SOS can still be sent.
  await talkService.hear({ edge: 'DOWN', downTime: 0, t: Date.now() - 2_000 });
  await eventually(speaker).toBe('Amara Okafor');
  await headset.tap();
  await eventually(speaker).toBe(null);
  await headset.tapTwice();
  await page.getByRole('timer').waitFor();
});

it('warns on a channel that notifications are off, leads to the settings, and starts the service once they are on', async () => {
  const { page, host } = await here.newPhone();
  const { permissions, talkService } = host;
  permissions.status.notifications = 'permanentlyDenied';
  await comeOnTheChannel(page, here.server, 'amara');
  const warning = page.getByText('Notifications are off. Keep the app open, or you may lose the channel.');
  await warning.waitFor();
  expect(talkService.isRunning).toBe(false);
  await press(page, 'Open Settings');
  await eventually(() => host.told('corvane/permissions', 'openSettings').length).toBe(1);
  // Plays the trip to the settings: the permission changes while the page is hidden, so it is on
  // the return that the app has to look again, start the service and take the warning away.
  await turn(page, 'hidden');
  permissions.status.notifications = 'granted';
  await turn(page, 'visible');
  await eventually(async () => [talkService.isRunning, await warning.count()]).toEqual([true, 0]);
});

it('tells a newcomer where the phone is, and lets go of the phone at a sign-out', async () => {
  const quay = { latitude: 60.39, longitude: 5.32 };
  const { page, host } = await here.newPhone({ geolocation: quay });
  await comeOnTheChannel(page, here.server, 'amara');
  await sees(page, 'Nobody is speaking.');
  const { socket } = await MemberInTest.join(here.server, 'jonas');
  const told: unknown[] = [];
  socket.on('user-location', (news) => told.push(news));
  // Jonas joins after Amara, so he depends on being told where she already is. The list has to
  // hold exactly one piece of news; a second one would fail the comparison.
  await eventually(() => told).toMatchObject([{ location: quay }]);
  socket.disconnect();

  // The service has to be running here, or finding it stopped after the sign-out would prove
  // nothing.
  expect(host.talkService.isRunning).toBe(true);
  await signOut(page);
  await eventually(() => [host.talkService.isRunning, host.audio.mode]).toEqual([false, 'normal']);
});
