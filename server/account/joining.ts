/*
 * Takes a request for an account and leaves a person whose approval is pending, together with the
 * device that asked. A device with an earlier request can get that one's receipt back instead of a
 * second person. New requests pass the checks of the branch, the contact and the password before
 * anything is stored, so a refusal leaves no trace in the records.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { branchToEnter } from '../organisation/branches.ts';
import { addPerson, findPerson } from '../organisation/people.ts';
import type { Branch, Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { addDevice, deviceOn } from './devices.ts';
import { isTooShort } from './passwords.ts';
import { approvalOf } from './signInAnswer.ts';

/** People without an account ask for one. Whoever answers them changes the new person's approval. */
export function joinRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;

  api.post('/registration-requests', (request, reply) => {
    const branch = branchToEnter(server, request);
    const device = deviceOn(request);
    const asked = readObject(readObject(request.body)?.requested_user) ?? {};
    const text = (key: string) => readText(asked[key])?.trim() ?? '';
    // The secret is not trimmed: spaces at its ends belong to the password.
    const [name, contact, secret] = [text('display_name'), text('contact'), readText(asked.secret)];
    if (!name) throw new Refusal('request_malformed');

    // Comes before the checks of the branch, so somebody who asked earlier can still learn the
    // outcome after the branch has closed or filled up.
    const earlier = earlierRequest(organisation, device.fingerprintHash, contact);
    if (earlier) {
      const approval = { ...approvalOf(earlier), reason_code: 'duplicate_device' };
      return reply.code(409).send({ ...receiptFor(earlier), approval });
    }
    refuseWhereNobodyCanJoin(organisation, branch);
    if (findPerson(organisation, contact)) throw new Refusal('activation_email_taken');
    // A request may come without a password, which is then stored as null.
    if (secret && isTooShort(secret)) throw new Refusal('password_too_short');

    const person = addPerson(organisation, name, {
      email: contact,
      password: secret || null,
      approval: 'pending',
      panelCode: branch.panelCode,
      role: 'New member',
      askedToJoinAt: new Date(),
    });
    // The device is approved at once; it is the person who has to wait.
    addDevice(organisation, person, device);
    return { ok: true, data: receiptFor(person) };
  });
}

const receiptFor = (person: Person) => ({
  registration_id: `registration-${person.id}`,
  approval: approvalOf(person),
  submitted_at: person.askedToJoinAt?.toISOString(),
});

/** A device asks for one account at a time. */
function earlierRequest(
  { people, devices }: Organisation,
  fingerprintHash: string,
  contact: string,
): Person | undefined {
  const own = devices.filter((device) => device.fingerprintHash === fingerprintHash);
  // A pending request is found whatever contact is given now. Once answered, it is found just for
  // the same contact, so a rejected person can ask again under another.
  return people.find(
    ({ id, email, approval, askedToJoinAt }) =>
      askedToJoinAt &&
      own.some(({ personId }) => personId === id) &&
      (approval === 'pending' || email.toLowerCase() === contact.toLowerCase()),
  );
}

function refuseWhereNobodyCanJoin({ people }: Organisation, branch: Branch): void {
  if (!branch.takesNewMembers) throw new Refusal('customer_joining_closed');
  // Guests take no member's place, but people still waiting do.
  const members = people.filter(
    ({ panelCode, visit, approval }) =>
      panelCode === branch.panelCode && !visit && (approval === 'approved' || approval === 'pending'),
  );
  if (branch.places !== null && members.length >= branch.places) throw new Refusal('customer_branch_full');
}
