import { useEffect, useState } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { useTurnOf } from '../../calls/interruptions/useTurnOf.ts';
import { LiveStateService } from '../../channel/live/LiveStateService.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { TtsService } from '../../speech/TtsService.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { useValue } from '../../ui/useValue.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { NoticePages } from './NoticePages.ts';
import { showNoticesDialog } from './NoticesDialog.tsx';
import { readTheNoticesOut } from './readTheNoticesOut.ts';

/**
 * Puts the notices that are due over the screen that calls this. The dialog steps aside while that screen is covered,
 * and for all that comes first: not even a notice that must stay may lie over an open microphone or anybody's SOS.
 */
export function useDueNotices(): void {
  const visit = useValue(AccountVisit.current);
  const bloc = NoticesBloc.of(visit);
  const stored = useValue(bloc.notices);
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const isItsTurn = useTurnOf('dueNotice') === 'now';
  const mayShow = useIsInFront() && !isLocked && isItsTurn;
  const [pages, setPages] = useState<NoticePages | null>(null);

  useEffect(() => {
    const due = stored && mayShow && !pages ? bloc.due : [];
    if (!visit || due.length === 0) return;
    AudioPlayerHelper.playNotif();
    void quietly(() => readTheNoticesOut(due, getIt.get(TtsService), new SaidMarks(prefs(), visit.scopeId)));
    void bloc.wereShown(due.map(({ uniqueId }) => uniqueId));
    setPages(new NoticePages(due, bloc));
  }, [visit, bloc, stored, mayShow, pages]);

  useEffect(() => {
    if (!pages || !mayShow) return;
    const showing = pages.follow();
    if (pages.page.value) showing.add(showNoticesDialog(pages));
    showing.add(pages.page.subscribe((page) => page || setPages(null)));
    return () => showing.unsubscribe();
  }, [pages, mayShow]);

  // A stop that was missed without a connection would leave its notice over the talk button.
  useEffect(() => {
    if (!pages) return;
    const following = getIt.get(LiveStateService).changes.subscribe(({ action }) => {
      if (action === 'refillNeeded') void bloc.fetchAndStore();
    });
    return () => following.unsubscribe();
  }, [pages, bloc]);
}
