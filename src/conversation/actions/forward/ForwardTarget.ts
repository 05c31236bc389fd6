import type { ConversationId } from '../../../messages/ConversationId.ts';

export interface ForwardTarget {
  readonly conversation: ConversationId;
  /** As it reads after "Sent to". */
  readonly name: string;
}
