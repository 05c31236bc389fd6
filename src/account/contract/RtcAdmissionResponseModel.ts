/*
 * Reads the server's answer about joining a channel's voice and throws if a required part is
 * missing or the signaling address isn't allowed. Some parts are checked but not returned: the
 * relay credentials, the policy revision and the platform policy. A readable refusal is no error,
 * so the caller has to ask isGranted before using the token.
 */
import { readObject } from '../../host/readers.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import {
  enumToken,
  jsonObject,
  optionalDateTime,
  optionalString,
  requiredDateTime,
  requiredInt,
  requiredString,
  unreadable,
} from '../../network/contractReaders.ts';
import { CustomerPlatformPolicyResultModel } from './CustomerPlatformPolicyResultModel.ts';

export type RtcAdmissionDecision = 'granted' | 'denied';

/** Whether this device may join a channel's voice. */
export interface RtcAdmissionResponseModel {
  readonly decision: RtcAdmissionDecision;
  /** Opens the voice service; a secret like the session's token. */
  readonly admissionToken: string | null;
  readonly expiresAt: Date | null;
  readonly signalingUrl: string | null;
  readonly denialCode: string | null;
}

export const RtcAdmissionResponseModel = {
  fromJson(json: unknown): RtcAdmissionResponseModel {
    const answer = jsonObject(json);
    const turn = readObject(answer.turn);
    if (turn) checkTurnCredential(turn);
    const signalingUrl = optionalString(answer, 'signaling_url');
    // An answer without an address passes with null. One whose address fails the check is refused
    // as a whole, even if it carries a grant and a token.
    if (signalingUrl && !AppEndpointRegistry.isStructurallyAllowedRtcSignalingUrl(signalingUrl, true)) {
      unreadable('signaling_url is not trusted.');
    }
    // The number isn't kept. The call is here because it throws when the revision is missing.
    requiredInt(answer, 'policy_revision');
    CustomerPlatformPolicyResultModel.check(answer.platform_policy);
    // Any word but "granted" counts as a refusal, so "allow" or a missing decision gives denied.
    return {
      decision: enumToken(answer.decision) === 'granted' ? 'granted' : 'denied',
      admissionToken: optionalString(answer, 'rtc_admission_token'),
      expiresAt: optionalDateTime(answer, 'expires_at'),
      signalingUrl,
      denialCode: optionalString(answer, 'denial_code'),
    };
  },

  // A grant without a token can't open the voice service, so it counts as no grant. expiresAt
  // isn't looked at here.
  isGranted: (answer: RtcAdmissionResponseModel): boolean =>
    answer.decision === 'granted' && answer.admissionToken !== null,
};

/** The voice service hands out the relay's credentials itself; those that come early must still be whole. */
function checkTurnCredential(turn: JsonObject): void {
  // The first missing field decides the message: with neither password nor expires_at, the error
  // names the password. The urls aren't checked.
  requiredString(turn, 'username');
  requiredString(turn, 'password');
  requiredDateTime(turn, 'expires_at');
}
