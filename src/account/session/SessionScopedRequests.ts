import type { AxiosInstance } from 'axios';
import { readObject, readText } from '../../host/readers.ts';
import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import { AskedEarly } from '../../network/AskedEarly.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import { aboveZero, boolMapOrEmpty, type JsonObject, optionalInt } from '../../network/contractReaders.ts';
import { InFlight } from '../../network/InFlight.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import { quietly } from '../../network/quietly.ts';
import { bodyOfSuccess, type ServerAnswer } from '../../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { RtcAdmissionResponseModel } from '../contract/RtcAdmissionResponseModel.ts';
import { CustomerScopedSessionRequestModel } from '../contract/requestBodies.ts';
import { askTheServer, type Question } from '../requests/askTheServer.ts';
import { panelCodeHeader } from '../requests/NamesTheBranch.ts';
import { ActiveRestriction, ActiveRestrictionStore } from '../rights/ActiveRestriction.ts';
import { AppPermissions } from '../rights/AppPermissions.ts';
import { saveConnectedSystem } from '../servers/saveConnectedSystem.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import type { AccountHooks, MissedFix } from './AccountHooks.ts';
import { readServerAnswer } from './customerAnswers.ts';
import { thisDevice } from './thisDevice.ts';

export type ConnectActionCategory = 'login' | 'guest' | 'device_registration' | 'voice';
export type ConnectActionOutcome = 'succeeded' | 'requested' | 'failed' | 'denied';

export interface ConnectActionDetails {
  reasonCode?: string | null;
  deviceFingerprintHash?: string;
  /** Of the branch that was tried, when it isn't the one in force. */
  panelCode?: string;
}

/** As long as the connection that it opens. Nobody gets back on their channel before one that got lost is asked for again. */
const admissionTakesAtMost = 10_000;

/** The requests and reports to the customer's server that need the signed-in account's session. */
export class SessionScopedRequests {
  protected readonly http: AxiosInstance;
  protected readonly store: SharedPrefsStorageService;
  private readonly hooks: AccountHooks;
  private readonly admissions = new InFlight<RtcAdmissionResponseModel>();
  private readonly channels = new AskedEarly(() =>
    this.ask(
      '/channels/sync',
      { include_offline_policy: true },
      (whole) => whole,
      'malformed_channels_response',
    ),
  );

  constructor(http: AxiosInstance, store: SharedPrefsStorageService, hooks: AccountHooks) {
    this.http = http;
    this.store = store;
    this.hooks = hooks;
  }

  /**
   * Only an admission that was granted; a refusal is a failure. On a phone, what was asked over a Wi-Fi without internet
   * goes on waiting there after the phone has left it: over another network it is asked for anew.
   */
  requestRtcAdmission(channelId: string, operation = 'push_to_talk'): Promise<RtcAdmissionResponseModel> {
    const scopeId = CustomerAccountScope.activeScopeId(this.store);
    const key = [scopeId, channelId.trim(), operation, Connectivity.current()].join('|');
    return this.admissions.share(key, async () => {
      const requestedScope = { channel_id: channelId, operation, media_intent: operation };
      const asking = this.post('/rtc/admission', { requestedScope, timeout: admissionTakesAtMost });
      const admission = await readServerAnswer(asking, RtcAdmissionResponseModel.fromJson);
      if (RtcAdmissionResponseModel.isGranted(admission)) return admission;
      const denial = CustomerErrorClassification.fromRtcAdmissionDenial(admission.denialCode);
      throw AccountRepositoryException.fromCustomerError(denial);
    });
  }

  /** Nothing of the answer counts before somebody lists the channels. */
  askForTheChannelsEarly(visit: AccountVisit): void {
    this.channels.askEarly();
    visit.add(() => this.channels.forget());
  }

  /** The answer also brings the news about the account, which is kept whether the channels can be read or not. */
  async listChannels(): Promise<CustomerChannelListResponseModel> {
    const answer = await this.channels.ask();
    // The channels are there, whatever becomes of the rest.
    await quietly(() => this.keepNewsOfTheAccount(answer));
    try {
      return CustomerChannelListResponseModel.fromJson(answer);
    } catch (error) {
      throw error instanceof SyntaxError ? AccountRepositoryException.unreadableChannels() : error;
    }
  }

