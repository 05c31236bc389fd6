/*
 * Runs the hooks of `talk` without any page, on a store, a session object and a channel list of
 * its own. The start hook puts its listeners on the session, and the visit opens a tuning. The
 * test then refuses the channel of somebody calling for help and looks at where the dial stands.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, onTestFinished } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { CustomerAuthRemoteDataSource } from '../account/session/CustomerAuthRemoteDataSource.ts';
import { signedInPrefs } from '../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { ChannelListBloc } from '../channel/bloc/ChannelListBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { refuse } from '../channel/session/Admission.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { talk } from './start.ts';
import { tuningOf } from './tuning/tuningOf.ts';

it('whoever calls for help and is refused their channel is led to another one without any talk screen', async () => {
  const store = await signedInPrefs();
  const channels = [1, 2].map((id) =>
    ChannelEntity.fromRow({
      id,
      name: `Channel ${id}`,
      remote_channel_id: `c${id}`,
      can_listen: 1,
      can_send_sos: 1,
    }),
  );
  // A copy, since the hook under test writes `onRejoinRefused` onto it. The shared fixture stays
  // as it was for other tests.
  const session = { ...noSocketRepository };
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(SocketRepository, () => session);
  getIt.lazySingleton(CustomerAuthRemoteDataSource, () => ({ reportConnectAction: async () => {} }) as never);
  const list = new BehaviorSubject({ channels, isLoading: false, failure: null });
  getIt.lazySingleton(ChannelListBloc, () => ({ state: list }) as never);
  const channel = aQuietChannel(store);
  const visit = new AccountVisit({ scopeId: 'ada', accountId: 'ada', serverId: 'harbour' });
  AccountVisit.current.next(visit);
  onTestFinished(() => {
    visit.end();
    AccountVisit.current.next(null);
    getIt.clear();
  });

  // Needs the repository to be registered already, as the hook looks it up at once. The visit it
  // looks up only when a refusal comes.
  talk.atStart?.refusedChannel?.({} as never);
  await talk.accountCame?.tuning?.(visit, {} as never);
  // Any link but `notOnAChannel` lets the tuning take the stored room, c1, for the channel they
  // are on.
  channel.channelLink.next('reconnecting');
  await store.setStringValue('room_name', 'c1');
  channel.ownSos.next({ kind: 'live' });
  try {
    // `refuse` throws, which gives the test a real refusal to hand on.
    refuse('customer_channel_denied');
  } catch (refusal) {
    session.onRejoinRefused?.(refusal as never);
  }
  // No wait is needed here: the dial is set to the next channel before the way there first awaits
  // anything.
  expect(tuningOf(visit).state.value.selected).toBe('Channel 2');
});
