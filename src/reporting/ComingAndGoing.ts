import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { askTheServer } from '../account/requests/askTheServer.ts';
import type { WhichAccount } from '../account/visit/AccountVisit.ts';
import { ago } from '../host/ago.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { appVersion } from '../host/appVersion.ts';
import { appTaskChannel } from '../host/channels/appTaskChannel.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import { readList, readObject } from '../host/readers.ts';
import { lastKnownPosition } from '../host/readPosition.ts';
import { ClientPlatform } from '../host/ThisAppsPlatformDescriptor.ts';
import { WhatKindOfDevice } from '../host/WhatKindOfDevice.ts';
import { OfflinePayloadQueue } from '../network/OfflinePayloadQueue.ts';
import { quietly } from '../network/quietly.ts';
import { bodyOfSuccess } from '../network/ServerAnswer.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../storage/StoredKey.ts';

type EventKind = 'opened' | 'closed' | 'killed' | 'signed_out';

const endpointPath = '/presence/events';
const keptFor = 30 * 86_400_000;
/** After that, where the device is says nothing about where it happened. */
const placeHoldsFor = 60_000;

const installKey = 'coming_and_going_install';
/** Where one person was is nothing that the next on this device, or their organisation, may be told. */
const placeKey = (part: 'lat' | 'lng' | 'place_at', { scopeId }: WhichAccount): PlainKey =>
  CustomerAccountScope.scopedKey(`coming_and_going_last_${part}`, scopeId);
const closedAtKey = ({ scopeId }: WhichAccount) =>
  CustomerAccountScope.scopedKey('coming_and_going_closed_at', scopeId);

/**
 * Tells the organisation's server when the app was opened, closed, swept away or signed out of. Each event is stored
 * first and stays until the server has named it as taken, so that a later start sends what this one could not.
 */
export class ComingAndGoing {
  static readonly instance = new ComingAndGoing();

  private sending = false;

  /** The place that was sent last for this person. */
  static lastKnownPlace(store = prefs()): { lat: number; lng: number; at: Date | null } | null {
    const account = CustomerAccountScope.accountInForce(store);
    if (!account) return null;
    const lat = store.getDoubleValue(placeKey('lat', account));
    const lng = store.getDoubleValue(placeKey('lng', account));
    const at = Date.parse(store.getStringValue(placeKey('place_at', account)) ?? '');
    return lat === 0 && lng === 0 ? null : { lat, lng, at: Number.isNaN(at) ? null : new Date(at) };
  }

  async theyAreAt({
    latitude,
    longitude,
    at,
  }: Pick<PositionFix, 'latitude' | 'longitude' | 'at'>): Promise<void> {
    const [store, account] = [prefs(), accountInForce()];
    if (!account) return;
    await Promise.all([
      store.setDoubleValue(placeKey('lat', account), latitude),
      store.setDoubleValue(placeKey('lng', account), longitude),
      store.setStringValue(placeKey('place_at', account), at.toISOString()),
    ]);
  }

  async noteOpened(): Promise<void> {
    const [account, now] = [accountInForce(), Date.now()];
    await this.pickUpWhatThePhoneNoted();
    if (!account) return;
    await noteTheClosing(account);
    await note(account, 'opened', now);
    void this.sendWhatIsWaiting();
  }

  /** A page that is being closed has time for one write and no read. The next start finishes what this begins. */
  async noteLeaving(): Promise<void> {
    const account = accountInForce();
    if (!account) return;
    await prefs().setIntValue(closedAtKey(account), Date.now());
    await noteTheClosing(account);
    void this.sendWhatIsWaiting();
  }

  /** Waits for the server, since the session ends afterwards. */
  async noteSignedOut(): Promise<void> {
    const account = accountInForce();
    if (account) await note(account, 'signed_out', Date.now());
    await this.sendWhatIsWaiting();
    // The server may have taken so long that the watch is the next account's by now.
    const now = accountInForce();
    if (!now || now.scopeId === account?.scopeId) await this.stopWatchingForLeaving();
  }

