import { defer, Subject } from 'rxjs';
import { describe, expect, it, vi } from 'vitest';
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { keyguardChannel } from '../../host/channels/keyguardChannel.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { silence } from '../session/SessionInTest.fixture.ts';
import { pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

/** Whoever listened in an earlier test hears no more. */
let devicesChanged = new Subject<void>();
// `defer` reads `devicesChanged` only when somebody subscribes. The mock is lifted above the
// variable, and a test that puts in a new subject before its session begins has that one heard.
vi.mock('../../host/channels/audioDevicesChanged.ts', () => ({
  audioDevicesChanged: defer(() => devicesChanged),
}));

const device = voiceInTest();

it('is ready and silent on a channel, and closed with it', async () => {
  const { session, service, isHeard, join } = await voiceSession();
  await join();
  expect(service.all('ptt-create-producer')).toMatchObject([
    { room: 'harbour', kind: 'audio', is_share: false, appData: {} },
  ]);
  // One microphone is open though nobody is heard: the producer arrived idle, so it was paused and
  // its track switched off.
  expect([session.stay.lifecycle.phase, device.openMicrophones(), isHeard()]).toEqual(['ready', 1, false]);

  session.stay.microphone.startRecord();
  expect(isHeard()).toBe(true);
  session.joining.leaveChannel();
  await join();
  // The talk from before is not resumed. Leaving clears `transmitting` outside a call, so the new
  // producer arrives idle.
  expect([device.openMicrophones(), isHeard()]).toEqual([1, false]);
  session.joining.leaveChannel();
  expect(device.openMicrophones()).toBe(0);
});

it('has the sound brought back each time that the microphone was opened, and not before', async () => {
  const takesItBack = vi.spyOn(AudioRouteController.instance, 'takeTheAudioFromWebRtc');
  const { join } = await voiceSession();
  let opened = () => {};
  const open = device.getUserMedia.getMockImplementation();
  device.getUserMedia.mockImplementationOnce(async () => {
    // Holds the browser's answer until `opened` is called. The sound can be taken back only after
    // `getUserMedia` has resolved, since opening the microphone is what takes it away.
    await new Promise<void>((resolve) => (opened = resolve));
    return open?.() ?? expect.fail();
  });
  const joining = join();
  await pass(1);
  expect(takesItBack).not.toHaveBeenCalled();
  opened();
  await joining;
  expect(takesItBack).toHaveBeenCalledOnce();
});

it('sends nothing while the way to the others is being opened', async () => {
  const { service, join, isHeard } = await voiceSession();
  const enabled: boolean[] = [];
  service.answers['ptt-create-producer'] = () => {
    // Read while the service is being asked, before `producerArrived` could pause anything. A new
    // producer sends at once, so the track itself must be off by then.
    enabled.push(...device.microphones.map((track) => track.enabled));
    return { id: 'mine' };
  };
  await join();
  expect([enabled, isHeard()]).toEqual([[false], false]);
});

it('leaves in peace whoever has not allowed the microphone, and lets them listen', async () => {
  device.status.mockResolvedValue('denied');
  const { session, join } = await voiceSession();
  await join();
  expect(session.stay.lifecycle.phase).toBe('ready');
  // Two minutes would leave room for many attempts, but `keepProducing` returns at the missing
  // permission before its loop and never asks for it.
  await pass(120);
  expect(device.getUserMedia).not.toHaveBeenCalled();
  expect(session.stay.lifecycle.phase).toBe('ready');
});

describe('a voice that is let through before there is a way for it', () => {
  async function withoutAWay() {
    const all = await voiceSession();
    // The request stays unanswered, so `startRecord` finds no live producer and can only note the
    // wish. `open` answers that first request later.
    all.service.answers['ptt-create-producer'] = () => silence;
    await all.join();
    all.session.stay.microphone.startRecord();
    expect(all.isHeard()).toBe(false);
    return { ...all, open: () => all.service.held[0]?.({ id: 'mine' }) };
  }

  it('is heard as soon as there is one', async () => {
    const { isHeard, open } = await withoutAWay();
    open();
    await pass(1);
    expect(isHeard()).toBe(true);
  });

  it('stays unheard when it was stopped meanwhile', async () => {
    const { session, isHeard, open } = await withoutAWay();
    session.stay.microphone.stopRecord();
    // Stopping switches the track off even without a producer. One that is on its way would
    // otherwise carry the voice as soon as it exists.
    expect(device.microphones.some(({ enabled }) => enabled)).toBe(false);
    open();
    await pass(1);
    expect(isHeard()).toBe(false);
  });

  it('is not taken along to another channel', async () => {
    const { session, service, join, isHeard, open } = await withoutAWay();
    session.joining.leaveChannel();
    service.answers['ptt-create-producer'] = () => ({ id: 'next' });
    await join();
    // Answers the request of the channel that was left. Its media generation is over, so whatever
    // comes of it must not replace the producer `next`.
    open();
    await pass(1);
    expect([session.stay.state.producer?.id, isHeard()]).toEqual(['next', false]);
  });
});

it('closes a microphone that the browser opens too late', async () => {
  const { session, join } = await voiceSession();
  const { getUserMedia } = device;
  const open = getUserMedia.getMockImplementation();
  let finish = () => {};
  getUserMedia.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    return open?.() as never;
  });
  await join();
  session.joining.leaveChannel();
  // The stream arrives after leaving has raised the media generation, so `openTheMicrophone` stops
  // it instead of keeping it: one was made, none is open.
  finish();
  await pass(1);
  expect([device.microphones.length, device.openMicrophones()]).toEqual([1, 0]);
});

