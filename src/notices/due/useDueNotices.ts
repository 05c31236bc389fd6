import { useEffect, useState } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { SaidMarks } from '../../speech/SaidMarks.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { useValue } from '../../ui/useValue.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { NoticePages } from './NoticePages.ts';
import { showNoticesDialog } from './NoticesDialog.tsx';
import { readTheNoticesOut } from './readTheNoticesOut.ts';

/**
 * Puts the notices that are due over the screen that calls this. The dialog steps aside while that screen is covered:
 * not even a notice that must stay may lie over a call or an SOS.
 */
export function useDueNotices(): void {
  const visit = useValue(AccountVisit.current);
  const bloc = NoticesBloc.of(visit);
  const stored = useValue(bloc.notices);
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const isSeen = useIsInFront() && !isLocked;
  const hasAModal = useValue(openModals).length > 0;
  const [pages, setPages] = useState<NoticePages | null>(null);

  useEffect(() => {
    const due = stored && isSeen && !hasAModal && !pages ? bloc.due : [];
    if (!visit || due.length === 0) return;
    AudioPlayerHelper.playNotif();
    void quietly(() =>
      readTheNoticesOut(due, getIt.get('TtsService'), new SaidMarks(prefs(), visit.scopeId)),
    );
    void bloc.wereShown(due.map(({ uniqueId }) => uniqueId));
    setPages(new NoticePages(due, bloc));
  }, [visit, bloc, stored, isSeen, hasAModal, pages]);

  useEffect(() => {
    if (!pages || !isSeen) return;
    const showing = pages.follow();
    if (pages.page.value) showing.add(showNoticesDialog(pages));
    showing.add(pages.page.subscribe((page) => page || setPages(null)));
    return () => showing.unsubscribe();
  }, [pages, isSeen]);

  // A stop that was missed without a connection would leave its notice over the talk button.
  useEffect(() => {
    if (!pages) return;
    const following = getIt.get('LiveStateService').changes.subscribe(({ action }) => {
      if (action === 'refillNeeded') void bloc.fetchAndStore();
    });
    return () => following.unsubscribe();
  }, [pages, bloc]);
}
