import type { ClientConnectivityQuality } from '../network/ClientOperationGuardrails.ts';

/** Something about the connection, or about what the organisation allows, that the person should know. */
export interface ClientGuardrailNotice {
  readonly text: string;
  readonly quality: ClientConnectivityQuality;
  readonly aboutConnection?: boolean | undefined;
}
