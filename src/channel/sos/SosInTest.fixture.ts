/*
 * Puts a person on the harbour channel and gives tests what they need to watch a call for help.
 * onAChannelWithSos stores the channel's permissions and lets two colleagues join, then subscribes
 * to the notices before it starts the SOS part, so that those given at the start are caught too.
 * hooksToTheSos ties a headset's controls to that same session.
 */
import { skip } from 'rxjs';
import { vi } from 'vitest';
import type { SosEvent, SosEventReportResult } from '../session/SessionHooks.ts';
import { type sessionInTest, sessionOnAChannel } from '../session/SessionInTest.fixture.ts';
import type { SosHooks } from './SosFromTheHeadset.ts';

export const ada = { room: 'harbour', name: 'Ada', socket_id: 'ada', request_id: 'sos-1' };
export const ben = { room: 'harbour', name: 'Ben', socket_id: 'ben', request_id: 'sos-2' };

/** A headset's way to the real call for help. Nobody looks at notices. */
export const hooksToTheSos = ({ session, events }: Awaited<ReturnType<typeof sessionInTest>>): SosHooks => ({
  isInFront: () => true,
  ownSos: () => events.ownSos,
  openCountdown: (seconds) => session.sos.countDown(seconds),
  endSosAndLeave: () => void session.sos.sosEnd(),
  showOwnSosNotice() {},
  clearOwnSosNotice() {},
});

/** On a channel that takes calls for help, with two colleagues. `told` holds what this person is told of theirs. */
export async function onAChannelWithSos(
  pass: (seconds?: number) => Promise<unknown>,
  { can_send_sos = true } = {},
) {
  const all = await sessionOnAChannel();
  const { store, service, session, events, hooks } = all;
  const permissions = { can_listen: true, can_speak: true, can_send_sos };
  const channels = [{ channel_id: 'harbour', name: 'Harbour', permissions }];
  await store.setStringValue('customer_channel_cache', JSON.stringify({ policy_revision: 1, channels }));
  for (const colleague of [ada, ben]) service.tell('new-participant-joined', colleague);
  await pass(4);
  const told: string[] = [];
  events.guardrailNotice.subscribe(({ text }) => told.push(text));
  events.sosSubmission.subscribe(({ message }) => told.push(message));
  session.sos.start();
  session.sos.takeUp('kim');
  const stands: string[] = [];
  // The first value emitted is left out. The same kind twice in a row counts once: sending,
  // sending, unconfirmed gives two entries.
  events.ownSos.pipe(skip(1)).subscribe(({ kind }) => stands.at(-1) === kind || stands.push(kind));
  const alerts = () => session.stay.state.activeSos.map(({ name }) => name);
  const asked = () => service.sent.map(([event]) => event).filter((event) => event.endsWith('-sos'));
  const isOpen = () => session.stay.microphone.wantsToBeHeard;
  const report = vi.fn(async (_event: SosEvent): Promise<SosEventReportResult> => 'sent');
  // The event comes as a promise. Where that fails, the await throws before `report` is called, so
  // a test sees no report at all.
  hooks.reportSosEvent = async (event) => report(await event);
  return { ...all, sos: session.sos, told, stands, alerts, asked, isOpen, report };
}
