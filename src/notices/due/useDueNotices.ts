import { useEffect, useMemo } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { useTurnOf } from '../../calls/interruptions/useTurnOf.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { useValue } from '../../ui/useValue.ts';
import { NoticeShowRule } from '../NoticeShowRule.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { NoticePages } from './NoticePages.ts';
import { showNoticesDialog } from './NoticesDialog.tsx';
import { readTheNoticesOut } from './readTheNoticesOut.ts';

/**
 * Puts the notices that are due over the screen that calls this. The dialog steps aside while that screen is covered,
 * and for all that comes first. Those that must stay have none: `StandingNotices` shows them, also while somebody else
 * needs help.
 */
export function useDueNotices(): void {
  const visit = useValue(AccountVisit.current);
  const bloc = NoticesBloc.of(visit);
  const stored = useValue(bloc.notices);
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const turn = useTurnOf('dueNotice');
  const isSeen = useIsInFront() && !isLocked && turn !== 'later';
  const mayAsk = isSeen && turn === 'now';
  const pages = useMemo(() => new NoticePages(bloc), [bloc]);
  const hasPages = useValue(pages.page) !== null;

  useEffect(() => {
    const due = stored && isSeen ? bloc.due : [];
    const toClose = due.filter(NoticeShowRule.canBeClosed);
    const shown = mayAsk ? due : due.filter((notice) => !toClose.includes(notice));
    if (!visit || shown.length === 0) return;
    void bloc.wereShown(shown.map(({ uniqueId }) => uniqueId));
    if (!mayAsk) return;
    AudioPlayerHelper.playNotif();
    void quietly(() => readTheNoticesOut(due, getIt.get(TtsService), new SaidMarks(prefs(), visit.scopeId)));
    pages.add(toClose);
  }, [visit, bloc, stored, isSeen, mayAsk, pages]);

  useEffect(() => {
    const following = pages.follow();
    return () => following.unsubscribe();
  }, [pages]);

  useEffect(() => {
    if (!hasPages || !mayAsk) return;
    const showing = showNoticesDialog(pages);
    return () => showing.unsubscribe();
  }, [pages, hasPages, mayAsk]);
}
