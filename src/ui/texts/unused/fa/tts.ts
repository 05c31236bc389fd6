/**
 * Names and explains the group chats in Persian.
 */
export const tts = {
  scopeGroup: 'گفتگوهای گروهی',
  scopeGroupHint: 'گروه‌هایی که عضو آن‌ها هستید.',
} as const;
