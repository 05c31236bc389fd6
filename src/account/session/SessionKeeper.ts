/*
 * Watches over the stored session with one steady interval and at most one pending retry. Each
 * look renews a session that is close to its end, or that the server has refused, and fetches the
 * feature policy when it is absent or expired; whatever fails is tried again by the same short
 * timer. All of it depends on the store given to start: until then, and after stop, the methods do
 * nothing to the session.
 */
import { timeUntil } from '../../host/timeUntil.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AccountRepository } from '../AccountRepository.ts';
import { CustomerFeaturePolicySnapshot } from '../rights/CustomerFeaturePolicySnapshot.ts';
import { SessionRenewal } from './SessionRenewal.ts';

const looksEvery = 120_000;
/**
 * Well above looksEvery: with timers on time, a session that crosses this mark between two looks
 * still has about eight minutes left for retries.
 */
const dueBefore = 600_000;
const triesAgainAfter = 20_000;

/** Renews the session before it ends, and sees to it that the device knows what the account may do. */
export class SessionKeeper {
  static readonly instance = new SessionKeeper();

  private store: SharedPrefsStorageService | null = null;
  private looking: ReturnType<typeof setInterval> | undefined;
  private nextTry: ReturnType<typeof setTimeout> | undefined;
  private busy = false;
  /** The server has refused this session: it must be renewed, however long it would last. */
  private insists = false;

  start(store: SharedPrefsStorageService): void {
    if (this.store) return;
    this.store = store;
    this.looking = setInterval(() => this.look(), looksEvery);
    this.onResumed();
  }

  stop(): void {
    clearInterval(this.looking);
    this.rest();
    this.store = null;
  }

  onResumed(): void {
    void this.renewIfDueSoon();
    void this.refreshPolicy();
  }

  static isDueSoon(store: SharedPrefsStorageService): boolean {
    const endsAt = parseIsoDate(store.getStringValue('api_session_expires_at') ?? '');
    return (
      store.getBoolValue('api_session_present') &&
      store.getBoolValue('api_refresh_session_present') &&
      endsAt !== null &&
      timeUntil(endsAt) <= dueBefore
    );
  }

  async renewIfDueSoon(): Promise<void> {
    const { store } = this;
    if (!store || this.busy) return;
    // A refusal noted earlier means nothing once no refresh session is stored, for example after
    // signing out.
    this.insists &&= store.getBoolValue('api_refresh_session_present');
    if (!this.insists && !SessionKeeper.isDueSoon(store)) return;
    // Set before the await, so that overlapping calls turn back above. SessionRenewal.renew
    // doesn't reject, so the flag is sure to be cleared.
    this.busy = true;
    const outcome = await SessionRenewal.renew();
    this.busy = false;
    if (outcome === 'renewed') this.rest();
    else this.tryLater();
  }

  renewSoon(): void {
    if (!this.store) return;
    // Drops a pending try first, so repeated refusals push the renewal back to 20 s after the
    // latest one.
    this.rest();
    this.insists = true;
    this.tryLater();
  }

  async refreshPolicy(): Promise<void> {
    if (getIt.has(AccountRepository)) {
      await quietly(() => getIt.get(AccountRepository).refreshCustomerPolicy());
    }
    if (this.lacksThePolicy) this.tryLater();
  }

  private look(): void {
    void this.renewIfDueSoon();
    if (this.lacksThePolicy) void this.refreshPolicy();
  }

  /** Without it, nobody may talk or call for help on a channel. */
  private get lacksThePolicy(): boolean {
    if (!this.store?.getBoolValue('api_session_present')) return false;
    const { hasPayload, isExpired } = CustomerFeaturePolicySnapshot.fromPrefs(this.store);
    return !hasPayload || isExpired;
  }

  private rest(): void {
    clearTimeout(this.nextTry);
    this.nextTry = undefined;
    this.insists = false;
  }

  private tryLater(): void {
    this.nextTry ??= setTimeout(() => {
      // Cleared before looking, or the ??= would keep look from planning the next try.
      this.nextTry = undefined;
      this.look();
    }, triesAgainAfter);
  }
}
