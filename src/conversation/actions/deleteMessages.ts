import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { LivePlaceKeeper } from '../../chat/LivePlaceKeeper.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { pause } from '../../network/pause.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { sayNotDone } from './sayNotDone.ts';
import { askAboutDeleting } from './sheets/askAboutDeleting.tsx';

/** How long a row takes to fold away in `MessageLeaving`. */
const collapseMs = 220;

/** Asks first. The messages go from the own copy, or for everyone where the person may and wants that. */
export async function deleteMessages(thread: ChatThread, messages: readonly ChatMessage[]): Promise<void> {
  if (messages.length === 0) return;
  const isPrivate = thread.inputs.conversation.scope === 'private';
  const mayTakeThemOut = messages.every(({ rights, mine }) => rights.delete && (mine || !isPrivate));
  const forWhom = await askAboutDeleting(thread, messages.length, mayTakeThemOut);
  const ids = messages.map(({ id }) => id);
  // Whoever takes their card away believes that they no longer share where they are.
  const shares = messages.flatMap(({ id, mine, liveLocation }) =>
    mine && liveLocation?.sharing ? [id] : [],
  );
  if (!forWhom) return;
  const stopped = await LivePlaceKeeper.of(thread.visit).stop(shares);
  if (stopped.kind !== 'ok') return sayNotDone(stopped, 'Those could not be removed.');
  await (forWhom === 'me' ? hideForMe : removeForEveryone)(thread, ids);
}

async function hideForMe(thread: ChatThread, ids: readonly number[]): Promise<void> {
  const result = await thread.chat.hideForMe(ids);
  if (result.kind !== 'ok') return sayNotDone(result, 'Those could not be removed from your copy.');
  if (thread.isClosed) return;

  thread.update({ leaving: new Set([...thread.state.value.leaving, ...ids]) });
  await pause(collapseMs);
  if (thread.isClosed) return;
  const { messages, leaving } = thread.state.value;
  thread.update({
    messages: messages.filter(({ id }) => !ids.includes(id)),
    leaving: new Set([...leaving].filter((id) => !ids.includes(id))),
  });
  thread.choosing.stop();
  // A load that is under way would bring them back, and so would the cache.
  await thread.loading.refresh();
}

async function removeForEveryone(thread: ChatThread, ids: readonly number[]): Promise<void> {
  const result = await sayIfCutOff(thread.visit, { thing: 'removal' }, () =>
    thread.chat.removeForEveryone(ids),
  );
  if (result.kind !== 'ok') return sayNotDone(result, 'Those could not be removed.');
  if (thread.isClosed) return;
  thread.choosing.stop();
  await thread.loading.refresh();
}
