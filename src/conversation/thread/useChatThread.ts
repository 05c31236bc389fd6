import { useEffect, useEffectEvent, useState } from 'react';
import { BehaviorSubject } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { keyOf } from '../../messages/ConversationId.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import { ChatThread, type ThreadInputs } from './ChatThread.ts';

/** Keeps a conversation open while its page is there. Another conversation, account or right to read opens it anew. */
export function useChatThread(inputs: ThreadInputs, mayWrite: boolean): ChatThread | null {
  const visit = useValue(AccountVisit.current);
  const inFront = useIsInFront();
  // State that an effect sets comes a frame later, and the page would be laid out and painted empty first.
  const [current] = useState(() => new BehaviorSubject<ChatThread | null>(null));
  const thread = useValue(current);
  const opening = `${keyOf(inputs.conversation)} ${inputs.mayRead}`;

  const open = useEffectEvent((account: AccountVisit) => {
    // What the page was opened for holds once.
    const isFirst = current.value === null;
    const opened = new ChatThread(account, isFirst ? inputs : { ...inputs, openAt: 0, waitingCount: 0 });
    opened.inFront.next(inFront);
    opened.mayWrite.next(mayWrite);
    opened.open();
    return opened;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: `opening` stands for the inputs that count
  useEffect(() => {
    const opened = visit && open(visit);
    current.next(opened);
    return () => opened?.close();
  }, [visit, opening]);

  useEffect(() => thread?.inFront.next(inFront), [thread, inFront]);
  useEffect(() => thread?.mayWrite.next(mayWrite), [thread, mayWrite]);

  return thread;
}
