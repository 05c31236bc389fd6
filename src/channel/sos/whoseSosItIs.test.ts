/*
 * Plays the service to a session on a computer while the same account has a phone on the channel,
 * and checks which call for help each start or end is taken to concern. Every test begins with
 * onTheComputer, feeds in messages with `service.tell`, lets time run with `pass`, and compares
 * the request ids that the computer has sent. Two dangers shape the cases: a service may take the
 * end of one call for that of another, and a device may lose its line without its call being over.
 */
import { expect, it } from 'vitest';
import { microphoneInTest } from '../sound/VoiceInTest.fixture.ts';
import '../../ui/texts/homeTexts.ts';
import { admit, silence, silenceMedia } from '../session/SessionInTest.fixture.ts';
import { timeInTest } from '../session/timeInTest.fixture.ts';
import { VoiceSession } from '../session/VoiceSession.ts';
import { ada, ben, onAChannelWithSos } from './SosInTest.fixture.ts';

const pass = timeInTest();
microphoneInTest();

/** The call for help from this person's phone. Here is their computer. */
const phone = { room: 'harbour', name: 'Kim', socket_id: 'phone', request_id: 'sos-phone', account_id: 7 };
/**
 * The same account and the same request id on a new line: only the socket id tells a device that
 * has come back from what it was before.
 */
const phoneAgain = { ...phone, socket_id: 'phone again' };

/**
 * The stored account '7' is the `account_id` of the phone, which makes it this person's own other
 * device and not a colleague's. It is on the channel before a test does anything.
 */
async function onTheComputer() {
  const here = await onAChannelWithSos(pass);
  const { service, store } = here;
  await store.setStringValue('active_account_id', '7');
  service.tell('new-participant-joined', phone);
  await pass(5);
  // Each call maps the messages sent so far into a new array, so a list kept as `before` does not
  // grow with later ones.
  const idsOf = (event: string) => service.all(event).map(({ request_id }) => request_id);
  return {
    ...here,
    started: () => idsOf('ptt-start-sos'),
    ended: () => idsOf('ptt-end-sos'),
    /** The one from here, by somebody who means it: they end it once more when it is told again. */
    endElsewhere() {
      // Both ends carry the payload of the first start, and no time passes between them. A single
      // end can be a mix-up, and is answered with a new start while the phone is there.
      for (const _once of [1, 2]) service.tell('ptt-end-sos', service.all('ptt-start-sos')[0]);
    },
    // Cora has no account id and no call of her own. Her coming is the occasion on which the
    // computer may tell the channel again what is on or over.
    somebodyComes: () => service.tell('new-participant-joined', { socket_id: 'cora', name: 'Cora' }),
    /** Their phone is there when they are let in again. Some services leave it to its app to tell of its call. */
    comesBackTo(alert: object | null, { byItsApp = false } = {}) {
      // With null, the phone is listed as present but nothing says whether it is calling.
      const tell = () => alert && service.tell('ptt-start-sos', alert);
      service.answers['ptt-join-request'] = ({ room }) => {
        // The letting in runs only after this handler has returned its `ok`. The phone is listed
        // under its old socket id, and its alert follows at once or 4 seconds later.
        queueMicrotask(() => {
          service.letIn(room, { existingPeers: [phone] });
          if (byItsApp) setTimeout(tell, 4_000);
          else tell();
        });
        return { ok: true };
      };
    },
  };
}

// The own call that is over would be told as over to whoever comes. A service could take that for
// the end of the phone's call, so no further end may go out while the phone calls.
it('goes on when the line of its device breaks, whatever has ended on another one before', async () => {
  const { sos, service, ended, somebodyComes } = await onTheComputer();
  await sos.sosStart();
  await sos.sosEnd();
  const before = ended();
  service.tell('ptt-start-sos', phone);
  somebodyComes();
  await pass(10);
  service.tell('new-participant-joined', phoneAgain);
  // The end under the old socket id arrives when the phone is already back on a new line, and its
  // start follows directly. Together they are one call that has moved, not one that is over.
  service.tell('ptt-end-sos', phone);
  service.tell('ptt-start-sos', phoneAgain);
  await pass(20);
  expect(ended()).toEqual(before);
});

