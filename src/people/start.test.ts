/*
 * Runs the people hooks with a real SocketBloc on a stand-alone session and reads the text that
 * reaches the phone's notice. The test plays the server by pushing into the session's subjects,
 * first a guest who gets the floor and then the directory entry that gives their role.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { Participant } from '../channel/records/Participant.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import '../channel/session/noSessionHooks.fixture.ts';
import { SessionEvents } from '../channel/session/SessionEvents.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { PttSessionServiceController } from '../voice/PttSessionServiceController.ts';
import { people } from './start.ts';

it("says on the phone's notice that a guest talks as soon as the directory knows", async () => {
  // The later spread wins, so the event subjects replace whatever the repository fixture has under
  // the same names.
  const session = { ...noSocketRepository, ...new SessionEvents() };
  const store = await memoryPrefs();
  const bloc = new SocketBloc(session, store);
  // Runs after a failed expectation too, so the bloc is closed either way.
  onTestFinished(() => bloc.close());
  getIt.lazySingleton(SocketRepository, () => session);
  getIt.lazySingleton(SocketBloc, () => bloc);
  const status = vi.spyOn(PttSessionServiceController.instance, 'updateStatus');
  people.register?.(store);
  const visit = new AccountVisit({ scopeId: 'kim', accountId: 'kim', serverId: 'harbour' });
  onTestFinished(() => visit.end());
  // This must come before the participants are sent, since it subscribes DirectoryNames to them.
  people.accountCame?.names?.(visit, {} as never);

  session.joinedRoom.next();
  // The ids tie the steps together: 's-guest' is also the holder of the floor, and 4 is the id of
  // the directory entry below.
  const guest = { name: 'Amara Okafor', socket_id: 's-guest', user_id: 4 };
  session.participantsUpdates.next([Participant.fromJson(guest) ?? expect.fail()]);
  const floor = { ...PttFloorControlState.idle, name: guest.name, holderSocketId: guest.socket_id };
  session.floorControl.next({ ...floor, status: 'granted' });
  expect(status.mock.lastCall?.[0]).toBe('Amara Okafor is talking.');
  // Nothing more comes from the session after this, so the new text is due to the directory alone.
  DirectoryNames.instance.rememberAll([{ id: 4, name: guest.name, handle: '', role: 'Guest' }]);
  expect(status.mock.lastCall?.[0]).toBe('Amara Okafor (Guest) is talking.');
});
