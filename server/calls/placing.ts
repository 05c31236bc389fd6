/*
 * Starts calls to one colleague, to several, or to a whole conversation. Each way first checks
 * that the caller may call and isn't on a call, then whom it can reach, and ends in ring, which
 * stores the call and wakes the callees. A refusal is thrown before anything is stored. A direct
 * call fails with the reason of its one callee, while a group leaves out those it can't reach.
 */
import { randomUUID } from 'node:crypto';
import type { Capability } from '../../src/account/rights/AppPermissions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels/channels.ts';
import { colleaguesOf, conversationsOf, namedIn } from '../chat/Conversation.ts';
import { restrictionOn } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal, type RefusalCode } from '../Refusal.ts';
import { callOf } from './progress.ts';
import type { Call, Party } from './records.ts';
import { wakeForTheRing } from './wakeCallees.ts';

export function placeCall(server: PracticeServer, caller: Person, calleeId: unknown): Call {
  const { organisation } = server;
  needToCall(organisation, caller, 'call_start', 'customer_call_placing_off');
  // The id comes unchecked from the request. Strict comparison means that "2" as text finds
  // nobody.
  const callee = colleaguesOf(organisation, caller).find((one) => one.id === calleeId && one !== caller);
  if (!callee) throw new Refusal('customer_call_bad_callee');
  const code = whyUnreachable(server, caller, callee);
  if (code) throw new Refusal(code);
  return ring(server, caller, [callee], false);
}

export function placeGroupCall(server: PracticeServer, caller: Person, calleeIds: unknown[]): Call {
  const { organisation } = server;
  needToCall(organisation, caller, 'group_call', 'customer_group_call_off');
  // A set, so that [5, 5] counts as one person.
  const ids = new Set(calleeIds.filter((id) => id !== caller.id));
  // Two have to be asked for, but ringGroup goes ahead if only one of them can be reached.
  if (ids.size < 2) throw new Refusal('customer_group_call_needs_two');
  return ringGroup(
    server,
    caller,
    colleaguesOf(organisation, caller).filter(({ id }) => ids.has(id)),
  );
}

/** Everybody in a conversation. That of a channel is the one which the caller is on, or was admitted to last. */
export function callConversation(
  server: PracticeServer,
  caller: Person,
  asked: Record<string, unknown>,
): Call {
  const { organisation } = server;
  needToCall(organisation, caller, 'group_call', 'customer_group_call_off');
  // The channel is taken from the server's admissions, not from the request. Channels the caller
  // no longer belongs to are passed over.
  const channel_id = organisation.admissions.findLast(
    ({ personId, channelId }) => personId === caller.id && isChannelOf(organisation, caller, channelId),
  )?.channelId;
  const { scope, group_id } = asked;
  const conversation = namedIn({ scope, group_id, channel_id }, conversationsOf(organisation, caller));
  if (!conversation) throw new Refusal('customer_call_scope_unknown');
  return ringGroup(
    server,
    caller,
    conversation.members.filter((one) => one !== caller),
  );
}

function ringGroup(server: PracticeServer, caller: Person, wanted: Person[]): Call {
  const callees = wanted.filter((one) => !whyUnreachable(server, caller, one));
  if (callees.length === 0) throw new Refusal('customer_group_call_no_reachable');
  return ring(server, caller, callees, true);
}

function ring(server: PracticeServer, caller: Person, callees: Person[], isGroup: boolean): Call {
  const { calls } = server.organisation;
  const startedAt = new Date();
  // Since no call is ever taken out, length plus one is unique and rises with time, as the paging
  // of the history needs.
  const call: Call = {
    number: calls.all.length + 1,
    id: `call-${randomUUID()}`,
    isGroup,
    caller: { ...rung(caller), state: 'joined', joinedAt: startedAt },
    callees: callees.map(rung),
    startedAt,
    answeredAt: null,
    end: null,
  };
  // From now on callOf finds this call for everybody in it, which makes them unavailable to other
  // callers.
  calls.all.push(call);
  wakeForTheRing(server, call);
  return call;
}

/**
 * With heardAt null nobody is dropped for silence until their app has asked about the call.
 */
const rung = ({ id }: Person): Party => ({
  personId: id,
  state: 'ringing',
  joinedAt: null,
  leftAt: null,
  declineReason: '',
  linkQuality: null,
  heardAt: null,
  hadVoice: false,
});

/**
 * A restriction on calls outweighs any right, and a right that isn't set counts as refused.
 */
function may(organisation: Organisation, person: Person, capability: Capability): boolean {
  const isRestricted = restrictionOn(person)?.restricts.includes('calls');
  return !isRestricted && rightsOf(organisation, person).app_permissions[capability] === true;
}

/**
 * Rights come first, so somebody without them gets that code even during a call.
 */
function needToCall(organisation: Organisation, caller: Person, right: Capability, code: RefusalCode): void {
  if (!may(organisation, caller, right)) throw new Refusal(code);
  if (callOf(organisation, caller)) throw new Refusal('customer_call_already_active');
}

/** Nobody learns by calling that they are blocked. */
function whyUnreachable(server: PracticeServer, caller: Person, callee: Person): RefusalCode | undefined {
  const { organisation, signaling } = server;
  const { blocked } = organisation.chat;
  // Whom the caller has blocked gets the same code as a stranger.
  if (blocked[caller.id]?.includes(callee.id)) return 'customer_call_bad_callee';
  const isFree = may(organisation, callee, 'call_answer') && !callOf(organisation, callee);
  // Being blocked shares its code with being busy or not allowed to answer, so the caller can't
  // tell them apart.
  if (!isFree || blocked[callee.id]?.includes(caller.id)) return 'customer_call_callee_unavailable';
  // Only rooms that are channels of the callee count. The room of a call doesn't.
  const isOnAChannel = signaling
    .connectionsOf(callee)
    .some(({ room }) => room && isChannelOf(organisation, callee, room.id));
  if (isOnAChannel && !callee.profile.acceptsCallsOnChannel) return 'customer_call_not_while_on_channel';
  return undefined;
}

const isChannelOf = (organisation: Organisation, person: Person, room: string) =>
  channelsOf(organisation, person).some(({ id }) => id === room);
