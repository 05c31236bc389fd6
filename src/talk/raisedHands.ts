import type { ParticipantsState } from '../channel/bloc/ParticipantsBloc.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { raisedHandNames } from '../people/liveChannelRoster.ts';
import { t } from '../ui/texts/PttLocalizations.ts';

/** Everybody who wants to be heard, each once; this person first, as "You". */
export function whoWantsToBeHeard(
  { participants, handStatus }: Pick<ParticipantsState, 'participants' | 'handStatus'>,
  mySocketId: string,
): string[] {
  const others = participants.filter(({ socketId }) => socketId !== mySocketId);
  // The name that the directory has for somebody comes before the one they joined with.
  const names = raisedHandNames(handStatus, others, (id, name) => DirectoryNames.instance.label(id, name));
  return isMyHandUp(handStatus, mySocketId) ? [t('ptt.you'), ...names] : names;
}

export const isMyHandUp = (handStatus: ParticipantsState['handStatus'], mySocketId: string): boolean =>
  mySocketId !== '' && handStatus.get(mySocketId) === true;

export function summariseHands(names: readonly string[]): string {
  const [first = '', second] = names;
  if (!second) return first === t('ptt.you') ? t('ptt.hands.you') : t('ptt.hands.one', { name: first });
  const both = `${first}, ${second}`;
  return names.length === 2
    ? t('ptt.hands.two', { names: both })
    : t('ptt.hands.more', { names: both, count: names.length - 2 });
}
