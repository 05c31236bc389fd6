import { useEffect, useState, useSyncExternalStore } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { useTurnOf } from '../../calls/interruptions/useTurnOf.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useIsLookedAt } from '../../ui/pages/useIsLookedAt.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { useNow } from '../../ui/useNow.ts';
import { follow, useValue } from '../../ui/useValue.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticeShowRule } from '../NoticeShowRule.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { NoticePages } from './NoticePages.ts';
import { showNoticesDialog } from './NoticesDialog.tsx';
import { readTheNoticesOut } from './readTheNoticesOut.ts';
import { hasRoomForTheWords } from './StandingNotices.tsx';

const anAnswerTakes = 3_000;

/**
 * Puts the notices that are due over the screen that calls this, as soon as somebody looks at it. The dialog steps aside
 * while nobody does, and for all that comes first. Those that must stay are in it only where `StandingNotices`, which
 * shows them also while somebody else needs help, has no room for their words. The voice needs nobody who looks, and
 * waits by itself until it is quiet.
 */
export function useDueNotices(): void {
  const visit = useValue(AccountVisit.current);
  const bloc = NoticesBloc.of(visit);
  const stored = useValue(bloc.notices);
  const isOnScreen = useValue(appLifecycle) === 'resumed';
  const turn = useTurnOf('dueNotice');
  const isSeen = useIsLookedAt() && turn !== 'later';
  const mayAsk = isSeen && turn === 'now';
  const pages = NoticePages.of(visit);
  const hasPages = useValue(pages.page) !== null;
  const isQuiet = useIsQuiet();
  const areFolded = !hasRoomForTheWords(useResponsive());
  const [isOpen, setOpen] = useState(false);
  // It covers the talk button, so it opens between the talks. Then it stays: they are reading it.
  const mayOpen = mayAsk && (isOpen || isQuiet);
  if (isOpen !== (mayOpen && hasPages)) setOpen(!isOpen);

  // The time of one that was planned may have come. None is due twice: the next two effects may run at any time.
  useNow(60_000);

  useEffect(() => {
    if (visit && stored && isOnScreen) giveToTheVoice(visit, bloc.due);
  });

  useEffect(() => {
    const due = stored && isSeen ? bloc.due : [];
    const shown = due.filter((notice) => mayOpen || !NoticeShowRule.canBeClosed(notice));
    if (!visit || shown.length === 0) return;
    void bloc.wereShown(shown.map(({ uniqueId }) => uniqueId));
    const hasSounded = shown.every((notice) => bloc.isBeingTold(notice));
    if (mayAsk && !hasSounded) AudioPlayerHelper.playNotif();
    const folded = shown.filter((notice) => areFolded && !NoticeShowRule.canBeClosed(notice));
    pages.add([...folded, ...shown.filter(NoticeShowRule.canBeClosed)]);
  });

  useEffect(() => {
    if (!isOpen) return;
    const showing = showNoticesDialog(pages);
    return () => showing.unsubscribe();
  }, [pages, isOpen]);
}

const { instance: air } = OnTheAir;
const followTheAir = (changed: () => void) => follow(air.changes, changed);
const nobodySpeaks = () => air.held().size === 0;

/** Right after a talk, people press to answer it. */
function useIsQuiet(): boolean {
  const isSilent = useSyncExternalStore(followTheAir, nobodySpeaks);
  const [isAnswered, setAnswered] = useState(true);
  if (!isSilent && isAnswered) setAnswered(false);
  useEffect(() => {
    if (!isSilent) return;
    const timer = setTimeout(setAnswered, anAnswerTakes, true);
    return () => clearTimeout(timer);
  }, [isSilent]);
  return isSilent && isAnswered;
}

const givenToTheVoice = perVisit(() => new Set<string>());

function giveToTheVoice(visit: AccountVisit, due: readonly NoticeItemEntity[]): void {
  const given = givenToTheVoice(visit);
  const others = due.filter(({ uniqueId }) => !given.has(uniqueId));
  for (const { uniqueId } of others) given.add(uniqueId);
  void quietly(() => readTheNoticesOut(others, getIt.get(TtsService), new SaidMarks(prefs(), visit.scopeId)));
}
