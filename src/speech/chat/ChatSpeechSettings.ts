import type { ChatScope } from '../../messages/ChatScope.ts';

/** Whose messages are read aloud as they arrive. */
export type ChatSpeechFilter = 'everyMessage' | 'botsOnly' | 'peopleOnly';

export const ChatSpeechFilter = {
  fromStorage: (name: string | null): ChatSpeechFilter =>
    name === 'botsOnly' || name === 'peopleOnly' ? name : 'everyMessage',

  passes: (filter: ChatSpeechFilter, isMachine: boolean): boolean =>
    filter === 'everyMessage' || isMachine === (filter === 'botsOnly'),
};

/** The choices for chat at one moment. */
export interface ChatSpeechSettings {
  readonly autoplayScopes: ReadonlySet<ChatScope>;
  readonly sayWhoSentIt: boolean;
  readonly messageFilter: ChatSpeechFilter;
  readonly operatorAlertsEnabled: boolean;
  /** The person may not silence system messages: they are read whatever the rest says. */
  readonly systemMessagesLocked: boolean;
}
