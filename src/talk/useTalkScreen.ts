import { useEffect, useState } from 'react';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { turnOf, turnsOf } from '../calls/interruptions/turnOf.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import { MessageBloc } from '../channel/bloc/MessageBloc.ts';
import { ParticipantsBloc } from '../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { AudioModeReset } from './AudioModeReset.ts';
import { ChannelTuning } from './ChannelTuning.ts';
import { channelQuestions } from './channelQuestions.tsx';
import { ChannelReactions } from './reactions/ChannelReactions.ts';
import { showChannelMessages } from './showChannelMessages.ts';
import { TalkButtonModel } from './TalkButtonModel.ts';

/** What the parts of the talk screen draw from. Each follows only what it shows. */
export interface TalkScreen {
  readonly tuning: ChannelTuning;
  readonly talkButton: TalkButtonModel;
  readonly reactions: ChannelReactions;
}

export function useTalkScreen(): TalkScreen {
  const [screen] = useState(make);
  useEffect(() => {
    resetTheSoundUnlessInUse();
    screen.tuning.open();
    screen.talkButton.open();
    screen.reactions.open();
    const messages = showChannelMessages(getIt.get(MessageBloc));
    return () => {
      messages.unsubscribe();
      screen.reactions.close();
      screen.talkButton.close();
      screen.tuning.close();
      resetTheSoundUnlessInUse();
    };
  }, [screen]);
  return screen;
}

/** A call or a channel can outlive this screen, and keeps the sound that it has. */
function resetTheSoundUnlessInUse(): void {
  const isOnAChannel = getIt.get(SocketBloc).channelLink.value !== 'notOnAChannel';
  if (!isOnAChannel && !AudioRouteController.instance.isInCall) void AudioModeReset.reset();
}

function make(): TalkScreen {
  const store = prefs();
  const session = getIt.get(SocketBloc);
  const tuning = new ChannelTuning({
    store,
    list: getIt.get(ChannelListBloc),
    session,
    remote: getIt.get(CustomerAuthRemoteDataSource),
    questions: channelQuestions,
    turns: { turnOf, turnsOf },
    sound: AudioRouteController.instance,
  });
  const participants = getIt.get(ParticipantsBloc);
  const { myLink } = getIt.get(SocketRepository);
  return {
    tuning,
    reactions: new ChannelReactions(getIt.get(SocketRepository), tuning),
    talkButton: new TalkButtonModel({ store, tuning, session, participants, myLink }),
  };
}
