/*
 * Sends guardrail notices through `showChannelNotices` by a plain Subject and checks which of them
 * become toasts. The first test only counts calls of `warning`, while the other two announce a
 * host and read the cards that are showing. All of them go through the one
 * `AppNotifications.instance`, so what a test leaves there has to be cleared before the next.
 */
import { BehaviorSubject, Subject } from 'rxjs';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import type { ChannelLink } from './bloc/nextChannelLink.ts';
import type { ClientGuardrailNotice } from './ClientGuardrailNotice.ts';
import { showChannelNotices } from './showChannelNotices.ts';
import { OwnSos } from './sos/OwnSos.ts';

afterEach(() => vi.restoreAllMocks());

/**
 * BehaviorSubjects, since the code under test reads `.value` of both at the moment a notice
 * arrives.
 */
const onTheChannel = (link: ChannelLink = 'onTheChannel', ownSos = OwnSos.none) => ({
  channelLink: new BehaviorSubject(link),
  ownSos: new BehaviorSubject(ownSos),
});

// Offline shows nothing whatever the link is, as there is no branch for it.
it.each<[ClientGuardrailNotice['quality'], ChannelLink, boolean]>([
  ['lowConnectivity', 'onTheChannel', true],
  ['lowConnectivity', 'connecting', true],
  ['lowConnectivity', 'reconnecting', false],
  ['offline', 'onTheChannel', false],
  ['online', 'onTheChannel', true],
  ['online', 'connecting', false],
])('a notice while the connection is %s and the person is %s: %s', (quality, link, isShown) => {
  const warning = vi.spyOn(AppNotifications.instance, 'warning');
  const guardrailNotice = new Subject<ClientGuardrailNotice>();
  showChannelNotices({ guardrailNotice }, onTheChannel(link));
  guardrailNotice.next({ text: 'This feature is disabled by Customer policy.', quality });
  expect(warning).toHaveBeenCalledTimes(isShown ? 1 : 0);
});

it('has a refusal read also while a card tells of the bad connection', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const guardrailNotice = new Subject<ClientGuardrailNotice>();
  showChannelNotices({ guardrailNotice }, onTheChannel());
  const refusal = 'This feature is disabled by Customer policy.';
  const quality = 'lowConnectivity';
  // Both notices about the connection share one `dedupeKey`, so the second text takes the place of
  // the first. The refusal has no key, and three notices end as two cards.
  guardrailNotice.next({ text: 'The connection is poor.', quality, aboutConnection: true });
  guardrailNotice.next({ text: 'You are offline.', quality, aboutConnection: true });
  guardrailNotice.next({ text: refusal, quality });
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['You are offline.', refusal]);
});

it('leaves it to the page of an SOS to say why none was sent', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const guardrailNotice = new Subject<ClientGuardrailNotice>();
  const why = 'This channel takes none.';
  showChannelNotices({ guardrailNotice }, onTheChannel('onTheChannel', { kind: 'notSent', why }));
  // Only the text equal to `why` is left out. Another refusal still gets its card while the SOS
  // stands at `notSent`.
  for (const text of [why, 'You may not whisper.']) guardrailNotice.next({ text, quality: 'online' });
  expect(toasts.showing.value.map(({ message }) => message)).toEqual(['You may not whisper.']);
});
