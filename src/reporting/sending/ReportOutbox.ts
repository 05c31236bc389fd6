import { CustomerAccountScope } from '../../account/CustomerAccountScope.ts';
import { askTheServer, type Question } from '../../account/requests/askTheServer.ts';
import { storedAccounts } from '../../account/saved/storedAccounts.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { OfflinePayloadQueue } from '../../network/OfflinePayloadQueue.ts';
import type { OfflinePayloadKind, OfflinePayloadQueueItem } from '../../network/OfflinePayloadQueueItem.ts';
import { bodyOfSuccess, isDecided, type ServerAnswer } from '../../network/ServerAnswer.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import { Cli001ReportingPolicy, type OpenGate, type ReportEndpointName } from './Cli001ReportingPolicy.ts';

/** How one kind of report differs from the others. */
export interface ReportRules {
  readonly endpoint: ReportEndpointName;
  readonly queuedAs: OfflinePayloadKind;
  readonly needsTelemetry: boolean;
  /** The server knows a report that comes twice by its key. */
  readonly idempotent?: boolean;
  /** A report takes the place of those that wait. */
  readonly newestOnly?: boolean;
  /** Milliseconds that it is worth sending, a day unless given. */
  readonly ttl?: number;
  /** Where the session goes; as the bearer unless given. */
  readonly token?: Question['token'];
  /** Added at each send, and never stored. */
  envelope?(store: SharedPrefsStorageService): Promise<JsonObject>;
}

export type SendOptions = Pick<Question, 'keepalive' | 'renews'>;

export type Delivery = 'sent' | 'queued' | 'skippedServerDenied' | 'skippedQueueDisabled';

const closedGates = {
  bootstrapUnavailable: 'skippedPolicyUnavailable',
  telemetryDisabled: 'skippedPolicyDisabled',
  sessionUnavailable: 'skippedSessionUnavailable',
  endpointUnavailable: 'skippedEndpointUnavailable',
} as const;

export type NotWanted = (typeof closedGates)[keyof typeof closedGates];

/** The way of one kind of report to the server, for the account that was in force when it was opened. */
export class ReportOutbox {
  private readonly store: SharedPrefsStorageService;
  private readonly rules: ReportRules;
  readonly gate: OpenGate;
  private readonly queue: OfflinePayloadQueue;

  /** Or why no such report may be sent now. */
  static async open(rules: ReportRules): Promise<ReportOutbox | NotWanted> {
    const store = prefs();
    const gate = await Cli001ReportingPolicy.resolveReportEndpoint(
      store,
      rules.endpoint,
      rules.needsTelemetry,
    );
    return gate.code === 'ready' ? new ReportOutbox(store, rules, gate) : closedGates[gate.code];
  }

  /** Sends what waits for the account in force, oldest first. Gives how many the server took. */
  static async flush(rules: ReportRules, options: SendOptions = {}): Promise<number> {
    const outbox = await ReportOutbox.open(rules);
    if (typeof outbox === 'string') return 0;
    // Two at once would send everything twice.
    return withLock(`flushing ${rules.queuedAs}`, () => outbox.sendWaiting(options));
  }

  private constructor(store: SharedPrefsStorageService, rules: ReportRules, gate: OpenGate) {
    this.store = store;
    this.rules = rules;
    this.gate = gate;
    this.queue = new OfflinePayloadQueue(store, {
      maxItems: gate.config.telemetryPolicy.maxOfflineItems,
      scopeId: () => gate.account?.scopeId ?? '',
    });
  }

  get isStillInForce(): boolean {
    return CustomerAccountScope.activeScopeId(this.store) === (this.gate.account?.scopeId ?? null);
  }

  /** One try. Fails only where the queue refuses the payload, or can't be written. */
  async sendOrQueue(
    payload: JsonObject,
    { idempotencyKey = '', ...options }: SendOptions & { idempotencyKey?: string } = {},
  ): Promise<Delivery> {
    const { account, config, endpointPath } = this.gate;
    const { queuedAs: kind, ttl, newestOnly } = this.rules;
    const answer = await this.post(payload, idempotencyKey, options);
    if (bodyOfSuccess(answer)) {
      if (newestOnly) await this.remove(await this.waiting());
      return 'sent';
    }
    // Whoever's session was refused comes back with another one.
    if (isDecided(answer)) return 'skippedServerDenied';
    if (!account || config.telemetryPolicy.maxOfflineItems < 1) return 'skippedQueueDisabled';
    // An account that was put away or signed out sends its reports when it is back. Of a removed one nothing is kept.
    const comesBack = storedAccounts
      .read(this.store)
      .some(({ id, serverId }) => CustomerAccountScope.scopeId(id, serverId) === account.scopeId);
    if (answer.kind === 'dropped' && !comesBack) return 'skippedQueueDisabled';

    if (newestOnly) await this.remove(await this.waiting());
    const { accountId } = account;
    await this.queue.enqueue({
      accountId,
      now: new Date(),
      endpointPath,
      kind,
      payload,
      idempotencyKey,
      ...(ttl && { ttl }),
    });
    return 'queued';
  }

  private async sendWaiting(options: SendOptions): Promise<number> {
    const items = await this.waiting();
    if (this.rules.newestOnly) await this.remove(items.splice(0, items.length - 1));
    let sent = 0;
    for (const { id, payload, idempotencyKey } of items) {
      const answer = await this.post(payload, idempotencyKey, options);
      if (answer.kind === 'dropped') break;
      if (bodyOfSuccess(answer)) {
        await this.queue.remove(id);
        sent++;
      } else {
        await this.queue.markAttempted(id);
      }
    }
    return sent;
  }

  private async post(payload: JsonObject, key: string, options: SendOptions): Promise<ServerAnswer> {
    const { store, gate } = this;
    const { envelope, idempotent, token = 'bearer' } = this.rules;
    const body = { ...payload, ...(await envelope?.(store)) };
    if (!this.isStillInForce) return { kind: 'dropped', why: 'accountChanged' };
    const headers = idempotent ? { 'Idempotency-Key': key } : {};
    return askTheServer(gate.endpointPath, { ...options, body, headers, token, store });
  }

  private async waiting(): Promise<OfflinePayloadQueueItem[]> {
    const { account, endpointPath } = this.gate;
    const items = account ? await this.queue.pending(account.accountId, new Date()) : [];
    return items.filter((item) => item.kind === this.rules.queuedAs && item.endpointPath === endpointPath);
  }

  private async remove(items: readonly OfflinePayloadQueueItem[]): Promise<void> {
    for (const { id } of items) await this.queue.remove(id);
  }
}
