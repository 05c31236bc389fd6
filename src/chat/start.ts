import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { notBuiltYet } from '../notBuiltYet.ts';
import { ChatConversationsCache } from './ChatConversationsCache.ts';

export const chat: SubjectStart = {
  register() {
    sessionHooks.fill({
      isBlocked() {
        notBuiltYet('chat');
        return false;
      },
    });
  },

  atStart: { preparedMessages: () => notBuiltYet('chat') },

  accountCame: {
    blockedUsers: () => notBuiltYet('chat'),
    operatorPreparedMessages: () => notBuiltYet('chat'),
    groupChats: () => notBuiltYet('chat'),
  },

  forget: ({ wasInForce }) => wasInForce && ChatConversationsCache.instance.clear(),
};
