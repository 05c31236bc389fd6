/*
 * Builds an account visit's ChannelTuning from the stored preferences, the shared services that
 * getIt holds, the channel questions and the turn functions, and leaves its closing to that visit.
 */
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { turnOf, turnsOf } from '../../calls/interruptions/turnOf.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { ChannelTuning } from '../ChannelTuning.ts';
import { channelQuestions } from '../channelQuestions.tsx';

/** An account's channel outlasts the talk screen, which only shows it. */
export const tuningOf = perVisit((visit) => {
  const tuning = new ChannelTuning({
    scopeId: visit.scopeId,
    store: prefs(),
    list: getIt.get(ChannelListBloc),
    session: getIt.get(SocketBloc),
    remote: getIt.get(CustomerAuthRemoteDataSource),
    questions: channelQuestions,
    turns: { turnOf, turnsOf },
  });
  // useTalkScreen does not close the tuning when it unmounts, so the closing is handed to the
  // visit here.
  visit.add(() => tuning.close());
  return tuning;
});
