import type { ParticipantsState } from '../../channel/bloc/ParticipantsBloc.ts';
import {
  linkQualityByAccount,
  liveAccountIds,
  mutedAccountIds,
  raisedHandAccountIds,
  whisperClosedAccountIds,
  whisperTargets,
} from '../liveChannelRoster.ts';

/** How somebody stands on the joined channel. */
export interface ChannelStanding {
  readonly isLive: boolean;
  readonly hasHandUp: boolean;
  readonly isMuted: boolean;
  readonly hasWhispersClosed: boolean;
  readonly canHearAWhisper: boolean;
  readonly isWhisperedTo: boolean;
  /** Null while their link is good. */
  readonly linkWord: string | null;
}

/** The same device counts for the whisper button as for its press: the one on which they spoke last. */
export function channelStandings(
  state: ParticipantsState,
  spoke: readonly string[],
): (userId: number) => ChannelStanding {
  const { participants, handStatus, whisperingTo } = state;
  const live = liveAccountIds(participants);
  const hands = raisedHandAccountIds(handStatus, participants);
  const muted = mutedAccountIds(participants);
  const closed = whisperClosedAccountIds(participants);
  const targets = whisperTargets(participants, spoke);
  const links = linkQualityByAccount(participants);
  const whisperedTo = whisperingTo && participants.find(({ socketId }) => socketId === whisperingTo)?.userId;
  return (userId) => ({
    isLive: live.has(userId),
    hasHandUp: hands.has(userId),
    isMuted: muted.has(userId),
    hasWhispersClosed: closed.has(userId),
    canHearAWhisper: targets.has(userId),
    isWhisperedTo: userId === whisperedTo,
    linkWord: links.get(userId) ?? null,
  });
}
