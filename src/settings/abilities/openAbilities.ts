import { Pages } from '../../ui/pages/Pages.ts';

export function openAbilities(justChanged: readonly string[] = []): void {
  void Pages.goTo('/what_your_account_can_do', { state: justChanged });
}
