/*
 * Gives the talk screen one set of models for as long as it is mounted, and runs them from its
 * effect. The button and the reactions share the visit's tuning, which this hook uses but does not
 * close. Opening begins with a sound reset and closing ends with one, each skipped during a call
 * or on a channel.
 */
import { useEffect, useState } from 'react';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { MessageBloc } from '../channel/bloc/MessageBloc.ts';
import { ParticipantsBloc } from '../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { AudioModeReset } from './AudioModeReset.ts';
import type { ChannelTuning } from './ChannelTuning.ts';
import { ChannelReactions } from './reactions/ChannelReactions.ts';
import { showChannelMessages } from './showChannelMessages.ts';
import { TalkButtonModel } from './TalkButtonModel.ts';
import { tuningOf } from './tuning/tuningOf.ts';

/** What the parts of the talk screen draw from. Each follows only what it shows. */
export interface TalkScreen {
  readonly tuning: ChannelTuning;
  readonly talkButton: TalkButtonModel;
  readonly reactions: ChannelReactions;
}

export function useTalkScreen(): TalkScreen {
  // Passed uncalled, so later renders keep the first result. Its stable identity also keeps the
  // effect from closing and opening again.
  const [screen] = useState(make);
  useEffect(() => {
    resetTheSoundUnlessInUse();
    screen.talkButton.open();
    screen.reactions.open();
    const messages = showChannelMessages(getIt.get(MessageBloc));
    // Undoes the steps in reverse, so the sound is reset only after the talk button has closed.
    return () => {
      messages.unsubscribe();
      screen.reactions.close();
      screen.talkButton.close();
      resetTheSoundUnlessInUse();
    };
  }, [screen]);
  return screen;
}

/** A call or a channel can outlive this screen, and keeps the sound that it has. */
function resetTheSoundUnlessInUse(): void {
  // Any other value of the link counts as being on a channel.
  const isOnAChannel = getIt.get(SocketBloc).channelLink.value !== 'notOnAChannel';
  if (!isOnAChannel && !AudioRouteController.instance.isInCall) void AudioModeReset.reset();
}

function make(): TalkScreen {
  const store = prefs();
  const session = getIt.get(SocketBloc);
  // Read once: a mounted screen keeps this tuning even if the current visit changes.
  const tuning = tuningOf(AccountVisit.current.value);
  const participants = getIt.get(ParticipantsBloc);
  const { myLink } = getIt.get(SocketRepository);
  return {
    tuning,
    reactions: new ChannelReactions(getIt.get(SocketRepository), tuning),
    talkButton: new TalkButtonModel({ store, tuning, session, participants, myLink }),
  };
}
