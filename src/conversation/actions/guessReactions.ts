/*
 * Works out how a message's reactions will look after a press, from what is already at hand. The
 * own mark is first taken off wherever it is, then the new one is added, so a person never has two
 * marks and a repeated press does not count twice.
 */
import { MyAccount } from '../../account/profile/MyAccount.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { MessageReaction, ReactionPerson } from '../../messages/MessageReaction.ts';

const mostFaces = 3;

/**
 * A message's reactions once the own mark is counted; the empty mark takes it off.
 * The `shown` messages tell whether the person has a picture.
 */
export function guessReactions(
  reactions: readonly MessageReaction[],
  mark: string,
  shown: readonly ChatMessage[],
): readonly MessageReaction[] {
  const { userId, displayName } = MyAccount.instance.standing.value;
  const hasAvatar = shown.some((message) => message.mine && message.hasAvatar);
  const me: ReactionPerson = { id: userId, name: displayName, hasAvatar, emoji: '' };
  // A user id below 1 names nobody, so no face is filtered out then.
  const others = ({ people }: MessageReaction) => people.filter(({ id }) => userId < 1 || id !== userId);

  const withoutMine = reactions.flatMap((one) => {
    if (!one.mine) return one;
    return one.count < 2 ? [] : { ...one, count: one.count - 1, mine: false, people: others(one) };
  });
  if (!mark) return withoutMine;
  // A mark that nobody else has goes to the end, and the others keep their places.
  if (!withoutMine.some(({ emoji }) => emoji === mark)) {
    return [...withoutMine, { emoji: mark, count: 1, mine: true, people: [me] }];
  }
  return withoutMine.map((one) =>
    one.emoji === mark
      ? { ...one, count: one.count + 1, mine: true, people: [me, ...others(one)].slice(0, mostFaces) }
      : one,
  );
}
