import { delay, first, race, Subscription, skip, timer } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { Shell } from '../../account/visit/Shell.ts';
import { ChannelListBloc, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { attempt, stepsOf, tellTheSubjects } from './tellTheSubjects.ts';

/** Notices, unread counts and the directory let the channel list go first, but not for longer. */
const longestWaitForTheChannels = 5_000;

/**
 * Brings up what works for whoever is signed in, and tells the subjects of the app's life and of each account that
 * comes. Gives what ends all of it.
 */
export function startShell(): () => void {
  const running = new Subscription();
  const shell: Shell = { store: prefs(), running, attempt };
  running.add(
    appLifecycle.pipe(skip(1)).subscribe((state) => {
      void (state === 'resumed'
        ? tellTheSubjects('cameBack', shell)
        : tellTheSubjects('wentAway', shell, state));
    }),
  );
  void tellTheSubjects('atStart', shell);
  running.add(AccountVisit.current.subscribe((visit) => visit && welcome(visit, shell)));
  // The page is drawn first.
  const later = setTimeout(() => void tellTheSubjects('later', shell));
  running.add(() => clearTimeout(later));
  return () => running.unsubscribe();
}

function welcome(visit: AccountVisit, shell: Shell): void {
  if (visit.isOver) return;
  // An account stays in force while the app is stopped. The next shell starts all of this anew, so it must end here.
  const part = visit.part(shell.running);
  void tellTheSubjects('accountCame', part, shell);
  const listed = getIt.get(ChannelListBloc).state.pipe(
    first(isRead),
    // The list is drawn first.
    delay(0),
  );
  const settled = race(listed, timer(longestWaitForTheChannels));
  part.add(settled.subscribe(() => void tellTheSubjects('accountSettled', part, shell)));
  VoiceTrace.event('account.came', {
    subjects: [...new Set(stepsOf('accountCame').map(({ subject }) => subject))],
  });
}