it('goes on when another device comes back that has ended one without a line', async () => {
  const { sos, service, ended, comesBackTo } = await onTheComputer();
  await sos.sosStart();
  // Silence is set before the break, so that the end below finds no service to take it and has to
  // be kept for later.
  service.refuses = () => silence;
  service.breakConnection();
  await sos.sosEnd();
  comesBackTo(phone, { byItsApp: true });
  service.refuses = () => undefined;
  await pass(60);
  // The end is held back both in the 4 seconds before the phone's app speaks up and while its call
  // is on. It goes out only after the phone's own end.
  expect(ended()).toEqual([]);
  service.tell('ptt-end-sos', phone);
  await pass(6);
  const [mine] = service.all('ptt-start-sos');
  expect(ended()).toEqual([mine?.request_id]);
});

// The number says how many ends may follow what happens: 1 is the own id told once more, 0 is
// silence because the phone may still be calling.
it.each<[string, number, (here: Awaited<ReturnType<typeof onTheComputer>>) => unknown]>([
  [
    'to their other device that comes back, and may have ended its own',
    1,
    ({ service }) => {
      service.tell('peer-disconnected', phone);
      service.tell('new-participant-joined', phoneAgain);
    },
  ],
  [
    'to nobody while that one goes on calling',
    0,
    ({ service }) => {
      service.tell('peer-disconnected', phone);
      service.tell('new-participant-joined', phoneAgain);
      service.tell('ptt-start-sos', phoneAgain);
    },
  ],
  [
    'to nobody at the moment when that one comes back',
    0,
    async ({ service, somebodyComes }) => {
      service.tell('peer-disconnected', phone);
      somebodyComes();
      // The phone is back 2.9 seconds after Cora came, and calls at 3.1. An end that her coming
      // has set off must not slip out in between.
      await pass(2.9);
      service.tell('new-participant-joined', phoneAgain);
      await pass(0.2);
      service.tell('ptt-start-sos', phoneAgain);
    },
  ],
  ['to nobody while that one is there, and about to say so', 0, ({ somebodyComes }) => somebodyComes()],
  [
    'to nobody after a break in which that one may have said so',
    0,
    async ({ service, comesBackTo }) => {
      // The phone is there after the break, but its start may have been missed. When it then loses
      // its line, its silence is no proof that it has ended.
      comesBackTo(null);
      service.breakConnection();
      await pass(3);
      service.tell('peer-disconnected', phone);
    },
  ],
])('is told as over again %s', async (_toWhom, times, happens) => {
  const here = await onTheComputer();
  const { sos, service, started, ended } = here;
  service.tell('ptt-start-sos', phone);
  await sos.sosStart();
  // The service sends the computer's own start back to it, after that of the phone, and further
  // down its end too. The phone's call is never ended by name.
  service.tell('ptt-start-sos', service.all('ptt-start-sos')[0]);
  await sos.sosEnd();
  service.tell('ptt-end-sos', service.all('ptt-start-sos')[0]);
  await pass(10);
  const before = ended().length;
  await happens(here);
  await pass(30);
  // started() begins with the own id, so a count of 1 expects exactly that id and a count of 0
  // expects an empty list.
  expect(ended().slice(before)).toEqual(started().slice(0, times));
});

// Three things in turn do not release the waiting end: the phone's loss of its line, a long quiet
// time, and its return without a word. Only an end from the phone does.
it('ends once it is known that one on another device is over, which was lost from the channel during a break', async () => {
  const { sos, service, started, ended, comesBackTo } = await onTheComputer();
  await sos.sosStart();
  service.tell('ptt-start-sos', phone);
  comesBackTo(null);
  service.breakConnection();
  await sos.sosEnd();
  await pass(3);
  service.tell('peer-disconnected', phone);
  await pass(30);
  expect(ended()).toEqual([]);
  // It may have lost its line again before it could say that it goes on.
  service.tell('new-participant-joined', phoneAgain);
  await pass(30);
  expect(ended()).toEqual([]);
  // It comes from the new socket id with the same request id, and still counts as the end of the
  // call begun on the old line.
  service.tell('ptt-end-sos', phoneAgain);
  await pass(6);
  expect(ended()).toEqual([started()[0]]);
});

