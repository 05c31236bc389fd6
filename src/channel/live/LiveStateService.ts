import { type Observable, Subject } from 'rxjs';
import { LiveEvent, type LiveEventName } from '../../account/contract/LiveEvent.ts';
import type { LiveStateAction, LiveStateChange } from '../../account/LiveStateChange.ts';
import { PersonPictureStore } from '../../account/pictures/PersonPictureStore.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { OwnProfileSignal } from '../../account/profile/OwnProfileSignal.ts';
import { readList } from '../../host/readers.ts';
import { optionalInt, optionalString, textForm } from '../../network/contractReaders.ts';
import { LiveEventGate, RecentKeys } from './LiveEventGate.ts';

/**
 * Tells the app what the server changes for this account, each change once. Where something may have been missed it
 * asks for a refill instead: the screens that show the account's state then read it anew.
 */
export class LiveStateService {
  readonly changes: Observable<LiveStateChange>;
  private readonly published = new Subject<LiveStateChange>();
  private seenAlerts = new RecentKeys(100);
  private gate = new LiveEventGate();

  constructor() {
    this.changes = this.published.asObservable();
  }

  /** The next account may be on another server, which counts its events for itself. */
  forget(): void {
    this.gate = new LiveEventGate();
    this.seenAlerts = new RecentKeys(100);
  }

  /** Another connection brings the events from now on. */
  lineOpened(): void {
    this.gate.lineOpened();
  }

  /** Takes an event of the server; true when it led to a change. */
  handle(name: string, payload: unknown): boolean {
    const event = LiveEvent.tryParse(name, payload);
    if (!event || !this.isNews(event)) return false;
    if (this.gate.clearMissed()) {
      this.published.next({ action: 'refillNeeded', event, channelId: null });
      if (event.name !== 'live:alert') return true;
    }
    noteProfiles(event);
    this.published.next(changeFor(event));
    return true;
  }

  /** Asks all listeners to read anew, as after a time without a connection. */
  refillNeeded(reason: string): void {
    const event: LiveEvent = {
      name: 'live:resync-required',
      eventId: '',
      sequence: null,
      accountId: null,
      channelId: null,
      data: { reason },
    };
    this.published.next({ action: 'refillNeeded', event, channelId: null });
  }

  /** An alert is never too late to be heard. It comes by more than one way, but under one wake id. */
  private isNews(event: LiveEvent): boolean {
    if (event.name !== 'live:alert') return this.gate.shouldApply(event);
    this.gate.alertCame(event);
    const key = textForm(event.data.wake_id).trim() || event.eventId.trim();
    if (this.seenAlerts.has(key)) return false;
    if (key) this.seenAlerts.add(key);
    return true;
  }
}

const actions: Record<LiveEventName, LiveStateAction> = {
  'live:membership-changed': 'refillNeeded',
  'live:channel-changed': 'channelUpdated',
  'live:account-changed': 'accountUpdated',
  'live:members-changed': 'membersUpdated',
  'live:message': 'messageArrived',
  'live:message-read': 'readStateMoved',
  'live:resync-required': 'refillNeeded',
  'live:alert': 'alertRaised',
  'live:notice-stopped': 'noticeStopped',
  'live:channel-invite': 'channelInviteMoved',
  'live:prepared-messages-changed': 'preparedMessagesMoved',
  'live:group-chats-changed': 'groupChatsMoved',
};

/** Where it matters what was done. */
const actionsByOperation = new Map<string, LiveStateAction>([
  ['live:membership-changed added', 'channelGained'],
  ['live:membership-changed removed', 'channelLost'],
  ['live:membership-changed role_changed', 'channelUpdated'],
  ['live:channel-changed deleted', 'channelLost'],
  ['live:channel-changed disabled', 'channelLost'],
]);

const aboutNoChannel: readonly LiveStateAction[] = [
  'accountUpdated',
  'refillNeeded',
  'noticeStopped',
  'preparedMessagesMoved',
  'groupChatsMoved',
];

function changeFor(event: LiveEvent): LiveStateChange {
  const action = actionsByOperation.get(`${event.name} ${LiveEvent.operation(event)}`) ?? actions[event.name];
  const channelId = optionalString(event.data, 'channel_id') ?? event.channelId;
  return { action, event, channelId: aboutNoChannel.includes(action) ? null : channelId };
}

/** Pictures that were shown are kept; a new one must take their place. */
function noteProfiles(event: LiveEvent): void {
  const operation = LiveEvent.operation(event);
  if (event.name === 'live:members-changed' && operation === 'avatar') {
    PersonPictureStore.instance.somebodyChangedTheirPicture(optionalInt(event.data, 'user_id') ?? 0);
  }
  if (event.name !== 'live:account-changed') return;
  const changed = readList(event.data.changed).map(textForm);
  if (operation === 'avatar' || operation === 'bio' || changed.includes('picture')) {
    PersonPictureStore.instance.somebodyChangedTheirPicture(MyAccount.instance.standing.value.userId);
  }
  OwnProfileSignal.changed();
}
