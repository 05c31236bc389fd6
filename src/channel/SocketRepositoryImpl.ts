import { AccountRepositoryException } from '../account/contract/AccountRepositoryException.ts';
import type { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { SecretKey } from '../storage/StoredKey.ts';
import { SocketService } from './SocketService.ts';
import { refuse, trustedSignalingUrl } from './session/Admission.ts';
import type { SessionSurroundings } from './session/VoiceSession.ts';

type Remote = Pick<CustomerAuthRemoteDataSource, 'requestRtcAdmission' | 'reportConnectAction'>;

/** The talk channel's session. A call is given its admission; this one asks the organisation's server for it. */
export class SocketRepositoryImpl extends SocketService {
  private readonly remote: Remote;
  /** The channel that an admission was asked for last. */
  private wanted = '';

  constructor(store: SharedPrefsStorageService, remote: Remote, surroundings: SessionSurroundings) {
    super(store, surroundings);
    this.remote = remote;
    this.rtcAdmissionRequester = (channelId) => this.requestRtcAdmission(channelId);
  }

  /** The voice service knows a connection by the account that opened it. */
  async forget(): Promise<void> {
    this.sos.accountLeft();
    this.startAnew();
    this.closed.next();
    await this.session.admission.clearRtcAdmission();
  }

  /**
   * Keeps the admission where `connect` looks for it. When this fails, none is left there, but where nobody has decided
   * anything: an earlier one may still open the channel.
   */
  async requestRtcAdmission(channelId: string): Promise<void> {
    const channel = channelId.trim();
    if (!channel) refuse('channel_denied');
    const { session } = this;
    this.wanted = channel;
    // It must not take the place of the one that opens the channel they have gone to meanwhile.
    const isWanted = () => this.wanted === channel && this.session === session;
    const forgetTheLast = async () => {
      await session.admission.clearRtcAdmission();
      await this.store.removeSecureKey('rtc_admission_channel_id');
    };
    const answer = await this.remote.requestRtcAdmission(channel).catch(async (error) => {
      const isDecided = !(error instanceof AccountRepositoryException) || error.means.about !== 'nothing';
      if (isDecided && isWanted()) await forgetTheLast();
      throw error;
    });
    if (!isWanted()) return;
    await forgetTheLast();
    const { decision, admissionToken, signalingUrl, expiresAt, denialCode } = answer;
    if (decision !== 'granted' || !admissionToken) {
      const reasonCode = denialCode ?? 'missing_rtc_admission';
      void this.remote.reportConnectAction('voice', 'denied', { reasonCode });
      return refuse(reasonCode);
    }
    const url = trustedSignalingUrl(this.store, signalingUrl) ?? refuse('invalid_rtc_admission');
    const keep = (key: SecretKey, value: string) => this.store.setSecureStringValue(key, value);
    await keep('rtc_admission_token', admissionToken);
    await keep('rtc_admission_channel_id', channel);
    await keep('rtc_admission_signaling_url', url);
    if (expiresAt) await keep('rtc_admission_expires_at', expiresAt.toISOString());
    session.admission.wasJustGranted(admissionToken);
  }
}
