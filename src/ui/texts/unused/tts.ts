/**
 * Names and explains the group chats in English.
 */
export const tts = {
  scopeGroup: 'Group chats',
  scopeGroupHint: 'The groups you are in.',
} as const;
