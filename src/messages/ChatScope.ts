/** The kinds of conversation. Each is its own word on the wire and in stored keys. */
export type ChatScope = 'channel' | 'private' | 'team' | 'branch' | 'group';