  /** The times that the app was swept away become events, which go with the next send. */
  async pickUpWhatThePhoneNoted(): Promise<void> {
    const account = accountInForce();
    for (const at of await appTaskChannel.takeSweptAway()) if (account) await note(account, 'killed', at);
  }

  watchForLeaving(): Promise<void> {
    return appTaskChannel.watchForLeaving();
  }

  stopWatchingForLeaving(): Promise<void> {
    return appTaskChannel.stopWatchingForLeaving();
  }

  /** Gives how many events the server took. Never fails. */
  async sendWhatIsWaiting(): Promise<number> {
    const account = accountInForce();
    if (this.sending || !account) return 0;
    this.sending = true;
    try {
      return await sendBatch(account);
    } catch {
      return 0;
    } finally {
      this.sending = false;
    }
  }
}

const accountInForce = () => CustomerAccountScope.accountInForce(prefs());

const queueOf = ({ scopeId }: WhichAccount) =>
  new OfflinePayloadQueue(prefs(), {
    maxItems: 500,
    scopeId: () => scopeId,
    storageKey: CustomerAccountScope.scopedKey('customer_coming_and_going_v1', scopeId),
  });

async function sendBatch(account: WhichAccount): Promise<number> {
  const queue = queueOf(account);
  const pending = await queue.pending(account.accountId, new Date());
  const items = pending.filter((item) => item.endpointPath === endpointPath);
  if (items.length === 0 || accountInForce()?.scopeId !== account.scopeId) return 0;
  const answer = await askTheServer(endpointPath, {
    body: { events: items.map(({ payload }) => payload) },
    keepalive: appLifecycle.value === 'detached',
  });
  const accepted = new Set(readList(readObject(bodyOfSuccess(answer)?.data)?.accepted).map(String));
  const taken = items.filter(({ idempotencyKey }) => accepted.has(idempotencyKey));
  for (const { id } of taken) await queue.remove(id);
  return taken.length;
}

async function noteTheClosing(account: WhichAccount): Promise<void> {
  const closedAt = prefs().getIntValue(closedAtKey(account));
  if (closedAt < 1) return;
  await note(account, 'closed', closedAt);
  await prefs().removeKey(closedAtKey(account));
}

/** The same kind twice in one second is one event. */
function note(account: WhichAccount, kind: EventKind, happenedAt: number): Promise<void> {
  return quietly(async () => {
    const { accountId } = account;
    const idempotencyKey = `${await thisInstall()}:${kind}:${Math.floor(happenedAt / 1000)}`;
    const payload = {
      kind,
      event_key: idempotencyKey,
      happened_at: happenedAt,
      device_kind: WhatKindOfDevice.guessedNow(),
      platform: ClientPlatform.customerPlatform,
      app_version: appVersion,
      ...(ago(happenedAt) <= placeHoldsFor && (await whereTheyAre())),
    };
    const queue = queueOf(account);
    const waiting = await queue.pending(accountId, new Date());
    if (waiting.some((item) => item.idempotencyKey === idempotencyKey)) return;
    const now = new Date(happenedAt);
    await queue.enqueue({
      accountId,
      now,
      endpointPath,
      kind: 'presence',
      payload,
      idempotencyKey,
      ttl: keptFor,
    });
  });
}

async function thisInstall(): Promise<string> {
  const known = prefs().getStringValue(installKey)?.trim();
  if (known) return known;
  const id = (Date.now() * 1000).toString(36);
  await prefs().setStringValue(installKey, id);
  return id;
}

async function whereTheyAre(): Promise<{ lat: number; lng: number; accuracy_m?: number } | null> {
  const fix = await lastKnownPosition();
  if (fix) {
    const { latitude: lat, longitude: lng, accuracyMetres } = fix;
    return { lat, lng, ...(accuracyMetres > 0 && { accuracy_m: Math.round(accuracyMetres) }) };
  }
  const place = ComingAndGoing.lastKnownPlace();
  return place && { lat: place.lat, lng: place.lng };
}
