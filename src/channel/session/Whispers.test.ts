/*
 * Runs whispers in both directions through a whole session: those this person sends and those sent
 * to them. A test calls the whispers part or lets the service tell an event, lets time pass, and
 * then looks at the requests, the microphone, the notices and whose voices are heard. Requests and
 * microphone calls go into one shared list, so their order can be checked as well. A test that
 * wants another answer from the service replaces it before the whisper begins.
 */
import { BehaviorSubject, distinctUntilChanged, merge, skip } from 'rxjs';
import { describe, expect, it, vi } from 'vitest';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { AccountChoices } from '../../account/profile/AccountChoices.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChannelLink } from '../bloc/nextChannelLink.ts';
import { showChannelNotices } from '../showChannelNotices.ts';
import { timeInTest } from './timeInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { sessionOnAChannel, silence } from './SessionInTest.fixture.ts';
import { whisperIsAddressedTo } from './Whispers.ts';

/**
 * What pttWhispering does before its first await can be checked at once. Whatever follows the
 * service's answer needs a pass first, and a longer one where the request has to run out of time.
 */
const pass = timeInTest();

/** On a channel with Ada. `did` tells what is asked of the service about whispers, and what the microphone does. */
async function onTheChannel() {
  const all = await sessionOnAChannel();
  const { service, session, events } = all;
  const did: string[] = [];
  const { microphone } = session.stay;
  // Starting a whisper waits for this before it asks the service, so it has to resolve or no
  // request would go out.
  vi.spyOn(microphone, 'ensureVoiceCaptureReady').mockResolvedValue();
  vi.spyOn(microphone, 'resumeLocalProducer').mockImplementation(() => void did.push('microphone on'));
  vi.spyOn(microphone, 'pauseLocalProducer').mockImplementation(() => void did.push('microphone off'));
  for (const event of ['ptt-whispering', 'ptt-end-whispering']) {
    // A test that puts its own answer here also loses the entry in `did`, so the expected lists
    // there lack the request itself.
    service.answers[event] = () => {
      did.push(event);
      return { ok: true };
    };
  }
  const notices: string[] = [];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((text) => void notices.push(text));
  const channelLink = new BehaviorSubject<ChannelLink>('onTheChannel');
  // The notices depend on the link, so it must follow a break here. Nothing in this helper sets it
  // back to 'onTheChannel'.
  merge(events.disconnected, events.soundLost).subscribe(() => channelLink.next('reconnecting'));
  showChannelNotices(events, { channelLink, ownSos: events.ownSos });
  return { ...all, did, notices, whispers: session.stay.whispers };
}

it('says nothing of whispers to somebody whose organisation has none, whatever else they choose', async () => {
  const { service, session, store, notices } = await onTheChannel();
  // The choice is made as well, to show that the organisation's rule comes first: tellWhetherOpen
  // returns before it reads the person's own status, so not even a "no" is sent.
  void AccountChoices.choose(store, 'whisper', false);
  await store.setStringValue('active_server_id', 'field');
  const config = serverConfig({ feature_flags: { webrtc_ptt: true, whisper: false } });
  await store.setStringValue('customer_bootstrap_config', JSON.stringify(config));
  await store.setStringValue('customer_bootstrap_config_cached_at', new Date().toISOString());
  session.stay.whispers.tellWhetherOpen();
  service.tell('new-participant-joined', { socket_id: 'ben', name: 'Ben' });
  await pass(4);
  expect([service.all('ptt-whisper-status'), notices]).toEqual([[], []]);
});