it('can be ended for all with the one on another device, which has gone for good during a break', async () => {
  const { sos, service, started, ended, alerts } = await onTheComputer();
  await sos.sosStart();
  service.tell('ptt-start-sos', phone);
  service.breakConnection();
  await sos.sosEnd();
  await pass(30);
  // The own end is waiting for a call whose device is gone, so nothing would ever release it.
  // `isLeftElsewhere` is what lets the person decide.
  expect([sos.isLeftElsewhere, ended()]).toEqual([true, []]);
  await sos.endTheOneElsewhere();
  await pass(6);
  // The order matters: the phone's call is ended first, and then the own end that had waited for
  // it.
  expect(ended()).toEqual([phone.request_id, started()[0]]);

  // Where nothing waits for it, it may as well be over. The end of one in another channel doesn't.
  await sos.ends.end({ room: 'gate', requestId: 'sos-gate', wasOut: false });
  service.tell('ptt-start-sos', phone);
  service.breakConnection();
  await pass(30);
  expect(alerts()).toEqual([]);
});

it('is told as over before the ones that have ended earlier, which a service may take for it', async () => {
  const { sos, service, started, ended } = await onTheComputer();
  await sos.sosStart();
  await sos.sosEnd();
  await pass(10);
  await sos.sosStart();
  const before = ended().length;
  service.refuses = () => silence;
  service.breakConnection();
  await sos.sosEnd();
  service.refuses = () => undefined;
  await pass(60);
  // With A and then B started, the ends after the break must be B, A. The Set drops starts that
  // were told twice and keeps their order, and reverse puts the latest first.
  expect(ended().slice(before)).toEqual([...new Set(started())].reverse());
});

it('is not cut off by the one on another device, on whose talk it has cut in', async () => {
  const { sos, service, started, stands } = await onTheComputer();
  await sos.sosStart();
  service.tell('user-pushed-ptt-button', ada);
  service.tell('user-released-ptt-button', ada);
  await pass(0.1);
  service.tell('ptt-end-sos', service.all('ptt-start-sos')[0]);
  service.tell('ptt-start-sos', phone);
  await pass(10);
  // The end of this call comes together with a start from the phone, so the phone has taken its
  // place. The computer gives way and sends no second start, which would cut the phone off in
  // turn.
  expect([started().length, stands.at(-1)]).toEqual([1, 'stopped']);
});

// After 1 second the new page tells the end once more. After 1,200 it keeps quiet, since that end
// could by then hit a call from another device.
it.each([
  ['soon ends for whoever had no line', 1, 1],
  ['much later is not told of: by then, another device may call', 1_200, 0],
])('that was over when the page of its caller began anew %s', async (_what, seconds, times) => {
  const { sos, service, ended, somebodyComes, ...here } = await onTheComputer();
  const { store, events, hooks, liveState, connectivity } = here;
  await sos.sosStart();
  await sos.sosEnd();
  await pass(seconds);
  if (seconds > 1) somebodyComes();
  await pass(5);
  const before = ended();
  // The page is gone, and has told nobody.
  here.session.line.socket?.off();
  here.session.stay.end();
  here.session.end();
  const { openSocket } = service;
  // The new session is given the store of the old one, where the call that is over was kept.
  // Nothing else is told to it about that call.
  const next = new VoiceSession(store, events, { hooks, liveState, openSocket, connectivity });
  silenceMedia(next);
  next.sos.start();
  next.sos.takeUp('kim');
  await admit(store, 'harbour');
  await next.connection.connect();
  await next.joining.joinRoom('harbour', 'Kim');
  await pass(10);
  expect(ended()).toHaveLength(before.length + times);
});

it('that was ended without a line ends also where the service has given it to another device', async () => {
  const { sos, service, started, ended, comesBackTo } = await onTheComputer();
  await sos.sosStart();
  service.refuses = () => silence;
  service.breakConnection();
  await sos.sosEnd();
  // The phone's socket now carries the id of the call made here. A call with an id of its own
  // would hold the end back; this one is the very call to be ended.
  comesBackTo({ ...phone, request_id: started()[0] });
  service.refuses = () => undefined;
  await pass(60);
  // Sets are compared because the end may be told more than once; what counts is that no other id
  // is ended.
  expect(new Set(ended())).toEqual(new Set(started()));
});

