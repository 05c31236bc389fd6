/*
 * Chooses one thing to show in the body of a thread: the message list, a skeleton while loading,
 * or a sentence that says why there is nothing. The checks run from the strongest reason to the
 * weakest, and the first that applies wins, so their order is the logic. All the state comes from
 * the thread through `useValue`, read before the first return because hooks must run in the same
 * order at every drawing.
 */
import type { ReactNode } from 'react';
import CloudOff from '~icons/material-symbols/cloud-off-outline-rounded';
import Lock from '~icons/material-symbols/lock-outline';
import VisibilityOff from '~icons/material-symbols/visibility-off-outline-rounded';
import { ListSkeleton } from '../../ui/elements/ListSkeleton.tsx';
import { useValue } from '../../ui/useValue.ts';
import type { Writing } from '../composer/Writing.ts';
import type { ChatThread } from './ChatThread.ts';
import { MessageList } from './list/MessageList.tsx';
import styles from './ThreadBody.module.css';
import type { LoadFailure } from './ThreadLoading.ts';
import { visibleMessages } from './ThreadState.ts';

const menuClosed = 'Chat is closed for your account. Ask your manager if you need it.';
/** What stands above messages that are there already. */
const notes: Partial<Record<LoadFailure, string>> = {
  menuClosed,
  refused: 'New messages could not be loaded.',
};

/** The messages, or why there are none. */
export function ThreadBody({ thread }: { thread: ChatThread }) {
  const state = useValue(thread.state);
  const failure = useValue(thread.loading.failure);
  const isSending = useValue(thread.attaching.isAnythingOnItsWay);
  const mayWrite = useValue(thread.mayWrite);
  const { mayRead } = thread.inputs;

  // Comes first because somebody who may not read is never shown messages, loading or failures,
  // whatever the thread holds.
  if (!mayRead) {
    return (
      <Instead icon={<VisibilityOff aria-hidden="true" />}>
        {mayWrite
          ? 'You can send messages here, but reading is turned off for your account.'
          : 'Reading this chat is turned off for your account.'}
      </Instead>
    );
  }
  // Before the list, so that a conversation closed to this person shows none of its messages, not
  // even those still held.
  if (failure === 'closed') return <Closed writing={thread.writing} />;
  // What they have just sent stands there also while a slow line still owes the rest.
  if (visibleMessages(state).length > 0 || isSending) {
    // `notes` has no words for an unreachable server, so the list then stands without a line above
    // it. Loading is not asked about here either: messages that are there do not give way to the
    // skeleton.
    return (
      <>
        {failure && notes[failure] && (
          <p className={styles.closed} role="status">
            {notes[failure]}
          </p>
        )}
        <MessageList thread={thread} />
      </>
    );
  }
  // Ahead of the failures below, so an empty thread shows the skeleton for as long as the state
  // says it is loading, even if a failure is set.
  if (state.loading) return <ListSkeleton rows={6} />;
  if (failure === 'menuClosed') return <Instead icon={<Lock aria-hidden="true" />}>{menuClosed}</Instead>;
  // A refusal is told at any time, an unreachable server only before a load has succeeded. After
  // that, an empty list is known to be empty, and the invitation below remains.
  if (failure === 'refused' || (failure && !thread.loading.hasLoaded)) {
    return (
      <Instead icon={<CloudOff aria-hidden="true" />}>
        {failure === 'refused'
          ? 'The messages could not be loaded.'
          : 'The messages could not be loaded. They will appear as soon as the server answers.'}
      </Instead>
    );
  }
  return <Instead>No messages yet. Say hello.</Instead>;
}

/**
 * A component of its own because it needs a hook, which ThreadBody could not call after its early
 * returns. So the draft is followed only while this notice is up.
 */
function Closed({ writing }: { writing: Writing }) {
  const hasADraft = useValue(writing.text.written).trim() !== '';
  return (
    <Instead icon={<Lock aria-hidden="true" />}>
      {`This conversation is closed for you.${hasADraft ? ' What you were writing is kept.' : ''}`}
    </Instead>
  );
}

/**
 * The status role lets a screen reader announce the reason when it takes the place of the
 * messages.
 */
function Instead({ icon, children }: { icon?: ReactNode; children: string }) {
  return (
    <div className={styles.instead} role="status">
      {icon}
      <p>{children}</p>
    </div>
  );
}