describe('a whisper to somebody', () => {
  it('opens the microphone only when the others are off, and closes it at the end', async () => {
    const { whispers, did, service, events } = await onTheChannel();
    const told: (string | null)[] = [];
    events.whisperingTo.subscribe((target) => told.push(target));
    // A blank id is trimmed to nothing and returns before a whisper is noted. Only the second call
    // counts, and its ' ada ' reaches the service as 'ada'.
    whispers.pttWhispering(' ');
    whispers.pttWhispering(' ada ');
    await pass();
    // The request stands before the microphone. The other way round, the channel would hear the
    // first instant of the whisper.
    expect([did, whispers.isWhispering]).toEqual([['ptt-whispering', 'microphone on'], true]);
    expect(service.all('ptt-whispering')).toEqual([
      expect.objectContaining({ room: 'harbour', target: 'ada' }),
    ]);

    whispers.endPttWhispering();
    // The second end finds neither an own whisper nor a running one and returns, so the service
    // hears of one end, not two.
    whispers.endPttWhispering();
    expect(did.slice(2)).toEqual(['microphone off', 'ptt-end-whispering']);
    // The first null is the value held at subscribing. Starting and ending publish a target only
    // when it changes, so nothing is told twice.
    expect([told, whispers.isWhispering]).toEqual([[null, 'ada', null], false]);
  });

  it('closes the microphone to the channel before anything else, where they talk there', async () => {
    const { whispers, service, session, events } = await onTheChannel();
    const { floor, microphone } = session.stay;
    vi.spyOn(microphone, 'produceAudio').mockResolvedValue();
    service.answers['user-pushed-ptt-button'] = () => ({ status: 'granted' });
    const floors: string[] = [];
    events.floorControl.subscribe(({ status }) => floors.push(status));
    await floor.push('', '');
    expect(microphone.wantsToBeHeard).toBe(true);
    whispers.pttWhispering('ada');
    // Checked before time passes: the floor is released in the same call that starts the whisper,
    // not after the service has answered.
    expect(microphone.wantsToBeHeard).toBe(false);
    await pass();
    // The release has to reach the service first. It does because the whisper's own request waits
    // for the microphone to be ready.
    expect(service.sent.map(([event]) => event).slice(-2)).toEqual([
      'user-released-ptt-button',
      'ptt-whispering',
    ]);
    expect(floors).toEqual(['requesting', 'granted', 'released']);
    whispers.endPttWhispering();
    // The end of a whisper doesn't bring back the talk that it cut off; the person has to push
    // again.
    expect(microphone.wantsToBeHeard).toBe(false);
  });

  it('that ends before it was answered never opens the microphone', async () => {
    const { whispers, did, service, events } = await onTheChannel();
    service.answers['ptt-whispering'] = () => silence;
    whispers.pttWhispering('ada');
    await pass();
    expect(whispers.isWhispering).toBe(true);
    whispers.endPttWhispering();
    // The late "ok" finds that its whisper is no longer the current one. Starting compares the
    // object made at the press, not the target, so an old answer could not open the microphone for
    // a newer whisper to the same person either.
    service.held[0]?.({ ok: true });
    await pass();
    expect(did).not.toContain('microphone on');
    expect(events.whisperingTo.value).toBeNull();
  });

  it.each([
    ['refused', { ok: false, reason: 'whisper_closed' }],
    ['not answered', silence],
  ])('is over when it is %s, and the person is told', async (_how, answer) => {
    const { whispers, did, service, notices } = await onTheChannel();
    service.answers['ptt-whispering'] = () => answer;
    whispers.pttWhispering('ada');
    // Long enough for the unanswered request to give up. After that, silence takes the same way as
    // a refusal.
    await pass(11);
    // The end is sent even after a refusal or silence, as the service may have begun the whisper
    // although its answer never came.
    expect(did).toEqual(['microphone off', 'ptt-end-whispering']);
    expect(notices).toContain('That person cannot be whispered to right now.');
  });

  it.each([
    ['takes no whispers any more', 'ptt-whisper-status'],
    ['has left', 'peer-disconnected'],
  ])('ends with a word when the other one %s', async (_what, event) => {
    const { whispers, did, service, notices, events } = await onTheChannel();
    // One payload serves both events: the status matters for 'ptt-whisper-status', while the
    // leaving of a member goes by the id.
    const closes = (socket_id: string) => service.tell(event, { socket_id, status: false });
    // The second round shows that a whisper ended this way leaves nothing behind: a new one to the
    // same person starts, and its end adds exactly one more notice.
    for (const times of [1, 2]) {
      whispers.pttWhispering('ada');
      await pass();
      // Ben is not the target, so his leaving or closing must not touch the whisper to Ada.
      closes('ben');
      expect([events.whisperingTo.value, notices.length]).toEqual(['ada', times - 1]);
      closes('ada');
      expect([events.whisperingTo.value, notices.length]).toEqual([null, times]);
    }
    expect(notices[0]).toBe('That person cannot be whispered to right now.');
    expect(did.slice(-2)).toEqual(['microphone off', 'ptt-end-whispering']);
  });

  it.each([
    ['its own event', { event: 'ptt-end-whispering' }],
    ['what it says when it is asked for everything', { event: null }],
  ])('ends with a word when the service says so by %s', async (_how, { event }) => {
    const { whispers, did, service, notices, events, session } = await onTheChannel();
    whispers.pttWhispering('ada');
    // The answer must have come by now. What the state says ends a whisper only once it is
    // running, so one that is still being asked for would survive it.
    await pass();
    if (event) service.tell(event, { socket_id: session.line.socket?.id, reason: 'sos', target: 'ada' });
    else whispers.applyWhisperFromState({ ok: true, whispering_to: null });
    // The service already knows of this end, so 'ptt-end-whispering' is not sent back to it.
    expect(did.slice(2)).toEqual(['microphone off']);
    expect(events.whisperingTo.value).toBeNull();
    expect(notices).toEqual(['That person cannot be whispered to right now.']);
  });
});

