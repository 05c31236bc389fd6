/*
 * Puts whole messages through `ChatSpeech.whatToSay`. A row gives only what differs from a plain
 * team message in which Mei says Go, and from settings that let everything through; null as the
 * third value means silence.
 */
import { expect, it } from 'vitest';
import { ChatSpeech } from './ChatSpeech.ts';
import { ChatSpeechMessage } from './ChatSpeechMessage.ts';
import type { ChatSpeechSettings } from './ChatSpeechSettings.ts';

const machine = { origin: 'system', speakRequested: true } as const;
/**
 * The filter and the switched-off alerts would each silence `machine`, and the branch scope is not
 * in the autoplay set. Its row under these settings is spoken all the same, so the lock outranks
 * all three.
 */
const locked = {
  systemMessagesLocked: true,
  operatorAlertsEnabled: false,
  messageFilter: 'peopleOnly',
} as const;

it.each<[Partial<ChatSpeechMessage>, Partial<ChatSpeechSettings>, string | null]>([
  [{ text: ' Gate\n  two ' }, {}, 'Mei: Gate two'],
  [{}, { sayWhoSentIt: false }, 'Go'],
  [{ mine: true }, {}, null],
  [{ kind: 'video' }, {}, null],
  [{ text: 'CORVANE-LOCATION 60.39 5.32' }, {}, null],
  [{ scope: 'branch' }, {}, null],
  [{}, { messageFilter: 'botsOnly' }, null],
  [machine, { messageFilter: 'peopleOnly' }, null],
  [machine, { operatorAlertsEnabled: false }, null],
  [{ ...machine, author: 'Desk ، :' }, { messageFilter: 'peopleOnly' }, 'Desk: Go'],
  [{ ...machine, author: ', ,' }, {}, 'Go'],
  [{ ...machine, scope: 'branch' }, locked, 'Mei: Go'],
  [{ origin: 'system' }, locked, null],
])('says of %o under %o: %s', (message, settings, words) => {
  // The row is spread last on both sides, so it wins over the defaults.
  const said = ChatSpeech.whatToSay(
    ChatSpeechMessage.of({ scope: 'team', senderName: 'Mei', text: 'Go', ...message }),
    {
      autoplayScopes: new Set(['team']),
      sayWhoSentIt: true,
      messageFilter: 'everyMessage',
      operatorAlertsEnabled: true,
      systemMessagesLocked: false,
      ...settings,
    },
  );
  expect(said).toBe(words);
});
