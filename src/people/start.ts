/*
 * Ties people's names to the channel session and to the account's visit. DirectoryNames is one
 * shared instance: the participants met on the channel feed it, the session hooks ask it, and its
 * changes refresh the notice. What belongs to one account is handed to its visit for clearing up.
 */
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { getIt } from '../services.ts';
import { lastDirectory } from './lastDirectory.ts';

export const people: SubjectStart = {
  register() {
    sessionHooks.fill({
      nameOver: (socketId, given) => DirectoryNames.instance.nameOver(socketId, given),
      whoIsOver: (socketId) => DirectoryNames.instance.whoIsOver(socketId),
    });
  },

  atStart: {
    /** Somebody may speak before the directory has named them. */
    whoSpeaks({ running }) {
      const { changes } = DirectoryNames.instance;
      // The bloc is fetched when a name changes, not when this is set up, so subscribing doesn't
      // create it early.
      running.add(changes.subscribe(() => getIt.get(SocketBloc).showOnTheNotice()));
    },
  },

  accountCame: {
    // The same ids mean other people on the next account's server.
    names(visit) {
      const names = DirectoryNames.instance;
      visit.add(() => {
        names.clear();
        lastDirectory.next(null);
      });
      const { participantsUpdates } = getIt.get(SocketRepository);
      visit.add(participantsUpdates.subscribe((participants) => names.metOnTheChannel(participants)));
    },
  },

  accountSettled: {
    async directory(visit, { store }) {
      // Imported here so that the watch's code is loaded when an account has settled, not with the
      // start of the app.
      const { DirectoryWatch } = await import('./DirectoryWatch.ts');
      DirectoryWatch.start(visit, store, getIt.get(LiveStateService).changes, getIt.get(SocketRepository));
    },
  },
};
