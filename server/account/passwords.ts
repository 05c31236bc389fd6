/*
 * Lets a signed-in person replace their password, and holds the rules that a new one has to meet.
 * A request passes the branch, then the current password, then the new one; the person's record
 * changes after the last check. Success ends the person's other sessions and spares the one that
 * asked. The length rule also serves requests to join.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { branchOf } from '../organisation/branches.ts';
import type { Branch, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal, type RefusalCode } from '../Refusal.ts';
import { Attempts } from './Attempts.ts';
import { isTheSecret } from './secrets.ts';
import { endSessions, whoseSession } from './sessions.ts';

/** With or without a number behind them; the empty one stands for a number alone. */
const common = ['', 'password', 'qwertyuiop', 'letmein', 'iloveyou', 'welcome'];

export function passwordRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  const attempts: Attempts = new Attempts('customer_auth_too_many_attempts');

  api.post('/auth/password', (request) => {
    const { person, session } = whoseSession(organisation, request);
    const body = readObject(request.body) ?? {};
    const [typed, again, current] = ['new_password', 'new_password_confirmation', 'current_password'].map(
      (key) => readText(body[key]),
    );
    refuseForeignPasswords(branchOf(organisation, person.panelCode));
    // Whoever has to change it has just signed in with it.
    if (!person.mustChangePassword) {
      if (!current) throw new Refusal('current_password_required');
      // Counted by person, so a change of device brings no new attempts. A right answer clears the
      // count even if the new password is then refused.
      attempts.judge(person.id, isTheSecret(current, person.password), 'current_password_wrong');
    }
    // If both are missing they are equal, and the length check refuses them.
    if (typed !== again) throw new Refusal('password_confirmation_mismatch');
    const problem = problemWith(typed ?? '', person);
    if (problem) throw new Refusal(problem);
    person.password = typed ?? '';
    person.mustChangePassword = false;
    endSessions(organisation, person, 'password_changed', session);
    return { ok: true, data: {} };
  });
}

/**
 * Counts code points, so an emoji that takes two units of length is one character here.
 */
export const isTooShort = (password: string): boolean => [...password].length < 10;

/** Where the workplace looks after passwords, nobody gets one here. */
export function refuseForeignPasswords({ passwordsFrom: system }: Branch): void {
  if (!system) return;
  const message = `Your password is the one you have for ${system}. Sign in with it, and change it there.`;
  throw new Refusal('password_managed_by_system', { system, message });
}

function problemWith(password: string, { password: old, handle }: Person): RefusalCode | null {
  if (isTooShort(password)) return 'password_too_short';
  if (password.length > 128) return 'password_too_long';
  if (isTheSecret(password, old)) return 'password_reused';
  // Password123 becomes password, amara123456 becomes the handle amara, and 839205716483 becomes
  // the empty text; all three are too common.
  const word = password.toLowerCase().replace(/\d+$/, '');
  return [...common, handle].includes(word) ? 'password_too_common' : null;
}