it('goes on to the next one when the service tells of the end of the one before', async () => {
  const { whispers, service, notices, events, session } = await onTheChannel();
  whispers.pttWhispering('ada');
  await pass();
  whispers.endPttWhispering();
  whispers.pttWhispering('ben');
  await pass();
  // The end names Ada, but the current whisper goes to Ben, so it is ignored. Without that
  // comparison, a late message would cut off the new whisper.
  service.tell('ptt-end-whispering', { socket_id: session.line.socket?.id, target: 'ada' });
  expect([events.whisperingTo.value, notices]).toEqual(['ben', []]);
});

it('lets two who whisper to each other hear nobody else until the last of both has ended', async () => {
  const { whispers, service, session } = await onTheChannel();
  const { state } = session.stay;
  // No focus at all means that everybody is heard, which is not the same as an empty list.
  const hearsAlone = () => [...(state.focusedProducers ?? ['everybody'])];
  const sheWhispers = (socket_id: string, producer_id = `voice of ${socket_id}`) =>
    service.tell('ptt-whispering', { socket_id, target: 'socket-1', producer_id });
  whispers.pttWhispering('ada');
  sheWhispers('ada');
  whispers.endPttWhispering();
  expect(hearsAlone()).toEqual(['voice of ada']);
  whispers.pttWhispering('ada');
  // Without a target, the end is taken as meant for this person. Their own whisper to Ada is still
  // on, so she stays the only one heard, now by her member id instead of her voice.
  service.tell('ptt-end-whispering', { socket_id: 'ada' });
  expect(hearsAlone()).toEqual(['ada']);
  // Whoever whispers to them is heard, whomever they whisper to themselves.
  sheWhispers('eve');
  whispers.endPttWhispering();
  whispers.pttWhispering('ada');
  // Eve whispers to this person and Ada is whispered to by them, and Eve comes first. Ada would be
  // heard alone again once Eve ends.
  expect(hearsAlone()).toEqual(['voice of eve']);
  service.tell('ptt-end-whispering', { socket_id: 'eve' });
  whispers.endPttWhispering();
  expect(hearsAlone()).toEqual(['everybody']);
  // Which voice is theirs, not every service says.
  whispers.pttWhispering('ada');
  // An empty id is not replaced by the default, which is for a missing argument. With no voice
  // named, the focus falls back to the member's id.
  sheWhispers('eve', '');
  expect(hearsAlone()).toEqual(['eve']);
  whispers.endPttWhispering();
  expect(hearsAlone()).toEqual(['eve']);
});

it('ends a whisper with the sound of the channel, also for the other one, and with a word', async () => {
  const { whispers, did, notices, session, events } = await onTheChannel();
  whispers.pttWhispering('ada');
  await pass();
  session.stay.breakOff({ keepsMicrophone: true });
  // The end must be told before the own whisper is forgotten; otherwise Ada would go on hearing
  // nobody else.
  expect([did.at(-1), events.whisperingTo.value]).toEqual(['ptt-end-whispering', null]);
  expect(notices).toEqual(['Your voice does not go out.']);
});

