import type { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { HomeTab } from '../../navigation/shownTab.ts';

/** On a wide window chat and people are panels of the talk screen. For whoever may not open that, they stay tabs. */
export const standsBesideTalk = (tab: HomeTab, { pttTab }: AppPermissions): boolean =>
  pttTab && (tab === 'chat' || tab === 'people');
