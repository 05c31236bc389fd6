export const chatScopes = ['channel', 'private', 'team', 'branch', 'group'] as const;

/** The kinds of conversation. Each is its own word on the wire and in stored keys. */
export type ChatScope = (typeof chatScopes)[number];

export function readChatScope(value: unknown): ChatScope | null {
  return chatScopes.find((scope) => scope === value) ?? null;
}