const breaks = {
  'the connection breaks': ({ service }) => service.breakConnection(),
  'the sound breaks': ({ session }) =>
    session.stay.state.sendTransport?.emit('connectionstatechange', 'failed'),
  'the sound breaks again at once': async ({ session }) => {
    // The transport is looked up anew for each failure, so the second one strikes whichever the
    // session holds after the pause.
    session.stay.state.sendTransport?.emit('connectionstatechange', 'failed');
    await pass(10);
    session.stay.state.sendTransport?.emit('connectionstatechange', 'failed');
  },
} satisfies Record<string, (channel: Awaited<ReturnType<typeof onTheChannel>>) => unknown>;

it.each(Object.entries(breaks))('lets nobody whisper unheard when %s', async (_what, happens) => {
  const channel = await onTheChannel();
  const { whispers, did, notices, events } = channel;
  await happens(channel);
  await pass(0.1);
  // Emptied in place, since the spy keeps pushing into this same array. What the break itself said
  // is dropped, and only the answer to the press is left.
  notices.length = 0;
  whispers.pttWhispering('ada');
  await pass(0.1);
  // The press is turned down before a whisper is noted: no request, no microphone, one notice.
  expect([did, notices, whispers.isWhispering]).toEqual([[], ['Your voice does not go out.'], false]);
  expect(events.whisperingTo.value).toBeNull();
});

it('says that a whisper was refused also to somebody who is on their way back to the channel', async () => {
  const { whispers, service, notices } = await onTheChannel();
  // The way back never completes, so the whisper is tried while the session is still rejoining.
  service.answers['ptt-join-request'] = () => silence;
  service.answers['ptt-whispering'] = () => ({ ok: false, reason: 'not_on_channel' });
  service.breakConnection();
  await pass(2);
  notices.length = 0;
  whispers.pttWhispering('ada');
  await pass();
  expect(notices).toEqual(['That person cannot be whispered to right now.']);
});

it('ends a whisper once more when the service has not heard of its end', async () => {
  const { whispers, did } = await onTheChannel();
  whispers.pttWhispering('ada');
  await pass();
  // The service and this side agree that the whisper is on, so nothing is sent.
  whispers.applyWhisperFromState({ ok: true, whispering_to: 'ada' });
  expect(did).not.toContain('ptt-end-whispering');
  whispers.endPttWhispering();
  // Here they disagree: the own whisper is over, yet the service still names Ada. The end goes out
  // again, as she would otherwise stay cut off from the others.
  whispers.applyWhisperFromState({ ok: true, whispering_to: 'ada' });
  expect(did.slice(-2)).toEqual(['ptt-end-whispering', 'ptt-end-whispering']);
});

