import { useEffect, useState } from 'react';
import { switchMap } from 'rxjs';
import type { AccountEvent } from '../../account/profile/AccountEvent.ts';
import { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { OwnProfileSignal } from '../../account/profile/OwnProfileSignal.ts';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { quietly } from '../../network/quietly.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { WhatHappenedStore } from '../store/WhatHappenedStore.ts';

/** What happened to the account: at first as it was kept, then as the server says. What is shown counts as seen. */
export function useAccountEvents(visit: AccountVisit): readonly AccountEvent[] {
  const [store] = useState(() => new WhatHappenedStore(prefs(), visit.scopeId));
  const [events, setEvents] = useState(() => store.kept);
  useEffect(() => {
    const service = new CustomerProfileService(prefs());
    const reading = OwnProfileSignal.revision
      .pipe(switchMap(() => service.myRecord()))
      .subscribe((answer) => {
        // A failure reads as an empty answer.
        if (answer.length === 0 || visit.isOver) return;
        setEvents(answer);
        void quietly(() =>
          Promise.all([store.keep(answer), store.noteSeen(Math.max(...answer.map(({ id }) => id)))]),
        );
      });
    return () => reading.unsubscribe();
  }, [store, visit]);
  return events;
}
