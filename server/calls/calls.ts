/*
 * Registers the routes by which an app starts, follows and ends calls. Every request finds out who
 * asks, lets overdue time take effect on all running calls, and only then does its own work.
 * Routes for one call go through action, which changes the asker's part and answers with the call
 * as it stands afterwards.
 */
import type { FastifyInstance } from 'fastify';
import { readInt, readList, readObject, readText } from '../../src/host/readers.ts';
import { LinkQuality } from '../../src/network/LinkWatch.ts';
import { whoAsks } from '../account/sessions.ts';
import { type Asked, Chatter } from '../chat/Chatter.ts';
import { faceOf } from '../chat/colleagues.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { callAnswer, historyRow } from './callAnswers.ts';
import { callConversation, placeCall, placeGroupCall } from './placing.ts';
import { answer, callOf, catchUp, decline, leave } from './progress.ts';
import { type Call, isOnOrRung, type Party, partyOf } from './records.ts';

export function callRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;

  // Because catchUp runs before the handler, a call whose time is up has ended before anybody can
  // answer it. A body that isn't an object counts as empty.
  const route = (path: string, handle: (asker: Chatter, asked: Asked, callId?: string) => object) =>
    api.post<{ Params: { id?: string } }>(`/calls/${path}`, (request) => {
      const asker = new Chatter(server, whoAsks(organisation, request).person);
      catchUp(server);
      return { ok: true, data: handle(asker, readObject(request.body) ?? {}, request.params.id) };
    });

  /** Other people's calls are refused like those that don't exist. */
  const action = (name: string, act: (call: Call, own: Party, asked: Asked) => void) =>
    route(`:id/${name}`, (asker, asked, callId) => {
      const call = organisation.calls.all.findLast(({ id }) => id === callId);
      const own = call && partyOf(call, asker.person.id);
      if (!call || !own) throw new Refusal('customer_call_not_found');
      // Set after catchUp, so a request that comes too late doesn't save its sender from being
      // dropped for silence.
      own.heardAt = new Date();
      act(call, own, asked);
      return callAnswer(asker, call, own);
    });

  // The app also asks this to learn whether its session still holds.
  route('incoming', (asker) => {
    // This may also be a call they are already on, hence the check for ringing.
    const call = callOf(organisation, asker.person);
    const own = call && partyOf(call, asker.person.id);
    return { call: call && own?.state === 'ringing' ? callAnswer(asker, call, own) : null };
  });
  route('history', history);

  route('start', (asker, asked) => {
    const call = fromAnApp(placeCall(server, asker.person, asked.callee_user_id));
    return callAnswer(asker, call, call.caller);
  });
  route('group/start', (asker, asked) =>
    groupAnswer(asker, fromAnApp(placeGroupCall(server, asker.person, readList(asked.callee_user_ids)))),
  );
  route('group/start-conversation', (asker, asked) =>
    groupAnswer(asker, fromAnApp(callConversation(server, asker.person, asked))),
  );

  action('answer', answer);
  action('reject', (call, own, { reason }) => decline(server, call, own, readText(reason) ?? ''));
  action('end', (call, own) => leave(server, call, own));
  action('state', (_call, own, { link }) => {
    // A quality that isn't recognised leaves the last known one in place.
    own.linkQuality = LinkQuality.fromWire(readText(readObject(link)?.quality) ?? '') ?? own.linkQuality;
  });
}

/**
 * Starts the clock of silence for a caller with an app. Without it heardAt would stay null until
 * their next question, and they couldn't be dropped.
 */
function fromAnApp(call: Call): Call {
  call.caller.heardAt = call.startedAt;
  return call;
}

function groupAnswer(asker: Chatter, { id, callees }: Call) {
  return { group_room: id, peers: callees.map(({ personId }) => faceOf(asker, personId)) };
}

/** What is over for them, newest first. */
function history(asker: Chatter, asked: Asked) {
  const { all, pageSize, historyNamesRunning } = asker.organisation.calls;
  // Without a cursor everything is below Infinity, so the first page starts at the newest call.
  const before = readInt(asked.before_id) ?? Infinity;
  const past = all.toReversed().flatMap((call) => {
    const own = partyOf(call, asker.person.id);
    // A group call that still goes on is past for whoever left, declined or missed it.
    const isNamed = own && (call.end || !isOnOrRung(own) || (historyNamesRunning && own === call.caller));
    return isNamed && call.number < before ? { call, own } : [];
  });
  const page = past.slice(0, pageSize);
  // With four past calls and pages of three this is true, and the cursor is the number of the
  // third. Numbers only rise, so new calls don't shift later pages.
  const has_more = past.length > page.length;
  return {
    calls: page.map(({ call, own }) => historyRow(asker, call, own)),
    has_more,
    next_before_id: has_more ? page.at(-1)?.call.number : null,
  };
}