it.each(['lost', 'late'])('is told to whoever came while its answer was %s', async (how) => {
  const { sos, service, started, stands, somebodyComes } = await onTheComputer();
  service.answers['ptt-start-sos'] = () => silence;
  // This is not awaited, because its answer is held back while the steps below have to run.
  void sos.sosStart();
  service.tell('ptt-start-sos', service.all('ptt-start-sos')[0]);
  somebodyComes();
  await pass(4);
  // This hands over the withheld answer at last. In the 'lost' case none ever comes, and both must
  // end alike: one repeat for Cora, no third start, and a live call.
  if (how === 'late') service.held[0]?.({ status: 'granted' });
  await pass(2);
  expect([started().length, stands.at(-1)]).toEqual([2, 'live']);
});

it('is told again to whoever came while the service had trouble', async () => {
  const { sos, service, started, somebodyComes } = await onTheComputer();
  await sos.sosStart();
  service.answers['ptt-start-sos'] = () => ({ ok: false, error: 'server_error' });
  somebodyComes();
  await pass(4);
  delete service.answers['ptt-start-sos'];
  await pass(30);
  // The first start was granted, the one for Cora met `server_error`, and the third follows once
  // the trouble is over. sosTroubleIn counts that error as unanswered, so it is no refusal and the
  // call is tried again.
  expect(started()).toHaveLength(3);
});

it('that was ended elsewhere is told as over to whoever comes, as long as its page says that it has stopped', async () => {
  const { sos, started, ended, stands, endElsewhere, somebodyComes } = await onTheComputer();
  await sos.sosStart();
  endElsewhere();
  await pass(10);
  const before = ended().length;
  somebodyComes();
  await pass(10);
  // Cora may know the call from before, so she is told its end once, with its own id, while the
  // page still shows 'stopped'.
  expect([stands.at(-1), ended().slice(before)]).toEqual(['stopped', [started()[0]]]);
});

it('that has stopped with its page does not keep them from ending the one on another device', async () => {
  const { sos, service, ended, stands } = await onTheComputer();
  await sos.sosStart();
  service.answers['ptt-start-sos'] = () => ({ ok: false, error: 'sos_denied' });
  service.breakConnection();
  await pass(10);
  // The call was already out when the service refused it after the break, so it becomes 'stopped'
  // and not 'notSent'.
  expect(stands.at(-1)).toBe('stopped');
  service.tell('new-participant-joined', phone);
  service.tell('ptt-start-sos', phone);
  service.tell('peer-disconnected', phone);
  await sos.endTheOneElsewhere();
  // The phone's id alone is sent. The own call that has stopped neither holds this end back nor is
  // told as over along with it.
  expect(ended()).toEqual([phone.request_id]);
});

it('that was ended elsewhere is ended again when its device has a line, and doubts that, and then left alone', async () => {
  const { sos, service, ended } = await onTheComputer();
  service.tell('ptt-start-sos', phone);
  service.tell('peer-disconnected', phone);
  await sos.endTheOneElsewhere();
  service.tell('ptt-end-sos', phone);
  await pass(20);
  const before = ended().length;
  service.tell('new-participant-joined', phoneAgain);
  // The phone, back on its line, takes the end for a mix-up and starts again. It is ended anew for
  // the first and the second time, and the third start, after this loop, is left alone: two more
  // ends in all.
  for (const times of [1, 2]) {
    service.tell('ptt-start-sos', phoneAgain);
    await pass();
    expect(ended().slice(before)).toEqual(Array(times).fill(phone.request_id));
    service.tell('ptt-end-sos', phoneAgain);
  }
  // An older app sends it again as the same one.
  service.tell('ptt-start-sos', phoneAgain);
  await pass(30);
  expect(ended()).toHaveLength(before + 2);
});

it('that was ended elsewhere is ended again though it is told before they are back on the channel themselves', async () => {
  const { sos, service, session, store, ended, comesBackTo } = await onTheComputer();
  service.tell('ptt-start-sos', phone);
  service.tell('peer-disconnected', phone);
  await sos.endTheOneElsewhere();
  service.tell('ptt-end-sos', phone);
  session.joining.leaveChannel();
  await store.removeKey('room_name');
  await pass(20);
  expect(ended()).toEqual([phone.request_id]);
  // The phone's start is told right after the letting in, so it can arrive before the session has
  // settled on the channel. The earlier decision to end it must have outlasted the leaving.
  comesBackTo(phone);
  await admit(store, 'harbour');
  await session.connection.connect();
  await session.joining.joinRoom('harbour', 'Kim');
  await pass(10);
  expect(ended()).toEqual([phone.request_id, phone.request_id]);
});

