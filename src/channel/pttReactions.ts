/** Something quick to say to everybody on the channel without a word. */
export interface PttReaction {
  /** What goes over the wire. */
  readonly id: string;
  readonly emoji: string;
  readonly label: string;
}

/** Ten fill both rows of the tray (`ReactionTray.module.css`). */
export const pttReactions: readonly PttReaction[] = [
  { id: 'ok', emoji: '👍', label: 'Yes' },
  { id: 'thanks', emoji: '❤️', label: 'Love it' },
  { id: 'party', emoji: '🎉', label: 'Celebrate' },
  { id: 'clap', emoji: '👏', label: 'Well done' },
  { id: 'laugh', emoji: '😂', label: 'Funny' },
  { id: 'wow', emoji: '😮', label: 'Surprised' },
  { id: 'sad', emoji: '😢', label: 'Sorry' },
  { id: 'think', emoji: '🤔', label: 'Not sure' },
  { id: 'raise', emoji: '🙌', label: 'Nice' },
  { id: 'no', emoji: '👎', label: 'No' },
];

/** Null for one that this version doesn't know. */
export function pttReactionById(id: string): PttReaction | null {
  return pttReactions.find((reaction) => reaction.id === id.trim()) ?? null;
}
