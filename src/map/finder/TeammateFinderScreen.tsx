/*
 * Shows the finder page and ties a running TeammateFinder to it. The outer component makes and
 * starts one finder for each account visit and target, and stops it when either changes or the
 * page closes. The inner one redraws with the finder's state and shows either one message that
 * fills the page or the picker, the dial and the notes. A choice in the picker goes back to the
 * finder, whose next state brings it here again.
 */
import { type ComponentProps, useCallback, useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import CloudOff from '~icons/material-symbols/cloud-off-outline-rounded';
import ExploreOff from '~icons/material-symbols/explore-off-outline-rounded';
import Groups from '~icons/material-symbols/groups-outline-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { LoadingView } from '../../ui/elements/LoadingView.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { useValue } from '../../ui/useValue.ts';
import { CompassDial } from './CompassDial.tsx';
import { FinderGuidance } from './FinderGuidance.ts';
import { FinderNoteList } from './FinderNoteList.tsx';
import { FinderTarget } from './FinderTarget.ts';
import { finderNotes } from './finderNotes.ts';
import { TargetPicker } from './TargetPicker.tsx';
import { TeammateFinder } from './TeammateFinder.ts';
import styles from './TeammateFinderScreen.module.css';

/** Walks the person to a colleague. `?target=` names the one to begin with. */
export function TeammateFinderScreen() {
  // Without a target in the address an empty text is parsed. The target is a dependency of the
  // effect below, so another one in the address starts a new finder.
  const target = parseInteger(new URLSearchParams(useLocation().search).get('target') ?? '');
  const visit = useValue(AccountVisit.current);
  const [finder, setFinder] = useState<TeammateFinder | null>(null);

  useEffect(() => {
    if (!visit) return;
    const finder = new TeammateFinder(prefs(), target);
    // The finder's state replays its latest value, so nothing it publishes between starting and
    // the first drawing of the body is lost.
    finder.start();
    setFinder(finder);
    // Stopping is final, because the finder's closed subscription takes nothing new; that is why
    // the effect makes a new finder each time instead of restarting one.
    return () => finder.stop();
  }, [visit, target]);

  return (
    <PageBackground>
      <AppSectionHeader title="Find a teammate" onBack={Pages.back} />
      <main className={styles.page}>{finder && <FinderBody finder={finder} />}</main>
    </PageBackground>
  );
}

function FinderBody({ finder }: { finder: TeammateFinder }) {
  const state = useValue(finder.state);
  // The picker is memoized, so this function has to stay the same between turns of the compass, or
  // the long list would be drawn with each of them.
  const select = useCallback((userId: number) => finder.select(userId), [finder]);
  const { phase, targets, selected, me } = state;

  if (phase === 'loading')
    return (
      <div className={styles.message}>
        <LoadingView />
      </div>
    );
  // Comes before the checks for an empty list: being refused also empties the list and the
  // selection, and would otherwise read as nobody to find.
  if (phase === 'notAllowed') {
    return (
      <Message
        icon={ExploreOff}
        title="The compass is not available"
        body="Your manager has not given this account the finder."
      />
    );
  }
  // A failed question only fills the page while there is nothing to show. With somebody known, the
  // dial stays and a note below it tells of the failure.
  if (!selected && targets.length === 0 && phase === 'unreachable') {
    return (
      <Message
        icon={CloudOff}
        title="Could not reach the server"
        body="The finder keeps trying, and shows your colleagues as soon as it gets through."
      />
    );
  }
  // The list can be empty while somebody is still selected, as a lost colleague is kept; then the
  // dial goes on.
  if (!selected && targets.length === 0) {
    return (
      <Message
        icon={Groups}
        title="Nobody to find"
        body="There is nobody you are allowed to be walked to yet."
      />
    );
  }

  // Null when no compass reading has come; the guidance and the dial both get it as it is.
  const heading = state.heading?.degrees ?? null;
  const reading = FinderGuidance.read(heading, me, selected?.position ?? null);
  return (
    <div className={styles.body}>
      <TargetPicker targets={targets} selected={selected} onSelect={select} />
      <CompassDial
        heading={heading}
        reading={reading}
        isRough={selected !== null && FinderTarget.isADistrict(selected)}
      />
      <FinderNoteList notes={finderNotes(state, reading)} />
    </div>
  );
}

const Message = (note: ComponentProps<typeof CenteredNote>) => (
  <div className={styles.message} role="status">
    <CenteredNote {...note} />
  </div>
);