it('is ended from another device also where the service tells no ids', async () => {
  const { sos, service, alerts, ended } = await onTheComputer();
  const { request_id, ...nameless } = phone;
  service.tell('ptt-start-sos', nameless);
  service.tell('peer-disconnected', phone);
  await sos.endTheOneElsewhere();
  // Only the number is checked, as the alert brought no id that the end could repeat.
  expect(ended()).toHaveLength(1);
  service.tell('ptt-end-sos', nameless);
  expect([sos.isLeftElsewhere, alerts()]).toEqual([false, []]);
});

it('goes on when the service takes the end of an earlier one for it, and stops when it is ended once more', async () => {
  const { sos, service, started, ended, stands, isOpen, endElsewhere } = await onTheComputer();
  await sos.sosStart();
  const [mine] = service.all('ptt-start-sos');
  // Each single end is answered with a start under the same id, which makes 2 and then 3 in all.
  // The long wait keeps the second end from being taken as the confirmation of the first.
  for (const times of [2, 3]) {
    service.tell('ptt-end-sos', mine);
    await pass();
    expect([stands.at(-1), isOpen(), started()]).toEqual(['live', true, Array(times).fill(mine?.request_id)]);
    await pass(100);
  }
  endElsewhere();
  await pass(10);
  // Two ends in a row are meant. The starts stay at 3, and the computer sends no end of its own.
  expect([stands.at(-1), isOpen(), started().length, ended()]).toEqual(['stopped', false, 3, []]);
});