it('stays closed when somebody has left before they allowed it', async () => {
  const { session, join } = await voiceSession();
  device.status.mockResolvedValue('denied');
  await join();
  let allow = (_status: 'granted') => {};
  vi.spyOn(PlatformPermissions, 'request').mockReturnValue(new Promise((answer) => (allow = answer)));
  void session.stay.microphone.ensureVoiceCaptureReady();
  await pass(1);
  session.joining.leaveChannel();
  // The permission comes when the send transport is already gone, and `openTheMicrophone` turns
  // back at that before it reaches the browser.
  allow('granted');
  await pass(1);
  expect(device.getUserMedia).not.toHaveBeenCalled();
});

it('is told missing while a locked phone can put no question, as in a call that was answered there', async () => {
  device.status.mockResolvedValue('denied');
  const locked = vi.spyOn(keyguardChannel, 'isLocked').mockResolvedValue(true);
  let allow = (_status: 'granted') => {};
  vi.spyOn(PlatformPermissions, 'request').mockReturnValue(new Promise((answer) => (allow = answer)));
  const { session, join, isHeard } = await voiceSession();
  await join();
  session.stay.microphone.startRecord();
  await pass(1);
  expect([MicrophoneReadiness.missedWhileLocked.value, isHeard()]).toEqual([true, false]);

  locked.mockResolvedValue(false);
  device.status.mockResolvedValue('granted');
  allow('granted');
  await pass(1);
  // Nobody calls `startRecord` again: the wish from the first call still stands when the
  // permission arrives.
  expect([MicrophoneReadiness.missedWhileLocked.value, isHeard()]).toEqual([false, true]);
});

it('is followed by another one when it is unplugged during a talk', async () => {
  const { session, isHeard, join } = await voiceSession();
  await join();
  session.stay.microphone.startRecord();
  // The track's `ended` event starts the search for another one. The talk goes on because
  // `transmitting` is untouched, so the new producer is resumed on arrival.
  device.microphones[0]?.unplug();
  await pass(1);
  expect([device.microphones.length, device.openMicrophones(), isHeard()]).toEqual([2, 1, true]);
});

it('is opened anew for a headset that comes later, also during a talk, where the computer prefers it', async () => {
  devicesChanged = new Subject();
  const { session, isHeard, join } = await voiceSession();
  await join();
  session.stay.microphone.startRecord();
  const comes = async (label: string) => {
    // The change counts after 500 ms of quiet, and a first attempt to produce waits 200 ms more.
    // That makes 700, just within the 750 that pass below.
    device.preferred.label = label;
    devicesChanged.next();
    // Before the watch over what is sent would open another one.
    await pass(0.75);
    return [device.openMicrophones(), device.microphones.at(-1)?.label, isHeard()];
  };
  const before = device.preferred.label;
  expect(await comes(before)).toEqual([1, before, true]);
  // The same name means the same device, so the open microphone was kept and not merely replaced
  // by an equal one.
  expect(device.microphones).toHaveLength(1);
  expect(await comes('Default - Headset')).toEqual([1, 'Default - Headset', true]);
  device.preferred.label = before;
});

it('is heard also where it became another one while the service was still taking the first', async () => {
  devicesChanged = new Subject();
  const { session, service, join } = await voiceSession();
  const { label } = device.preferred;
  service.answers['ptt-create-producer'] = () => silence;
  await join();
  device.preferred.label = 'Default - Headset';
  devicesChanged.next();
  await pass(1);
  service.answers['ptt-create-producer'] = () => ({ id: 'next' });
  // This answer belongs to a producer made with the first track. `produce` sees that the track is
  // no longer the current one, closes that producer and reports failure, and the next attempt
  // hands over the headset.
  service.held[0]?.({ id: 'late' });
  await pass(1);
  const { producer } = session.stay.state;
  expect([producer?.id, producer?.track?.label]).toEqual(['next', 'Default - Headset']);
  device.preferred.label = label;
});

