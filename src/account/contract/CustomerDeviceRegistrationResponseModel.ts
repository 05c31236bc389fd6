/*
 * Reads the server's answer to a device's request to join and can tell whether it was refused as a
 * duplicate. The registration id and the approval are required, while the time of submission may
 * be missing. The platform policy in the same answer is checked but not kept in the result.
 */
import {
  enumToken,
  jsonObject,
  optionalDateTime,
  requiredMap,
  requiredString,
} from '../../network/contractReaders.ts';
import { CustomerApprovalStateModel } from './CustomerApprovalStateModel.ts';
import { CustomerPlatformPolicyResultModel } from './CustomerPlatformPolicyResultModel.ts';

/** The answer to a request to join. */
export interface CustomerDeviceRegistrationResponseModel {
  readonly registrationId: string;
  readonly approval: CustomerApprovalStateModel;
  readonly submittedAt: Date | null;
}

export const CustomerDeviceRegistrationResponseModel = {
  fromJson(json: unknown): CustomerDeviceRegistrationResponseModel {
    const answer = jsonObject(json);
    // Built before the policy check, so a missing id or approval is reported ahead of anything
    // that check may raise.
    const response = {
      registrationId: requiredString(answer, 'registration_id'),
      approval: CustomerApprovalStateModel.fromJson(requiredMap(answer, 'approval')),
      submittedAt: optionalDateTime(answer, 'submitted_at'),
    };
    // Called for its effect alone, with the raw value, which is undefined when the answer has no
    // policy.
    CustomerPlatformPolicyResultModel.check(answer.platform_policy);
    return response;
  },

  // Looks at the reason only and not at the status, so the caller must not infer from it whether
  // the approval is pending or rejected.
  isDuplicateDevice: (response: CustomerDeviceRegistrationResponseModel): boolean =>
    enumToken(response.approval.reasonCode) === 'duplicate_device',
};