  /** Tells the server how a sign-in or a connection went. Never fails. */
  async reportConnectAction(
    category: ConnectActionCategory,
    outcome: ConnectActionOutcome,
    { reasonCode, deviceFingerprintHash, panelCode }: ConnectActionDetails = {},
  ): Promise<void> {
    const branch = (panelCode ?? this.store.getStringValue('active_customer_panel_code') ?? '').trim();
    const report = {
      action_category: category,
      action_outcome: outcome,
      ...(reasonCode && { reason_code: reasonCode }),
      ...(deviceFingerprintHash && { device_fingerprint_hash: deviceFingerprintHash }),
      ...(branch && { panel_code: branch }),
      platform_class: ClientPlatform.customerPlatform,
      occurred_at: new Date().toISOString(),
    };
    const headers = { [panelCodeHeader]: branch || false };
    await quietly(() => this.http.post('/reports/client-actions', report, { headers }));
  }

  /** Whether the server took the position. What it can't be told now is kept for later. */
  async reportLocationTelemetry(telemetry: JsonObject): Promise<boolean> {
    const accountId = CustomerAccountScope.activeAccountId(this.store);
    const answer = await this.post('/telemetry/location', { more: { telemetry }, retries: false });
    if (bodyOfSuccess(answer)) return true;
    const fix = answer.kind !== 'dropped' && accountId && missedFix(accountId, telemetry);
    if (fix) void quietly(() => this.hooks.keepFixForLater(fix));
    return false;
  }

  /** An answer that arrives after a change of account counts as cancelled. */
  private ask<T>(
    path: string,
    requestedScope: JsonObject,
    read: (answer: JsonObject) => T,
    malformedCode?: string,
  ): Promise<T> {
    return readServerAnswer(this.post(path, { requestedScope }), read, malformedCode);
  }

  /** With the session and the device, for the account that is in force now: describing the device takes a moment. */
  private async post(
    path: string,
    {
      requestedScope,
      more,
      retries = true,
      timeout = CustomerHttpPolicy.baseOptions().timeout,
    }: { requestedScope?: JsonObject; more?: JsonObject; retries?: boolean; timeout?: number },
  ): Promise<ServerAnswer> {
    const [scopeId, visit] = [this.scopeId, AccountVisit.current.value];
    const device = await thisDevice(this.store);
    const body = CustomerScopedSessionRequestModel.toJson({
      device,
      ...(requestedScope && { requestedScope }),
    });
    if (this.scopeId !== scopeId) return { kind: 'dropped', why: 'accountChanged' };
    return askTheServer(path, { ...this.usual, body: { ...body, ...more }, retries, timeout, visit });
  }

  private get usual(): Question {
    const { timeout } = CustomerHttpPolicy.baseOptions();
    return { token: 'both', retries: true, timeout, store: this.store };
  }

  protected get scopeId(): string | null {
    return CustomerAccountScope.activeScopeId(this.store);
  }

  /** In one go, so that it all lands with the account that it is about. */
  private async keepNewsOfTheAccount(answer: JsonObject): Promise<void> {
    const me = readObject(answer.me);
    if (!me) return;
    const { store } = this;
    const write = (key: PlainKey, value: string | null) =>
      CustomerAccountScope.writeForActiveAccount(store, key, value);
    // Unlike a sign-in, this answer need not name it: the limit that is known then stays.
    const newUploadLimit = aboveZero(optionalInt(answer, 'upload_limit_mb'));
    const avatarPrivacy = readText(answer.avatar_privacy);
    ActiveRestrictionStore.instance.update(ActiveRestriction.fromJson(answer.restriction));
    await Promise.all([
      saveConnectedSystem(store, answer.integration),
      AppPermissions.store(store, boolMapOrEmpty(answer.app_permissions)),
      newUploadLimit !== null && CustomerAccountScope.writeUploadLimitForActiveAccount(store, newUploadLimit),
      this.hooks.heardOfMe(me),
      avatarPrivacy && write('avatar_privacy', avatarPrivacy),
      write('active_restriction', ActiveRestrictionStore.instance.encode()),
    ]);
  }
}

/** Null when it holds no position, or one that can't be kept to be sent later. */
function missedFix(accountId: string, telemetry: JsonObject): MissedFix | null {
  const latitude = telemetry.lat ?? telemetry.latitude;
  const longitude = telemetry.lng ?? telemetry.longitude;
  const accuracy = telemetry.accuracy_m ?? null;
  const source = telemetry.location_source ?? 'gps';
  if (typeof latitude !== 'number' || typeof longitude !== 'number' || typeof source !== 'string')
    return null;
  if (accuracy !== null && typeof accuracy !== 'number') return null;
  const at = parseIsoDate(readText(telemetry.captured_at) ?? '');
  return { accountId, latitude, longitude, accuracy, source, ...(at && { at }) };
}
