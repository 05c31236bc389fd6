import { enumToken, jsonObject, optionalString } from '../../network/contractReaders.ts';

const decided = ['approved', 'rejected', 'disabled'] as const;

export type CustomerApprovalStatus = 'pending' | (typeof decided)[number];

/** Whether the server lets an account or a device in. */
export interface CustomerApprovalStateModel {
  readonly status: CustomerApprovalStatus;
  readonly reasonCode: string | null;
  /** The server's own sentence for the person. */
  readonly message: string | null;
}

export const CustomerApprovalStateModel = {
  fromJson(json: unknown): CustomerApprovalStateModel {
    const state = jsonObject(json);
    const status = enumToken(state.status);
    return {
      status: decided.find((one) => one === status) ?? 'pending',
      reasonCode: optionalString(state, 'reason_code'),
      message: optionalString(state, 'message'),
    };
  },
};
