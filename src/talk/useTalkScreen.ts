import { useEffect, useState } from 'react';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { ChannelTuning } from './ChannelTuning.ts';
import { channelQuestions } from './channelQuestions.tsx';
import { PressingToTalk } from './PressingToTalk.ts';

/** What the parts of the talk screen draw from. Each follows only what it shows. */
export interface TalkScreen {
  readonly tuning: ChannelTuning;
  readonly pressing: PressingToTalk;
}

export function useTalkScreen(): TalkScreen {
  const [screen] = useState(make);
  useEffect(() => {
    screen.tuning.open();
    screen.pressing.open();
    return () => {
      screen.pressing.close();
      screen.tuning.close();
    };
  }, [screen]);
  return screen;
}

function make(): TalkScreen {
  const store = prefs();
  const session = getIt.get('SocketBloc');
  const tuning = new ChannelTuning({
    store,
    list: getIt.get('ChannelListBloc'),
    session,
    remote: getIt.get('CustomerAuthRemoteDataSource'),
    questions: channelQuestions,
  });
  const participants = getIt.get('ParticipantsBloc');
  const { myLink } = getIt.get('SocketRepository');
  return { tuning, pressing: new PressingToTalk({ store, tuning, session, participants, myLink }) };
}
