/**
 * Wording around conversations: why one is closed, who wrote a message and how urgent it is. In
 * `viaSystem`, "Ada" and "Desk" give "Ada · via Desk"; if either is written from right to left,
 * `fillIn` isolates both, so the order around the dot holds. The `priority.` names are flat
 * properties with a dot in them, not a nested object.
 */
export const chat = {
  conversationClosed: '{name} is closed for your account. Ask your manager if you need it.',
  closedByOperator: 'Closed by your manager',
  channelConversation: "This channel's messages",
  writingClosed: 'You cannot write messages. Ask your manager if you need to.',
  privateClosed: 'Private chats are closed for your account. Ask your manager if you need them.',
  viaSystem: '{author} · via {system}',
  systemMark: 'SYSTEM',
  systemMessages: 'System messages',
  writtenBy: 'Written by {author}',
  'priority.high': 'High priority',
  'priority.critical': 'Critical',
  'priority.emergency': 'Emergency alert',
} as const;
