/*
 * Tells an app on what terms a branch takes guests, and lets a guest in. Entry goes from the
 * branch and its door through the code and the free places to a new temporary person, a device and
 * an open session. The number of taken places is not stored: it follows from the people whose
 * visit has not yet ended, so ending a visit is enough to free one.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { branchToEnter } from '../organisation/branches.ts';
import { addPerson } from '../organisation/people.ts';
import type { Branch, GuestDoor, Organisation } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { Attempts } from './Attempts.ts';
import { addDevice, deviceOn, findDevice } from './devices.ts';
import { isTheSecret } from './secrets.ts';
import { openSession } from './sessions.ts';
import { signInAnswer } from './signInAnswer.ts';

/** The guest door: a visit to one channel, without an account. */
export function guestRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;
  const attempts: Attempts = new Attempts('guest_code_locked');

  api.get('/auth/guest-access', (request) => {
    const branch = branchToEnter(server, request);
    const door = branch.guestDoor;
    if (!door) return { ok: true, data: { allow_guest: false } };
    return {
      ok: true,
      data: {
        allow_guest: true,
        guest_channel: { name: organisation.channels.find(({ id }) => id === door.channelId)?.name },
        branch_name: branch.name,
        visit_minutes: door.visitMinutes,
        needs_code: door.code !== null,
        may_talk: door.mayTalk,
        may_chat: door.mayChat,
        place_free: visitsTo(organisation, branch).length < door.places,
      },
    };
  });

  api.post('/auth/guest', (request) => {
    const branch = branchToEnter(server, request);
    const door = branch.guestDoor;
    const device = deviceOn(request);
    const guest = readObject(readObject(request.body)?.guest) ?? {};
    const code = readText(guest.code)?.trim() ?? '';
    if (!door) throw new Refusal('guest_access_closed');
    if (door.code !== null) {
      // A missing code is refused before it can count as a wrong attempt.
      if (!code) throw new Refusal('guest_code_required');
      // Counted by network address, because the guest is not a person in the records yet.
      attempts.judge(request.ip, isTheSecret(code, door.code), 'guest_code_wrong');
    }
    const visits = visitsTo(organisation, branch);
    // An app that was closed during its visit comes back as somebody new.
    const earlier = visits.find(({ id: personId }) => findDevice(organisation, { ...device, personId }));
    // The visit about to be replaced does not count: with one place, held by this same device, 1 -
    // 1 is below 1 and the guest comes in.
    if (visits.length - (earlier ? 1 : 0) >= door.places) throw new Refusal('guest_capacity_full');
    // After the check for room, so a refused guest keeps the earlier visit.
    if (earlier?.visit) earlier.visit.endsAt = new Date();
    const person = addPerson(organisation, readText(guest.display_name)?.trim() || 'Guest', {
      email: '',
      panelCode: branch.panelCode,
      role: 'Guest',
      rank: 1,
      ...termsOf(door),
    });
    addDevice(organisation, person, device);
    return signInAnswer(organisation, person, openSession(organisation, person, device.fingerprintHash));
  });
}

function visitsTo({ people }: Organisation, { panelCode }: Branch) {
  // A visit that ends at this very moment no longer counts, which is why setting endsAt to now
  // frees the place at once.
  return people.filter(
    ({ panelCode: code, visit }) => code === panelCode && visit && visit.endsAt > new Date(),
  );
}

/** A guest may do what is named here, and nothing else. */
function termsOf({ channelId, visitMinutes, mayTalk, mayChat }: GuestDoor) {
  const endsAt = new Date(Date.now() + visitMinutes * 60_000);
  const always = ['ptt_tab', 'chat_tab', 'users_tab', 'users_channel', 'channel_join', 'chat_channel'];
  const writing = ['chat_send_text', 'chat_reply', 'chat_react', 'chat_edit', 'chat_delete_own'];
  // A door with mayTalk off and mayChat on gives the six basic keys and the five for writing, but
  // no ptt.
  const allowed = [...always, ...(mayTalk ? ['ptt'] : []), ...(mayChat ? writing : [])];
  return {
    visit: { channelId, endsAt, mayTalk, mayChat },
    permissions: Object.fromEntries(allowed.map((key) => [key, true])),
  };
}
