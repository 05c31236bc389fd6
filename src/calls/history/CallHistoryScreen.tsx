/*
 * Shows the paged call history and keeps it current. CallHistory holds the entries and the cursor;
 * the screen draws its state, a poll refreshes it while the page is in front and the app resumed,
 * and the end of the list asks it for older pages. Days groups the entries and decides per call
 * whether calling back is offered, a choice that is made again at the moment of the tap.
 */
import { memo, useCallback, useEffect, useRef, useState } from 'react';
import CallIcon from '~icons/material-symbols/call-outline-rounded';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { PullToRefresh } from '../../ui/elements/PullToRefresh.tsx';
import { Waiting } from '../../ui/elements/Waiting.tsx';
import { PageContentWidth } from '../../ui/layout/AdaptiveConstrainedContent.tsx';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import { CallHistoryCache } from '../CallHistoryCache.ts';
import { CallLauncher } from '../CallLauncher.ts';
import { CustomerCallService } from '../CustomerCallService.ts';
import { CallLogEntry } from '../records/CallLogEntry.ts';
import { CallHistory } from './CallHistory.ts';
import styles from './CallHistoryScreen.module.css';
import { CallHistoryTile } from './CallHistoryTile.tsx';
import { byDay, whomToCallBack } from './pastCalls.ts';
import { showCallDetails } from './showCallDetails.tsx';

const refreshesEvery = 20_000;

export function CallHistoryScreen({ onBack }: { onBack: () => void }) {
  const history = useCallHistory();
  // hasMore stays false while only cached entries are shown, since the first answered refresh sets
  // the cursor. Older pages can't be asked for before that.
  const { entries, hasMore } = useValue(history.state);
  const { top, right, bottom, left } = useResponsive().listPadding;
  return (
    <PageBackground>
      <AppSectionHeader title="Call history" onBack={onBack} />
      <main className={styles.page}>
        {entries === 'loading' ? (
          <Waiting label="Loading calls" />
        ) : entries === 'notNow' ? (
          <CenteredNote
            icon={OfflineIcon}
            title="Your calls could not be loaded"
            body="They will appear as soon as the server answers."
          />
        ) : entries.length === 0 ? (
          <CenteredNote
            icon={CallIcon}
            title="No calls yet"
            body="Calls you make and receive will be listed here."
          />
        ) : (
          <PullToRefresh
            onRefresh={() => history.refresh()}
            style={{ padding: `${top}px ${right}px ${bottom}px ${left}px` }}
          >
            <div className={styles.days}>
              <PageContentWidth>
                <Days entries={entries} />
              </PageContentWidth>
              {hasMore && <OlderCalls history={history} />}
            </div>
          </PullToRefresh>
        )}
      </main>
    </PageBackground>
  );
}

/** Kept fresh while somebody looks at it. */
function useCallHistory(): CallHistory {
  // Made once per mount, so the cursor and the pages loaded so far survive each render. It stays
  // with the visit that was current at that moment.
  const [history] = useState(() => {
    const visit = AccountVisit.current.value;
    return new CallHistory(new CustomerCallService({ visit }), CallHistoryCache.of(visit));
  });
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const isLookedAt = useIsInFront() && isOnScreen;
  // Runs anew each time the page comes back into view: the missed-call notice goes, and a new poll
  // starts. Leaving the page or hiding the app stops the poll through the cleanup.
  useEffect(() => {
    if (!isLookedAt) return;
    void SystemNotices.instance.forgetAMissedCall();
    const poll = new SteadyPoll({ every: refreshesEvery, round: () => history.refresh(), atStart: true });
    poll.start();
    return () => poll.stop();
  }, [history, isLookedAt]);
  return history;
}

function Days({ entries }: { entries: readonly CallLogEntry[] }) {
  const rights = usePermissions();
  const { blockedIds } = BlockedUsers.of(useValue(AccountVisit.current));
  const blocked = useValue(blockedIds);

  // Somebody may have been blocked while the details were open.
  const callAgain = useCallback(
    (entry: CallLogEntry) => {
      // The value is read here and not taken from `blocked`, so a change of the blocked set does
      // not give the rows a new callAgain.
      const ids = whomToCallBack(entry, rights, blockedIds.value);
      if (ids[0] === undefined) AppNotifications.instance.warning('You cannot call this person.');
      else if (CallLogEntry.isGroup(entry)) void CallLauncher.confirmAndStartGroup(ids);
      else void CallLauncher.confirmAndCall(entry.peerName, ids[0]);
    },
    [rights, blockedIds],
  );

  // A call without an id goes by its place, the third as #2. That place shifts when newer calls
  // come in above it.
  const keyOf = (entry: CallLogEntry | undefined) => entry && (entry.callId || `#${entries.indexOf(entry)}`);
  // Keyed by the day's last entry: a heading can come twice, and newer calls join a day at its
  // top, which leaves the last one as it is.
  return byDay(entries).map((day) => (
    <section key={keyOf(day.entries.at(-1))} className={styles.day}>
      <h2>{day.heading}</h2>
      <ul>
        {day.entries.map((entry) => (
          <PastCall
            key={keyOf(entry)}
            entry={entry}
            callAgain={whomToCallBack(entry, rights, blocked).length > 0 ? callAgain : null}
          />
        ))}
      </ul>
    </section>
  ));
}

interface PastCallProps {
  entry: CallLogEntry;
  /**
   * Takes the entry, so one function serves all rows; a closure per row would be new on each
   * render and undo the memo. Null where nobody would be rung.
   */
  callAgain: ((entry: CallLogEntry) => void) | null;
}

/** Most calls are the same after each refresh, and are not drawn again. */
const PastCall = memo(function PastCall({ entry, callAgain }: PastCallProps) {
  const onCallBack = callAgain && (() => callAgain(entry));
  return (
    <CallHistoryTile
      entry={entry}
      onCallBack={onCallBack}
      onOpen={() => showCallDetails(entry, onCallBack)}
    />
  );
});

/** The list's last line: as it comes near, the next page is fetched. */
function OlderCalls({ history }: { history: CallHistory }) {
  const reach = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    // Several reports can arrive together, and the last is the newest. A page that fails leaves
    // the state as it was, so the subscription below does not start a new watch for it.
    const near = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && void history.loadMore());
    // After each page it looks anew: a short one leaves the end in sight.
    const pages = history.state.subscribe(() => {
      // Observing an element that is already observed reports nothing, while a fresh observation
      // reports where it stands now. The state replays its value on subscribing, so the first
      // watch starts here too.
      near.disconnect();
      if (reach.current) near.observe(reach.current);
    });
    return () => {
      pages.unsubscribe();
      near.disconnect();
    };
  }, [history]);
  return (
    <div className={styles.older} role="progressbar" aria-label="Loading older calls">
      <span ref={reach} className={styles.reach} />
      <Spinner />
    </div>
  );
}
