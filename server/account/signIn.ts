/*
 * Lets people in who already have an account. Both routes first find the branch, then the person,
 * and put the outcome to the shared Attempts, which refuses a failure and holds back whoever fails
 * too often. What passes goes to letIn, which checks ban, approval and device in that order and
 * opens a session only at the end. The order decides what a stranger can learn: nothing about the
 * account is told before the secret fits.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { branchToEnter, panelCodeOn } from '../organisation/branches.ts';
import { banOn, findPerson } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { Attempts } from './Attempts.ts';
import { admitDevice, deviceOn } from './devices.ts';
import { isTooShort, refuseForeignPasswords } from './passwords.ts';
import { isTheSecret } from './secrets.ts';
import { openSession } from './sessions.ts';
import { signInAnswer } from './signInAnswer.ts';

/** The ways in for people who have an account: by password, and the first time by activation code. */
export function signInRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;
  // The written type is needed: judge narrows person to somebody found, and TypeScript allows that
  // only on a variable with an explicit type.
  const attempts: Attempts = new Attempts('customer_auth_too_many_attempts');

  api.post('/auth/login', (request) => {
    const branch = branchToEnter(server, request);
    const { identifier, secret } = credentialsOn(request);
    const person = findPerson(organisation, identifier);
    const isRight = isTheSecret(secret, person?.password);
    // Failures count by person, so that name, address and capitals add up to one total; a name
    // nobody has counts by itself.
    attempts.judge(person?.id ?? identifier, person && isRight, 'customer_auth_invalid_credentials');
    // Only somebody who knows the password hears more about the account.
    if (person.panelCode !== branch.panelCode) {
      throw new Refusal(panelCodeOn(request) ? 'customer_auth_wrong_branch' : 'branch_not_named');
    }
    return letIn(organisation, person, request);
  });

  api.post('/auth/activate', (request) => {
    const branch = branchToEnter(server, request);
    refuseForeignPasswords(branch);
    const { identifier, secret, activationCode } = credentialsOn(request);
    const isMeant = ({ panelCode, activationCode: code }: Person) =>
      panelCode === branch.panelCode && isTheSecret(activationCode, code);
    // Where codes are switched off this is false, and is judged just like a wrong code.
    const person = branch.activationCodes && organisation.people.find(isMeant);
    // No account is known until a code fits, so failures count by the address of the request.
    attempts.judge(request.ip, person, 'activation_code_invalid');
    if (!identifier) throw new Refusal('activation_email_required');
    const { email } = person;
    if (email && email.toLowerCase() !== identifier) throw new Refusal('activation_email_mismatch');
    if (!email && findPerson(organisation, identifier)) throw new Refusal('activation_email_taken');
    if (isTooShort(secret)) throw new Refusal('activation_password_too_short');
    // The code is spent only here, after every check on the input. The address is stored in small
    // letters, as credentialsOn gives it.
    Object.assign(person, { email: identifier, password: secret, activationCode: null });
    return letIn(organisation, person, request);
  });
}

/**
 * Fields that are missing or not text become empty strings. The secret is passed on exactly as
 * typed, since spaces and capitals belong to it.
 */
function credentialsOn({ body }: FastifyRequest) {
  const credentials = readObject(readObject(body)?.credentials) ?? {};
  const text = (key: string) => readText(credentials[key]) ?? '';
  return {
    identifier: text('login_identifier').trim().toLowerCase(),
    secret: text('secret'),
    activationCode: text('activation_code').trim().toUpperCase(),
  };
}

/** An account that may not come in is told how it stands; a device that may not is refused. */
function letIn(organisation: Organisation, person: Person, request: FastifyRequest) {
  const ban = banOn(person);
  if (ban) throw new Refusal('customer_account_banned', { message: ban.summary });
  if (person.approval !== 'approved') return signInAnswer(organisation, person);
  const device = deviceOn(request);
  // This has to come before openSession, so that a device turned away never gets a session.
  admitDevice(organisation, person, device);
  return signInAnswer(organisation, person, openSession(organisation, person, device.fingerprintHash));
}
