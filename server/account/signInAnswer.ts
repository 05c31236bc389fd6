/*
 * Builds what the app is told after signing in, visiting or renewing. signInAnswer starts from
 * approval and user, and with a session adds what the person may do and, for guests, the visit.
 * Everything is read from the records at the time of the call, so a renewal also brings changes
 * made since the sign-in.
 */
import { capabilities } from '../../src/account/rights/AppPermissions.ts';
import { branchOf } from '../organisation/branches.ts';
import type { Approval, Organisation, Person } from '../organisation/records.ts';
import type { NewSession } from './sessions.ts';

/**
 * The Record type demands an entry for every approval, so a new one can't be forgotten here. The
 * undefined of an approved account drops out when the answer becomes JSON.
 */
const reasons: Record<Approval, string | undefined> = {
  approved: undefined,
  pending: 'customer_admin_review_required',
  rejected: 'customer_admin_rejected',
  disabled: 'customer_account_disabled',
};

export const approvalOf = ({ approval }: Person) => ({ status: approval, reason_code: reasons[approval] });

/** The answer to every way in, and to a renewal. Without a session it says why there is none. */
export function signInAnswer(organisation: Organisation, person: Person, session?: NewSession) {
  const answer = {
    approval: approvalOf(person),
    user: { user_id: String(person.id), display_name: person.name },
    server_time: new Date().toISOString(),
  };
  if (!session) return { ok: true, data: answer };
  const { passwordsFrom } = branchOf(organisation, person.panelCode);
  const principal = { must_change_password: person.mustChangePassword, password_from: passwordsFrom };
  return {
    ok: true,
    data: {
      ...answer,
      session,
      principal,
      ...rightsOf(organisation, person),
      ...visitOf(organisation, person),
    },
  };
}

/** The list of channels brings these again. */
export function rightsOf(organisation: Organisation, person: Person) {
  const { systems } = branchOf(organisation, person.panelCode);
  // A value set for the person wins, even false. Without one, a member may do all but
  // chat_clear_both and a visitor nothing: an unset ptt is true for a member and false for a
  // guest.
  const isAllowed = (key: string) =>
    person.permissions[key] ?? (person.visit === null && key !== 'chat_clear_both');
  // The name is that of the first system only, while the features of all are merged without
  // doubles: a, b and b, c give a, b, c.
  return {
    app_permissions: Object.fromEntries(capabilities.map((key) => [key, isAllowed(key)])),
    upload_limit_mb: organisation.uploadLimitMb,
    integration: {
      connected: systems.length > 0,
      name: systems[0]?.name ?? null,
      features: [...new Set(systems.flatMap(({ features }) => features))],
      systems,
    },
  };
}

function visitOf(organisation: Organisation, { name, panelCode, visit }: Person) {
  // The empty object adds no fields when spread, so a member's answer has no guest entries at all.
  if (!visit) return {};
  const { channelId, endsAt, mayTalk, mayChat } = visit;
  return {
    guest: true,
    guest_visit: {
      name,
      branch_name: branchOf(organisation, panelCode).name,
      expires_at: endsAt.toISOString(),
      seconds_left: Math.round((endsAt.getTime() - Date.now()) / 1000),
      may_talk: mayTalk,
      may_chat: mayChat,
    },
    guest_channel: { name: organisation.channels.find(({ id }) => id === channelId)?.name ?? '' },
  };
}
