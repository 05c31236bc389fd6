/*
 * Shows notices and account events as one list, and lets the person open them or choose several to
 * clear. `NoticesBody` reads both sources, merges them with `oneList`, and asks for fresh ones
 * when it appears. What is chosen is kept as ids and compared with the present notices at each
 * render. What the page says about a failed or missing answer comes from the bloc's `lastAnswer`,
 * apart from the list itself, so kept entries stay visible when loading fails.
 */
import { useEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import BinIcon from '~icons/material-symbols/delete-outline-rounded';
import NoBellIcon from '~icons/material-symbols/notifications-off-outline-rounded';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { bareNoticeId } from '../../messages/bareNoticeId.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { LoadingView } from '../../ui/elements/LoadingView.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { useBackStop, useIsInFront } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { useNow } from '../../ui/useNow.ts';
import { useValue } from '../../ui/useValue.ts';
import { AccountEvents } from '../AccountEvents.ts';
import { NoticeShowRule } from '../NoticeShowRule.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { HappenedTile } from './HappenedTile.tsx';
import styles from './NoticesListPage.module.css';
import { oneList, type WhatHappened, worthOpening } from './oneList.ts';
import { openNoticeDetail } from './openNoticeDetail.tsx';
import { showWhatHappenedInFull } from './showWhatHappenedInFull.tsx';
import { whenAndWho } from './whenAndWho.ts';

/** Everything that the branch has told this person: its notices, and what happened to their account. */
export function NoticesListPage() {
  // Without a visit nothing is drawn, so `NoticesBody` and its hooks can rely on having one.
  const visit = useValue(AccountVisit.current);
  return visit && <NoticesBody visit={visit} />;
}

function NoticesBody({ visit }: { visit: AccountVisit }) {
  const bloc = NoticesBloc.of(visit);
  const notices = useValue(bloc.notices);
  const happened = AccountEvents.of(visit);
  const events = useValue(happened.latest);
  // Null means that the notices are not there yet. It counts as empty for merging, but the page
  // below still tells the two apart.
  const entries = oneList(events, notices ?? []);
  // `useNow` draws the page again as time passes, which keeps words such as 'stops in 23 hours'
  // current. The server's clock is used because the end times are the server's.
  const now = ServerClock.at(useNow());
  useEffect(() => {
    void bloc.fetchAndStore();
    happened.refresh();
    MyAccount.instance.markSeen(prefs());
  }, [bloc, happened]);
  const isInFront = useIsInFront();
  // Waits until the page is in front, and runs again when events arrive while it is open, so
  // events behind another page are not noted as seen.
  useEffect(() => {
    if (isInFront && events.length > 0) void happened.noteSeen();
  }, [happened, events, isInFront]);
  useNoticeInTheAddress(bloc);

  const [picked, setPicked] = useState<readonly string[]>([]);
  // One that is stopped meanwhile is no longer counted.
  const chosen = picked.filter((id) => notices?.some(({ uniqueId }) => uniqueId === id));
  // There is no separate switch for choosing: it ends by itself when the last chosen notice is
  // dropped, cleared or stopped.
  const isChoosing = chosen.length > 0;
  // Gives true only while something was chosen, so going back first ends the choosing and leaves
  // the page the next time.
  useBackStop(() => {
    setPicked([]);
    return isChoosing;
  });
  // `chosen` is the list of this render, so emptying the state first doesn't empty what is handed
  // to the bloc.
  const clearChosen = () => {
    setPicked([]);
    void bloc.clear(chosen);
  };

  function tile(entry: WhatHappened) {
    const { notice } = entry;
    // Null for account events and for notices that must stay: neither can be chosen, and so
    // neither can be cleared.
    const id = notice && NoticeShowRule.canBeClosed(notice) ? notice.uniqueId : null;
    // Builds on `chosen`, not on `picked`, so ids that are gone fall out with the next press. With
    // a and b chosen, pressing b leaves a, and pressing c gives a, b and c.
    const choose =
      id === null
        ? undefined
        : () => setPicked(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
    const inFull = worthOpening(entry) ? () => showWhatHappenedInFull(entry) : undefined;
    // A notice can be opened whatever its length, an account event only if there is more to read.
    // Otherwise this is undefined, and the row can't be pressed.
    const open = notice ? () => openNoticeDetail(notice, bloc) : inFull;
    // While choosing, a tap adds or removes a row that can be chosen, and the rest still open.
    // Holding a row does the same at any time, which is how choosing begins.
    return (
      <HappenedTile
        key={entry.key}
        entry={entry}
        line={whenAndWho(entry, GroupChats.of(visit).branchWord(), now)}
        isChosen={isChoosing && id !== null ? chosen.includes(id) : undefined}
        onTap={(isChoosing && choose) || open}
        onHold={choose}
      />
    );
  }

  // The order of the cases matters: notices that are still null show the loading view even if
  // account events are there already.
  return (
    <PageBackground>
      <AppSectionHeader
        title={isChoosing ? `${chosen.length} chosen` : 'Notices'}
        onBack={() => Pages.back()}
        trailing={
          isChoosing && (
            <IconButton
              label="Clear these"
              data-testid="notices-clear-chosen"
              icon={<BinIcon aria-hidden="true" />}
              onClick={clearChosen}
            />
          )
        }
      />
      <main className={styles.page}>
        {notices === null ? (
          <LoadingView />
        ) : entries.length === 0 ? (
          <NothingToShow bloc={bloc} />
        ) : (
          <>
            <SomeAreMissing bloc={bloc} />
            <ul className={styles.list} aria-label="Notices">
              {entries.map(tile)}
            </ul>
          </>
        )}
      </main>
    </PageBackground>
  );
}

/** Opens it once, as soon as it has come. */
function useNoticeInTheAddress(bloc: NoticesBloc): void {
  const id = new URLSearchParams(useLocation().search).get('notice')?.trim();
  // Both ids are reduced to their bare form, so the address may carry the id with or without its
  // prefix. A missing or blank id matches nothing.
  const notice = useValue(bloc.notices)?.find(
    ({ uniqueId }) => id && bareNoticeId(uniqueId) === bareNoticeId(id),
  );
  // A ref, since it changes nothing on the screen and must outlast renders.
  const wasOpened = useRef(false);
  useEffect(() => {
    if (!notice || wasOpened.current) return;
    // Set before opening, because the list may bring a new object for the same notice later. That
    // runs this effect again, and would open the detail a second time.
    wasOpened.current = true;
    void openNoticeDetail(notice, bloc);
  }, [notice, bloc]);
}

/** Else what happened to the account, or what was kept, would pass for all there is. */
function SomeAreMissing({ bloc }: { bloc: NoticesBloc }) {
  const answer = useValue(bloc.lastAnswer);
  // Null means that no answer has come yet, which is no failure, so nothing is claimed until one
  // does.
  if (answer === null || answer === 'told') return null;
  return (
    <p role="status" className={styles.missing}>
      New notices could not be loaded.
    </p>
  );
}

function NothingToShow({ bloc }: { bloc: NoticesBloc }) {
  const answer = useValue(bloc.lastAnswer);
  // An empty list proves nothing before the first answer, so it must not say yet that there are no
  // notices.
  if (answer === null) return <LoadingView />;
  // A refusal is told apart from the other failures, as checking the connection wouldn't help
  // there. Trying again is offered for both.
  if (answer !== 'told') {
    return (
      <CenteredNote
        icon={answer === 'refused' ? NoBellIcon : OfflineIcon}
        title="Your notices could not be loaded"
        body={
          answer === 'refused'
            ? 'The server did not give them out. Try again later, or ask your manager.'
            : 'Check your connection and try again.'
        }
      >
        <Button onClick={() => void bloc.fetchAndStore()}>{t('action.tryAgain')}</Button>
      </CenteredNote>
    );
  }
  return (
    <CenteredNote
      icon={NoBellIcon}
      title="No notices yet"
      body="Announcements, warnings, and anything your manager turns on or off for you will appear here."
    />
  );
}