it('is looked for once more before a press is given up that came while the search for it was failing', async () => {
  const { session, service, join, isHeard } = await voiceSession();
  service.answers['user-pushed-ptt-button'] = () => ({ ok: true, status: 'granted' });
  let fail = () => {};
  const unplugged = new Promise<never>((_, reject) => (fail = () => reject(new Error('unplugged'))));
  device.getUserMedia.mockReturnValueOnce(unplugged);
  await join();
  void session.stay.floor.push('harbour', 'Ada');
  await pass(0.1);
  // The failure must come after the press. The count in `wanted` has then moved on since the
  // opening began, so the microphone is tried once more instead of the floor being given up.
  fail();
  await pass(3);
  expect([session.stay.state.currentFloorState.status, isHeard()]).toEqual(['granted', true]);
});

it('is told silent for as long as it is muted elsewhere, and refuses no talk', async () => {
  const { session, events, join, isHeard } = await voiceSession();
  await join();
  device.microphones[0]?.mute();
  expect(events.voiceWay.value).toBe('noMicrophone');
  // A muted track is still live and its producer still open, so a talk begins as usual. Only
  // `works`, and with it the voice way, tells of the muting.
  session.stay.microphone.startRecord();
  expect(isHeard()).toBe(true);
  device.microphones[0]?.mute(false);
  expect(events.voiceWay.value).toBe('open');
});

it('tries again when the service or the device refuses, less and less often', async () => {
  device.getUserMedia.mockRejectedValueOnce(new Error('in use')).mockRejectedValueOnce(new Error('in use'));
  const { service, session, join } = await voiceSession();
  const asked: number[] = [];
  const begin = Date.now();
  service.answers['ptt-create-producer'] = () => {
    asked.push(Date.now() - begin);
    return asked.length < 3 ? { ok: false } : { id: 'mine' };
  };
  await join();
  await pass(60);
  // The pauses grow by 300 ms: 200 and 500 lead to 700, and 800 more to 1500. The last gap of 3000
  // exceeds the 1100 that would follow, so it is the delay set by the guardrails.
  expect(asked).toEqual([700, 1500, 4500]);
  expect(session.stay.state.producer?.id).toBe('mine');
});

describe('before a press', () => {
  async function prepared(change: () => void) {
    const all = await voiceSession();
    await all.join();
    change();
    // Both run side by side, because making a producer includes a pause that needs time to pass.
    await Promise.all([all.session.stay.microphone.ensureVoiceCaptureReady(), pass(1)]);
    return all;
  }

  it('is opened anew when it has become another one', async () => {
    const controller = AudioRouteController.instance;
    const { session, service } = await prepared(() => Object.assign(controller, { routeGeneration: 1 }));
    // The controller is a single instance, so a route left at 1 would reach into later tests.
    Object.assign(controller, { routeGeneration: 0 });
    expect([device.microphones.length, device.openMicrophones()]).toEqual([2, 1]);
    expect(service.all('ptt-create-producer')).toHaveLength(2);
    expect(session.stay.state.producer?.id).toBe('mine-2');
  });

  it('is opened anew when it was unplugged', async () => {
    // By the web standard, `stop()` fires no `ended` event, unlike unplugging. The loss is noticed
    // only when the press looks at the track's state.
    await prepared(() => device.microphones[0]?.stop());
    expect([device.microphones.length, device.openMicrophones()]).toEqual([2, 1]);
  });

  it('is asked for when it was not allowed, unless the phone is locked', async () => {
    device.status.mockResolvedValue('denied');
    const locked = vi.spyOn(keyguardChannel, 'isLocked').mockResolvedValue(true);
    const ask = vi.spyOn(PlatformPermissions, 'request');
    const allow = async () => {
      // The status has to change along with the answer, because `keepProducing` checks the
      // permission again before it makes the producer.
      device.status.mockResolvedValue('granted');
      return 'granted' as const;
    };
    // Forgets what was asked while joining, so that only questions put by the press are counted.
    const { session } = await prepared(() => ask.mockClear().mockImplementation(allow));
    expect([ask.mock.calls.length, MicrophoneReadiness.missedWhileLocked.value]).toEqual([0, true]);
    locked.mockResolvedValue(false);
    await Promise.all([session.stay.microphone.ensureVoiceCaptureReady(), pass(1)]);
    expect([device.openMicrophones(), MicrophoneReadiness.missedWhileLocked.value]).toEqual([1, false]);
    expect(session.stay.state.producer).not.toBeNull();
  });
});
