import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { LiveStateService } from '../channel/live/LiveStateService.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { getIt } from '../services.ts';
import { DirectoryNames } from './DirectoryNames.ts';
import { lastDirectory } from './lastDirectory.ts';

export const people: SubjectStart = {
  accountCame: {
    // The same ids mean other people on the next account's server.
    names: (visit) =>
      visit.add(() => {
        DirectoryNames.instance.clear();
        lastDirectory.next(null);
      }),
  },

  accountSettled: {
    async directory(visit, { store }) {
      const { DirectoryWatch } = await import('./DirectoryWatch.ts');
      const { participantsUpdates } = getIt.get(SocketRepository);
      DirectoryWatch.start(visit, store, getIt.get(LiveStateService).changes, participantsUpdates);
    },
  },
};
