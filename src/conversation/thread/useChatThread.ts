import { useEffect, useEffectEvent, useState } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import { ChatThread, type ThreadInputs } from './ChatThread.ts';

/** Keeps a conversation open while its page is there. Another conversation, account or right opens it anew. */
export function useChatThread(inputs: ThreadInputs): ChatThread | null {
  const visit = useValue(AccountVisit.current);
  const inFront = useIsInFront();
  const [thread, setThread] = useState<ChatThread | null>(null);
  const opening = `${keyOf(inputs.conversation)} ${inputs.mayRead} ${inputs.mayWrite}`;

  const open = useEffectEvent((account: AccountVisit) => {
    const opened = new ChatThread(account, inputs);
    opened.inFront.next(inFront);
    opened.open();
    return opened;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: `opening` stands for the inputs that count
  useEffect(() => {
    const opened = visit && open(visit);
    setThread(opened);
    return () => opened?.close();
  }, [visit, opening]);

  useEffect(() => thread?.inFront.next(inFront), [thread, inFront]);

  return thread;
}
