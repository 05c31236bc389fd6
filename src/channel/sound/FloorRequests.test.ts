/*
 * Presses and releases the talk button against a scripted voice service, and checks the floors
 * shown, the microphone and the requests sent. service.answers holds the reply to each kind of
 * request; the reply silence leaves a request open, and service.held answers it later, so that a
 * test can choose what happens in between. pass lets time go by, for timeouts and retries. The
 * tests go from a plain talk through late, lost and refused answers to talks that lose their
 * microphone, and keep asking two things: that no microphone is open without a floor, and that a
 * floor once granted is given back.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { silence } from '../session/SessionInTest.fixture.ts';
import { pass, voiceInTest, voiceSession } from './VoiceInTest.fixture.ts';

const press = 'user-pushed-ptt-button';
const release = 'user-released-ptt-button';
const granted = { status: 'granted', floor_id: 'floor-a', floor_generation: 4 };

const { microphones, getUserMedia, status } = voiceInTest();

/**
 * The list starts after the join, so its first entry is what the test itself causes. 'my' marks a
 * floor that is this person's; the same status without it is somebody else's or nobody's.
 */
async function onTheChannel() {
  const all = await voiceSession();
  const { service, session, events } = all;
  await all.join();
  service.answers[press] = () => granted;
  service.answers[release] = () => ({ status: 'released' });
  const floors: string[] = [];
  events.floorControl.subscribe(({ status, local }) => floors.push(local ? `my ${status}` : status));
  return {
    ...all,
    floors,
    push: () => session.stay.floor.push('', ''),
    release: () => session.stay.floor.release(),
  };
}

it('opens the microphone when the floor is granted, and gives both back', async () => {
  const { service, floors, isHeard, push, release: letGo } = await onTheChannel();
  // Not awaited, to catch the moment between press and answer: the request is shown already, but
  // the microphone waits for the grant.
  const answered = push();
  expect([floors, isHeard()]).toEqual([['my requesting'], false]);
  await answered;
  expect([floors.at(-1), isHeard()]).toEqual(['my granted', true]);
  // A second press during a granted talk asks for nothing, which is why more is empty further
  // down.
  await push();

  // The microphone has to close at once, without waiting for the service to confirm the release.
  const released = letGo();
  expect(isHeard()).toBe(false);
  await released;
  expect(floors).toEqual(['my requesting', 'my granted', 'my released']);
  const [asked, ...more] = service.all(press);
  expect(asked).toMatchObject({ room: 'harbour', name: 'Kim', action: 'press' });
  expect(more).toEqual([]);
  // The release repeats the fields of the press, so that the service can match the two, and adds
  // the floor_id from the grant.
  expect(service.all(release)).toEqual([{ ...asked, action: 'release', floor_id: 'floor-a' }]);
});

it('has asked for the floor before anybody hears of the press', async () => {
  const { service, events, push } = await onTheChannel();
  const asked: number[] = [];
  // The count is taken inside the subscriber, at the very moment 'requesting' is shown. It would
  // be 0 if the state went out before the request.
  events.floorControl.subscribe(({ status }) => {
    if (status === 'requesting') asked.push(service.all(press).length);
  });
  await push();
  expect(asked).toEqual([1]);
});

// The last two columns are the floor that has to be shown and the reason that has to be recorded.
// An empty acknowledgement counts as no answer, so null and silence both end as a timeout, while a
// plain false is a refusal.
it.each([
  ['busy', { status: 'busy', speaker_name: 'Ada' }, 'busy', 'busy'],
  ['refused in one word', false, 'my denied', 'floor_denied'],
  ['not ok', { ok: false }, 'denied', 'floor_denied'],
  ['refused for good', { status: 'denied', reason_code: 'ptt_not_allowed' }, 'my denied', 'ptt_not_allowed'],
  ['acknowledged with nothing', null, 'my timeout', 'floor_press_timeout'],
  ['not answered', silence, 'my timeout', 'floor_press_timeout'],
  ['about a channel that was lost', { rejoin_required: true, error: 'gone' }, 'my denied', 'gone'],
])('opens no microphone when the answer is %s', async (_how, answer, floor, reasonCode) => {
  const { service, floors, isHeard, push, hooks } = await onTheChannel();
  const traced = vi.spyOn(VoiceTrace, 'event');
  // Restored even when an expectation fails, so that the spy doesn't reach into the next test.
  onTestFinished(() => traced.mockRestore());
  service.answers[press] = () => answer;
  void push();
  await pass(10);
  expect([floors.includes(floor), isHeard()]).toEqual([true, false]);
  expect(hooks.recordAction).toHaveBeenCalledWith(
    expect.objectContaining({ category: 'pttDenied', reasonCode }),
  );
  // Support reads of a refusal, and of none on a dead line.
  expect(traced.mock.calls.some(([what]) => what === 'floor.press_refused')).toBe(floor !== 'my timeout');
});

