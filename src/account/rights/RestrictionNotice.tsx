import { useEffect } from 'react';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useNow } from '../../ui/useNow.ts';
import { useValue } from '../../ui/useValue.ts';
import { ServerClock } from '../requests/ServerClock.ts';
import { ActiveRestriction, ActiveRestrictionStore } from './ActiveRestriction.ts';
import { RestrictionCard } from './RestrictionCard.tsx';

const store = ActiveRestrictionStore.instance;

/** The restriction on the signed-in account, while there is one. */
export function RestrictionNotice() {
  const restriction = useValue(store.current);
  const now = ServerClock.at(useNow());
  useEffect(() => {
    // Until the server has answered, what it said last counts.
    if (!store.current.value) store.restore(prefs().getStringValue('active_restriction'));
  }, []);

  if (!restriction || ActiveRestriction.hasExpired(restriction, now)) return null;
  return <RestrictionCard restriction={restriction} now={now} />;
}