describe('a whisper to this person', () => {
  const whisper = { room: 'harbour', name: 'Ada', socket_id: 'ada', target: 'socket-1', producer_id: 'p1' };

  async function listening() {
    const all = await onTheChannel();
    const heard: string[] = [];
    // The first value is what the stream held before the test. Repeated nulls are dropped because
    // an end may be published when no whisper is on.
    all.events.whisperToMe.pipe(skip(1), distinctUntilChanged()).subscribe((whisper) => {
      heard.push(`${whisper?.name ?? 'end'}`);
    });
    const focus = vi.spyOn(all.session.stay.speakers, 'focusOnProducer');
    return { ...all, heard, focus };
  }

  it('is heard alone until it ends', async () => {
    const { service, heard, focus, session, store } = await listening();
    service.tell('ptt-whispering', whisper);
    expect(focus.mock.calls).toEqual([['p1']]);
    // A whisper between two others: its target is neither of this person's ids nor that of the
    // whisper being heard, so Ada's goes on.
    service.tell('ptt-end-whispering', { socket_id: 'eve', target: 'ben' });
    expect(heard).toEqual(['Ada']);
    service.tell('ptt-end-whispering', { socket_id: 'ada' });
    expect(heard).toEqual(['Ada', 'end']);

    await store.setStringValue('socket_id', 'before the break');
    // The live id is 'socket-1', but the whisper names the stored one, and either is accepted.
    service.tell('ptt-whispering', { ...whisper, target: 'before the break' });
    await store.setStringValue('socket_id', 'socket-1');
    // By now this id is neither the live nor the stored one. The end still counts because it
    // matches the target kept with the whisper.
    service.tell('ptt-end-whispering', { socket_id: 'ada', target: 'before the break' });
    // Takes the last two entries out of the list, so that the check below sees only what comes
    // after.
    expect(heard.splice(2)).toEqual(['Ada', 'end']);

    service.tell('ptt-whispering', whisper);
    session.stay.whispers.applyWhisperFromState({ ok: true, whispered_by: 'ada' });
    session.stay.whispers.applyWhisperFromState({ ok: true });
    // No whisper is left to end, so the repeated answer changes nothing.
    session.stay.whispers.applyWhisperFromState({ ok: true });
    expect(heard.slice(2)).toEqual(['Ada', 'end']);
  });

  it('is not heard when it is for another one, from somebody blocked, or not wanted', async () => {
    const { service, heard, session, hooks } = await listening();
    service.tell('ptt-whispering', { ...whisper, target: 'ben' });
    // The account id has to be known first, as blocking goes by account while a whisper carries
    // only a socket id.
    service.tell('new-participant-joined', { socket_id: 'ada', name: 'Ada', account_id: 7 });
    hooks.isBlocked = (userId) => userId === 7;
    service.tell('ptt-whispering', whisper);
    // The block is lifted so that the last whisper can be turned away by the person's choice
    // alone.
    hooks.isBlocked = () => false;
    void AccountChoices.choose(session.store, 'whisper', false);
    session.stay.whispers.tellWhetherOpen();
    expect(service.all('ptt-whisper-status')).toEqual([expect.objectContaining({ status: false })]);
    service.tell('ptt-whispering', whisper);
    expect(heard).toEqual([]);
  });

  it('ends as soon as the whisperer is blocked, and only then is everybody else heard', async () => {
    const { service, heard, session, hooks } = await listening();
    service.tell('new-participant-joined', { socket_id: 'ada', name: 'Ada', account_id: 7 });
    service.tell('ptt-whispering', whisper);
    session.stay.whispers.mayBeUnwanted();
    expect(heard).toEqual(['Ada']);
    hooks.isBlocked = (userId) => userId === 7;
    session.stay.whispers.mayBeUnwanted();
    const { focusedProducers, shutOutMembers } = session.stay.state;
    // Everybody is heard again, yet Ada stays shut out: her last words may still be on their way.
    // She is shut out before the focus is lifted, or they would slip through.
    expect([heard, focusedProducers, [...shutOutMembers]]).toEqual([['Ada', 'end'], null, ['ada']]);
    // The service still counts it as a whisper.
    session.stay.whispers.applyWhisperFromState({ ok: true, whispered_by: 'ada' });
    expect([heard.length, [...shutOutMembers]]).toEqual([2, ['ada']]);
  });

  it('ends as soon as this person takes whispers no more', async () => {
    const { service, heard, session } = await listening();
    service.tell('ptt-whispering', whisper);
    session.stay.whispers.tellWhetherOpen();
    expect(heard).toEqual(['Ada']);
    void AccountChoices.choose(session.store, 'whisper', false);
    session.stay.whispers.tellWhetherOpen();
    const { focusedProducers, shutOutMembers } = session.stay.state;
    expect([heard, focusedProducers, [...shutOutMembers]]).toEqual([['Ada', 'end'], null, ['ada']]);
  });

  it('ends with the whisperer, though the service tells only that they have left', async () => {
    const { service, heard, session } = await listening();
    for (const socket_id of ['ada', 'ben']) service.tell('new-participant-joined', { socket_id });
    service.tell('ptt-whispering', whisper);
    service.tell('peer-disconnected', { socket_id: 'ben' });
    expect(heard).toEqual(['Ada']);
    service.tell('peer-disconnected', { socket_id: 'ada' });
    expect([heard, session.stay.state.focusedProducers]).toEqual([['Ada', 'end'], null]);
  });

  it('finds them by either of their ids', () => {
    expect(whisperIsAddressedTo(' old ', 'new', 'old')).toBe(true);
    expect(whisperIsAddressedTo('new', 'new', 'old')).toBe(true);
    // An empty target is nobody, even where the stored id is empty too and would match.
    expect(whisperIsAddressedTo('', null, '')).toBe(false);
  });
});
