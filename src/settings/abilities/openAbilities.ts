import { BehaviorSubject } from 'rxjs';
import { Pages } from '../../ui/pages/Pages.ts';

/** The rights that the page marks. Not the address's state, which a page that is open already would keep. */
export const justChanged = new BehaviorSubject<readonly string[]>([]);

export function openAbilities(changed: readonly string[] = []): void {
  justChanged.next(changed);
  void Pages.goTo('/what_your_account_can_do');
}