it('that somebody ends while none of their other devices is there stops at once, also in the next channel', async () => {
  const { sos, service, session, store, stands } = await onTheComputer();
  // It repeats the latest start, because the id and the room change between the calls here.
  const endIt = () => service.tell('ptt-end-sos', service.all('ptt-start-sos').at(-1));
  service.tell('peer-disconnected', phone);
  await sos.sosStart();
  endIt();
  // No time passes before this check: with no other device of theirs there, one end cannot be
  // meant for another call, so it counts at once.
  expect(stands.at(-1)).toBe('stopped');

  // The end of the one in the first channel can't be told from the next.
  await sos.sosStart();
  // sosDecision refuses a channel that the device knows nothing of, so the next one must be in the
  // cache with the right to send an SOS before it is joined.
  const permissions = { can_listen: true, can_speak: true, can_send_sos: true };
  const channels = [{ channel_id: 'gate', name: 'Gate', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  await session.joining.joinRoom('gate', 'Kim');
  await pass(10);
  expect([stands.at(-1), sos.room]).toEqual(['live', 'gate']);
  endIt();
  expect(stands.at(-1)).toBe('stopped');
});

// Both cases are exceptions to the rule that one end is enough when no other device is there:
// something still leaves open which call was meant.
it.each<[string, (here: Awaited<ReturnType<typeof onTheComputer>>) => unknown]>([
  [
    'hears late of the end of an earlier one from here',
    async ({ sos, service }) => {
      await sos.sosStart();
      // The end of the earlier call is never answered, so an end that arrives later may belong to
      // that one.
      service.answers['ptt-end-sos'] = () => silence;
      void sos.sosEnd();
      await pass(10);
    },
  ],
  [
    'has not said who is there, and takes the end of another one for it',
    async ({ service }) => {
      service.answers['ptt-join-request'] = ({ room }) => {
        // An undefined list is not an empty one: the service leaves open who is there, so the
        // phone cannot be ruled out.
        queueMicrotask(() => service.letIn(room, { existingPeers: undefined }));
        return { ok: true };
      };
      service.breakConnection();
      await pass(10);
    },
  ],
])('goes on with none of their other devices in sight when the service %s', async (_what, happens) => {
  const here = await onTheComputer();
  const { sos, service, stands } = here;
  service.tell('peer-disconnected', phone);
  await happens(here);
  await sos.sosStart();
  service.tell('ptt-end-sos', service.all('ptt-start-sos').at(-1));
  await pass();
  expect(stands.at(-1)).toBe('live');
});

it('is told again when the service may have ended it with one on another device that nobody here knows', async () => {
  const { sos, service, started } = await onTheComputer();
  await sos.sosStart();
  service.tell('ptt-end-sos', phone);
  await pass();
  // The ended id was never announced here, yet the service may have closed this call with it. A
  // second start makes sure that it is still on.
  expect(started()).toHaveLength(2);
});

it('has its end told again when the service has ended another one in its place', async () => {
  const { sos, service, started, ended } = await onTheComputer();
  await sos.sosStart();
  service.answers['ptt-end-sos'] = () => {
    // It removes itself first, so only the first end meets this mix-up and the repeated one gets
    // the usual answer.
    delete service.answers['ptt-end-sos'];
    service.tell('ptt-end-sos', phone);
    return { status: 'ended' };
  };
  await sos.sosEnd();
  await pass(30);
  expect(ended()).toEqual([started()[0], started()[0]]);
});

it('goes on when two devices have cut each other off, and the service has this one after all', async () => {
  const { sos, service, started, stands, isOpen } = await onTheComputer();
  await sos.sosStart();
  const [mine] = service.all('ptt-start-sos');
  service.tell('ptt-end-sos', mine);
  service.tell('ptt-start-sos', phone);
  // The computer gives way at once, microphone included, before it is known which of the two calls
  // the service has kept.
  expect([stands.at(-1), isOpen()]).toEqual(['stopped', false]);
  service.tell('ptt-end-sos', phone);
  service.tell('ptt-start-sos', mine);
  await pass();
  // The service names this call again after ending the phone's, so it is taken up as it was.
  // However often it is started, there is one id.
  expect([stands.at(-1), isOpen(), new Set(started()).size]).toEqual(['live', true, 1]);
});

it('that the service has ended is another one when it is sent again', async () => {
  const { sos, started, ended, endElsewhere } = await onTheComputer();
  await sos.sosStart();
  endElsewhere();
  await sos.sosStart();
  const [first, second] = started();
  // A new press after the end makes a new call with a new id, and the old id is told as over, so
  // the two cannot be mixed up.
  expect([second === first, ended()]).toEqual([false, [first]]);
});

it('waits with its end for a later one, however late its own answer has come', async () => {
  const { sos, service, started, ended } = await onTheComputer();
  service.answers['ptt-start-sos'] = () => silence;
  void sos.sosStart();
  service.tell('ptt-start-sos', service.all('ptt-start-sos')[0]);
  service.tell('ptt-start-sos', phone);
  await pass(3);
  // The grant comes after the phone's start although this call was made earlier. Going by the time
  // of the answer would make it the later one, and its end would not wait.
  service.held[0]?.({ status: 'granted' });
  await pass();
  await sos.sosEnd();
  await pass(20);
  expect(ended()).toEqual([]);
  service.tell('ptt-end-sos', phone);
  await pass(6);
  expect(ended()).toEqual([started()[0]]);
});

it.each<[string, (here: Awaited<ReturnType<typeof onTheComputer>>, words: object) => void]>([
  ['ends it', ({ service }, words) => service.tell('ptt-end-sos', words)],
  ['calls for help', ({ service }, words) => service.tell('ptt-start-sos', words)],
])('stays when a colleague %s in the name of a caller without a line', async (_what, does) => {
  const here = await onTheComputer();
  const { service, session } = here;
  // Ada gets account 1 and Ben account 2, so that a line can be matched to its owner by more than
  // the name.
  for (const [account_id, who] of [ada, ben].entries())
    service.tell('new-participant-joined', { ...who, account_id: account_id + 1 });
  service.tell('ptt-start-sos', ada);
  service.tell('peer-disconnected', ada);
  // Ada's words arrive on Ben's socket. Neither an end nor a start from there may remove or
  // replace the alert that she left behind without a line.
  does(here, { ...ada, socket_id: ben.socket_id });
  expect(session.stay.state.activeSos.map(({ socketId }) => socketId)).toContain(ada.socket_id);
  // They come back, and end it.
  service.tell('new-participant-joined', { ...ada, account_id: 1, socket_id: 'ada again' });
  // This socket is new as well, but it joined with account 1, so the end is hers and clears the
  // alert kept under her old socket id.
  service.tell('ptt-end-sos', { ...ada, socket_id: 'ada again' });
  expect(session.stay.state.activeSos.map(({ socketId }) => socketId)).not.toContain(ada.socket_id);
});
