/**
 * Labels conversations and messages in Persian, and explains what is closed to the account. The
 * gaps {name}, {author} and {system} must keep their Latin names, since they are matched by name
 * and not by place.
 */
export const chat = {
  conversationClosed: '{name} برای حساب شما بسته است. اگر به آن نیاز دارید، به مدیر خود بگویید.',
  closedByOperator: 'مدیر شما آن را بسته است',
  channelConversation: 'پیام‌های این کانال',
  writingClosed: 'شما نمی‌توانید پیام بنویسید. اگر لازم است، به مدیر خود بگویید.',
  privateClosed: 'گفتگوهای خصوصی برای حساب شما بسته است. اگر به آن‌ها نیاز دارید، به مدیر خود بگویید.',
  viaSystem: '{author} · از طریق {system}',
  systemMark: 'سیستم',
  systemMessages: 'پیام‌های سیستم',
  writtenBy: 'نوشته {author}',
  'priority.high': 'اولویت بالا',
  'priority.critical': 'بسیار مهم',
  'priority.emergency': 'هشدار اضطراری',
} as const;
