import { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { CustomerErrorClassification } from '../../account/contract/CustomerErrorClassification.ts';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { ActiveCustomerEndpoint } from '../../account/servers/ActiveCustomerEndpoint.ts';
import { timeUntil } from '../../host/timeUntil.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import type { SecretKey } from '../../storage/StoredKey.ts';
import { SessionPart } from './SessionPart.ts';

/** What opens the voice service, and where it is. */
export interface RtcAdmission {
  /** The one that it opens; empty when it names none. */
  readonly channel: string;
  /** A secret. */
  readonly token: string;
  readonly signalingUrl: string;
  /** No other one could be had. The service may have made it void since. */
  readonly isKept?: boolean;
}

/** Gets a fresh admission for a channel and stores it. */
export type RtcAdmissionRequester = (channelId: string) => Promise<void>;

/** The admission that was granted last. It is good for one channel and a few minutes. */
export class Admission extends SessionPart {
  /** The token that has just been granted, until an attempt has used it. */
  private fresh: string | null = null;

  /** The next attempt tries it whatever this device's clock says of its time: the service knows better. */
  wasJustGranted(token: string): void {
    this.fresh = token.trim();
  }

  useCallAdmission(token: string, signalingUrl: string): void {
    const admission = { channel: '', token: token.trim(), signalingUrl: withoutSlash(signalingUrl) };
    this.line.callAdmission = admission.token ? admission : null;
  }

  /** An admission that is no good is dropped, so that the next attempt gets another one. */
  async requireValidRtcAdmission(): Promise<RtcAdmission> {
    const { line } = this;
    const { store } = this.session;
    const { callAdmission } = line;
    if (callAdmission) {
      const signalingUrl = trustedSignalingUrl(store, callAdmission.signalingUrl);
      return signalingUrl ? { ...callAdmission, signalingUrl } : refuse('invalid_rtc_admission');
    }

    const secret = async (key: SecretKey) => (await store.getSecureStringValue(key))?.trim() ?? '';
    const drop = async (code: string) => {
      await this.clearRtcAdmission();
      return refuse(code);
    };
    const token = await secret('rtc_admission_token');
    if (!token) return refuse('missing_rtc_admission');
    const channel = await secret('rtc_admission_channel_id');
    if (!admissionOpensChannel(channel, this.wantedChannel)) return drop('missing_rtc_admission');
    const expiresAt = parseIsoDate(await secret('rtc_admission_expires_at'));
    const isFresh = token === this.fresh;
    this.fresh = null;
    if (!isFresh && (!expiresAt || timeUntil(ServerClock.here(expiresAt)) <= 0))
      return drop('expired_rtc_admission');
    const signalingUrl = trustedSignalingUrl(store, await secret('rtc_admission_signaling_url'));
    return signalingUrl ? { channel, token, signalingUrl, isKept: !isFresh } : drop('invalid_rtc_admission');
  }

  async clearRtcAdmission(): Promise<void> {
    // The stored one is the talk channel's.
    if (this.line.isCallSession) return;
    for (const key of [
      'rtc_admission_token',
      'rtc_admission_expires_at',
      'rtc_admission_signaling_url',
    ] as const) {
      await this.session.store.removeSecureKey(key);
    }
  }

  /**
   * Admissions don't last as long as a session: a lost one comes back with a new admission, for the room that it is
   * to come back to. Only a refusal for good stops it; otherwise the stored admission may still do.
   */
  async refreshRtcAdmissionForRejoin(): Promise<void> {
    const channelId = this.wantedChannel;
    const { rtcAdmissionRequester } = this.session.owner;
    if (this.line.isCallSession || !rtcAdmissionRequester || !channelId) return;
    try {
      await rtcAdmissionRequester(channelId);
    } catch (error) {
      if (error instanceof AccountRepositoryException && error.terminal) throw error;
    }
  }

  get wantedChannel(): string {
    const { state, session } = this;
    return state.wantedRoom ?? session.store.getStringValue('active_channel_id')?.trim() ?? '';
  }
}

/** Nothing speaks against an admission when it names no channel, or when no channel is wanted. */
export function admissionOpensChannel(admitted: string | null, wanted: string): boolean {
  const [one, other] = [admitted?.trim(), wanted.trim()];
  return !one || !other || one === other;
}

export function refuse(code: string): never {
  throw AccountRepositoryException.fromCustomerError(
    CustomerErrorClassification.fromRtcAdmissionDenial(code),
  );
}

/** The given address, or that of the active server when none is given; null when it may not be trusted. */
export function trustedSignalingUrl(
  store: Parameters<typeof ActiveCustomerEndpoint.trustedRtcSignalingUrl>[0],
  given: string | null,
): string | null {
  const url = withoutSlash(given?.trim() || (ActiveCustomerEndpoint.trustedRtcSignalingUrl(store) ?? ''));
  return AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(url, true) ? url : null;
}

function withoutSlash(url: string): string {
  return url.trim().replace(/\/$/, '');
}