it('asks for nothing that this device knows to be impossible', async () => {
  const { service, session, store, floors, push } = await onTheChannel();
  const permissions = { can_listen: true, can_speak: false };
  const channels = [{ channel_id: '7', name: 'harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  await push();
  // One obstacle is lifted before the next is set up, so that the entries in floors have one cause
  // apiece: no right to speak, the feature switched off, no channel chosen, and a dropped
  // connection, which shows 'reconnecting' instead of a refusal.
  await store.removeKey('customer_channel_cache');
  vi.spyOn(session.notices, 'allowsCustomerFeature').mockReturnValueOnce(false);
  await push();
  await store.removeKey('room_name');
  await push();
  await store.setStringValue('room_name', 'harbour');
  session.connection.drop();
  await push();
  expect(floors).toEqual(['my denied', 'my denied', 'my denied', 'reconnecting']);
  expect(service.all(press)).toEqual([]);
});

describe('an answer that comes when the button is up again', () => {
  it.each([
    ['a grant is given back', granted, [{ floor_id: 'floor-a' }]],
    ['a refusal is forgotten', { status: 'busy' }, []],
  ])('%s', async (_what, answer, givenBack) => {
    const { service, floors, isHeard, push, release: letGo } = await onTheChannel();
    service.answers[press] = () => silence;
    void push();
    await letGo();
    service.held[0]?.(answer);
    await pass(1);
    expect([floors, isHeard()]).toEqual([['my requesting', 'my released'], false]);
    const [asked] = service.all(press);
    const { request_id } = asked ?? {};
    // The first release comes from letting go, before any floor_id was known, and is skipped here.
    // A late grant needs a second one that names floor-a and the request_id of the press; after a
    // late refusal there is nothing to give back.
    expect(service.all(release).slice(1)).toMatchObject(givenBack.map((floor) => ({ ...floor, request_id })));
  });

  it('frees the floor of whoever was cut off by it', async () => {
    const { service, floors, push, release: letGo } = await onTheChannel();
    service.tell(press, { name: 'Ada', socket_id: 'ada', priority: 305 });
    service.answers[press] = () => silence;
    void push();
    await letGo();
    // The service still names Ada, but the grant that follows means the floor had passed to this
    // person. As it is given back at once, nobody holds it, so the end is 'idle' and not Ada's
    // 'granted'.
    service.tell(press, { name: 'Ada', socket_id: 'ada', priority: 305 });
    service.held[0]?.(granted);
    await pass(1);
    expect(floors.slice(-2)).toEqual(['granted', 'idle']);
  });

  it('opens no microphone on the next channel', async () => {
    const { service, session, isHeard, push, join } = await onTheChannel();
    service.answers[press] = () => silence;
    void push();
    // Leaving releases the press that is still open. Its grant arrives during the next stay and
    // must be given back there by a second release, without opening the new microphone.
    session.joining.leaveChannel();
    await join();
    service.held[0]?.(granted);
    await pass(1);
    expect(isHeard()).toBe(false);
    expect(service.all(release)).toMatchObject([{ action: 'release' }, { floor_id: 'floor-a' }]);
  });
});

it('gives back a floor that is granted after the press was given up, though the button is still down', async () => {
  const { service, isHeard, push, release: letGo } = await onTheChannel();
  service.answers[press] = () => silence;
  void push();
  // Long enough for the press to time out. A grant after that must not open the microphone, since
  // the person has already been told that the press failed.
  await pass(11);
  service.held[0]?.(granted);
  await pass(1);
  expect(isHeard()).toBe(false);
  await letGo();
  expect(service.all(release)).toHaveLength(2);
});

it('gives the floor back when the sound is lost in the middle of a talk, and says that it is over', async () => {
  const { service, floors, isHeard, push, release: letGo } = await onTheChannel();
  await push();
  // With the new join unanswered, the sound stays lost for the rest of the test, so the release is
  // seen to go out even then.
  service.answers['ptt-join-request'] = () => silence;
  service.tell('ptt-error', { rejoin_required: true });
  expect([floors.at(-1), isHeard()]).toEqual(['reconnecting', false]);
  await letGo();
  expect(service.all(release)).toMatchObject([{ floor_id: 'floor-a' }]);
});

it('asks again right after a release, whose answer then changes nothing', async () => {
  const { service, floors, isHeard, push, release: letGo } = await onTheChannel();
  await push();
  service.answers[release] = () => silence;
  void letGo();
  await push();
  // This is the answer to the first talk's release. Taken for news of the present talk, it would
  // end the second one, which has been granted meanwhile.
  service.held[0]?.({ status: 'released' });
  await pass(1);
  expect(service.all(press)).toHaveLength(2);
  expect([floors.at(-1), isHeard()]).toEqual(['my granted', true]);
});

it('says that a talk is over, though a press that came to nothing is released before the answer', async () => {
  const { service, session, floors, push, release: letGo } = await onTheChannel();
  await push();
  service.answers[release] = () => silence;
  void letGo();
  // The second press is refused on the device and reaches no service. Unlike a real new press, it
  // must not make the first release's answer outdated, or the end of that talk would never be
  // shown.
  vi.spyOn(session.notices, 'allowsCustomerFeature').mockReturnValue(false);
  await push();
  await letGo();
  service.held[0]?.({ status: 'released' });
  await pass(1);
  expect(floors.at(-1)).toBe('my released');
});

it('does not say that a talk request timed out once the service has told everybody that the floor is free', async () => {
  const { service, floors, push, release: letGo } = await onTheChannel();
  await push();
  service.answers[release] = () => silence;
  const letting = letGo();
  // The message to everybody does the work of the missing answer. When the time for that answer
  // has run out, no timeout may be added to the three states.
  service.tell(release, { socket_id: 'socket-1' });
  await pass(11);
  await letting;
  expect(floors).toEqual(['my requesting', 'my granted', 'my released']);
});

it('shows the floor of a call for help, whatever becomes of the release before it', async () => {
  const { service, session, store, floors, isHeard, push, release: letGo } = await onTheChannel();
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
  await push();
  // The release stays open while the call for help begins, so that whatever its missing answer
  // leads to falls into the call. The floor and the microphone must then belong to the call.
  service.answers[release] = () => silence;
  void letGo();
  await session.sos.sosStart();
  service.tell('ptt-floor-granted', { socket_id: 'socket-1' });
  await pass(11);
  expect([floors.at(-1), isHeard()]).toEqual(['my granted', true]);
});

describe('a press is given back', () => {
  it.each<[string, (all: Awaited<ReturnType<typeof onTheChannel>>) => unknown]>([
    ['was never answered', () => pass(11)],
    [
      'waits while a sync names another speaker',
      ({ session }) => session.stay.floorEvents.applyFloorHolderFromState({ socket_id: 'ada', name: 'Ada' }),
    ],
    [
      'is not allowed any more',
      ({ session }) => vi.spyOn(session.notices, 'allowsCustomerFeature').mockReturnValue(false),
    ],
  ])('when it %s', async (_what, happens) => {
    const all = await onTheChannel();
    const { service, isHeard } = all;
    service.answers[press] = () => silence;
    void all.push();
    // Some of these steps are promises and others plain calls; await takes both.
    await happens(all);
    await all.release();
    expect(service.all(release)).toHaveLength(1);
    expect(isHeard()).toBe(false);
    // Letting go a second time sends nothing more, so the press is given back exactly once.
    await all.release();
    expect(service.all(release)).toHaveLength(1);
  });
});

describe('who speaks is read again soon after a press that', () => {
  const ada = { name: 'Ada', socket_id: 'ada', priority: 305 };
  // Ada is shown as speaking before the press, and a sync would name her again. The press covers
  // her up, so speaker gives false until the sync has been read, and then her name.
  async function whileAdaSpeaks() {
    const all = await onTheChannel();
    const { service, session } = all;
    service.tell(press, ada);
    service.answers['ptt-sync-state'] = () => ({ ok: true, producers: [], floor_holder: ada });
    const floor = () => session.stay.state.currentFloorState;
    return { ...all, speaker: () => PttFloorControlState.isTaken(floor()) && floor().name };
  }

  it.each([
    ['was refused', false],
    ['is not allowed at all', { status: 'denied', reason_code: 'ptt_not_allowed' }],
    ['was not answered', silence],
  ])('%s, but not before that is read', async (_how, answer) => {
    const { service, push, speaker } = await whileAdaSpeaks();
    service.answers[press] = () => answer;
    const answered = push();
    if (answer === silence) await pass(10);
    await answered;
    // The sync comes about 5 after the failure: at 4.9 the failure is still shown, and at 5.1 Ada
    // is back. Without it, she would seem silent until her next message.
    await pass(4.9);
    expect(speaker()).toBe(false);
    await pass(0.2);
    expect(speaker()).toBe('Ada');
  });

  it('was let go of before it was refused', async () => {
    const { service, push, release: letGo, speaker } = await whileAdaSpeaks();
    service.answers[press] = () => silence;
    void push();
    const released = letGo();
    // The refusal arrives after the button is up, and still has to bring about the later sync,
    // because the press had covered up Ada here too.
    service.held[0]?.(false);
    await released;
    expect(speaker()).toBe(false);
    await pass(5.1);
    expect(speaker()).toBe('Ada');
  });

  it('was refused, and ends no press that still waits for its answer', async () => {
    const { service, session, push } = await whileAdaSpeaks();
    service.answers[press] = () => silence;
    void push();
    // A press that waits has an answer of its own to come, so applyFloorHolderFromState leaves a
    // local 'requesting' as it is.
    session.stay.floorEvents.applyFloorHolderFromState(ada);
    expect(session.stay.state.currentFloorState).toMatchObject({ status: 'requesting', local: true });
  });

  it('nobody would have heard', async () => {
    const { session, push, speaker } = await whileAdaSpeaks();
    // With the voice known to be unheard, the press leaves Ada's floor on show, so no time has to
    // pass before she is seen.
    vi.spyOn(session.stay.media, 'whyUnheard', 'get').mockReturnValue('voice_not_sent');
    await push();
    expect(speaker()).toBe('Ada');
  });
});

it('keeps saying that a press timed out, whatever the service says late', async () => {
  const { service, session, floors, push, release: letGo } = await onTheChannel();
  service.answers[press] = () => silence;
  void push();
  await pass(10);
  await letGo();
  // The late grant and release are both dropped as echoes while a timeout is shown, and the empty
  // sync doesn't clear it either, because the press has just failed. After pass(6) that no longer
  // holds, and the same sync gives 'idle'.
  service.tell('ptt-floor-granted', { socket_id: 'socket-1' });
  service.tell(release, { socket_id: 'socket-1' });
  session.stay.floorEvents.applyFloorHolderFromState(undefined);
  expect(floors).toEqual(['my requesting', 'my timeout']);
  await pass(6);
  session.stay.floorEvents.applyFloorHolderFromState(undefined);
  expect(floors.at(-1)).toBe('idle');
});

it.each([release, 'ptt-floor-released'])(
  'takes no echo of a release (%s) for the end of the next press',
  async (echo) => {
    const { service, floors, isHeard, push, release: letGo } = await onTheChannel();
    await push();
    void letGo();
    const answered = push();
    // This echo has no request_id and comes while the second press is still waiting, so it can
    // only be about the first talk.
    service.tell(echo, { socket_id: 'socket-1' });
    await answered;
    const [first, second] = service
      .all(press)
      .map(({ request_id }) => ({ socket_id: 'socket-1', request_id }));
    // With a request_id the echo can be told apart even after the grant: the first press's id
    // changes nothing, the second's ends the talk.
    service.tell(echo, first);
    expect([floors.slice(2), isHeard()]).toEqual([['my requesting', 'my granted'], true]);
    service.tell(echo, second);
    expect(floors.at(-1)).toBe('my released');
  },
);

describe('without a microphone', () => {
  // The rejection is set after the join, so the microphone opened there goes on working until
  // unplug. From then on no other one can be opened.
  async function unplugged() {
    const all = await onTheChannel();
    getUserMedia.mockRejectedValue(new DOMException('Requested device not found', 'NotFoundError'));
    return { ...all, unplug: () => microphones.at(-1)?.unplug() };
  }

  it('a talk ends and no other begins, until there is one again', async () => {
    const { service, events, floors, isHeard, push, release: letGo, unplug } = await unplugged();
    await push();
    unplug();
    await pass(1);
    expect([floors.at(-1), events.voiceWay.value]).toEqual(['my denied', 'noMicrophone']);
    // The floor has gone back before the button is let go of; otherwise the channel would stay
    // taken by somebody nobody can hear.
    expect(service.all(release)).toMatchObject([{ floor_id: 'floor-a' }]);
    await letGo();
    await push();
    await pass(0.1);
    expect([floors.at(-1), service.all(release).length > 1]).toEqual(['my denied', true]);

    getUserMedia.mockReset();
    await push();
    await pass(3);
    expect([floors.at(-1), events.voiceWay.value, isHeard()]).toEqual(['my granted', 'open', true]);
    // So soon after the last time, no other one is looked for.
    unplug();
    await pass(0.1);
    expect([floors.at(-1), events.voiceWay.value]).toEqual(['my denied', 'noMicrophone']);
  });

  it('a talk ends when the permission is withdrawn', async () => {
    const { service, floors, push, unplug } = await unplugged();
    await push();
    // Here the permission is gone and not just the device, and the talk is over after pass(0.1).
    status.mockResolvedValue('denied');
    unplug();
    await pass(0.1);
    expect([floors.at(-1), service.all(release).length]).toEqual(['my denied', 1]);
  });

  it.each([
    'the microphone never opens',
    'the service never takes the voice',
    'the service does not answer about it',
  ])('a talk ends when %s', async (fault) => {
    const { service, session, events, floors, isHeard, push, release: letGo } = await onTheChannel();
    const takeTheVoice = service.answers['ptt-create-producer'];
    // Keeps hold of the hanging request for a microphone, so that it can be ended further down.
    // For the other two faults it stays a call that does nothing.
    let giveUp = () => {};
    const opening = () =>
      new Promise<never>((_, reject) => {
        giveUp = reject;
      });
    // Without this, the microphone from the join would be used again, and neither its opening nor
    // the offer of a new voice would take place.
    session.stay.microphone.dropCapture();
    if (fault === 'the microphone never opens') getUserMedia.mockImplementationOnce(opening);
    else {
      const isAnswered = fault === 'the service never takes the voice';
      service.answers['ptt-create-producer'] = () => (isAnswered ? { ok: false } : silence);
    }
    await push();
    await pass(4);
    const why = fault === 'the microphone never opens' ? 'noMicrophone' : 'refused';
    expect([floors.at(-1), events.voiceWay.value]).toEqual(['my denied', why]);
    expect(service.all(release)).toMatchObject([{ floor_id: 'floor-a' }]);
    await letGo();
    // A sync that names no holder would otherwise set the floor to 'idle' and wipe out the reason
    // before the person has seen it.
    session.stay.floorEvents.applyFloorHolderFromState(undefined);
    expect(floors.at(-1)).toBe('my denied');

    giveUp();
    Object.assign(service.answers, { 'ptt-create-producer': takeTheVoice });
    await pass(30);
    await push();
    await pass(10);
    expect([floors.at(-1), events.voiceWay.value, isHeard()]).toEqual(['my granted', 'open', true]);
  });

  it('a talk ends when its voice is refused, though something else was in the way already', async () => {
    const { session, floors, push } = await onTheChannel();
    const { media } = session.stay;
    await push();
    // A muted microphone alone doesn't end the talk. The refusal after it must, even though the
    // voice was already hindered by something else.
    microphones[0]?.mute();
    expect(floors.at(-1)).toBe('my granted');
    media.voiceWasTaken(false);
    expect(floors.at(-1)).toBe('my denied');
  });

  it('nobody is whispered to', async () => {
    const { service, session, events, unplug } = await unplugged();
    unplug();
    session.stay.whispers.pttWhispering('ada');
    await pass(1);
    expect([service.all('ptt-whispering'), events.whisperingTo.value]).toEqual([[], null]);
  });

  it('a call for help goes on, and is heard once there is one', async () => {
    const { session, store, events, isHeard, unplug } = await unplugged();
    const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
    const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
    await store.setStringValue('customer_channel_cache', JSON.stringify({ channels, policy_revision: 1 }));
    await session.sos.sosStart();
    // An ordinary talk would end here. The call keeps its claim on the microphone, and once one
    // can be opened again it is heard without another press.
    unplug();
    await pass(1);
    expect([session.sos.takesTheMicrophone, events.voiceWay.value]).toEqual([true, 'noMicrophone']);
    getUserMedia.mockReset();
    await pass(3);
    expect([isHeard(), events.voiceWay.value]).toEqual([true, 'open']);
  });
});
