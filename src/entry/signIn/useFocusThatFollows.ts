import { type RefObject, useEffect } from 'react';
import { useValue } from '../../ui/useValue.ts';
import type { SignInFlow } from './SignInFlow.ts';

/**
 * After a failed attempt the focus is where the person can mend it, or at what they have to read; in a new form, at
 * the first thing to fill in. A page that has just opened takes it only where the address is all that it asks for.
 */
export function useFocusThatFollows(flow: SignInFlow, page: RefObject<HTMLElement | null>): void {
  const { steps } = useValue(flow.state);
  useEffect(() => {
    const { view, notice } = flow.state.value;
    if (steps === 0 && view !== 'address') return;
    const goOnAt = notice?.goOnAt;
    const find = (selector: string) => page.current?.querySelector<HTMLElement>(selector);
    const refusal = find('[role="alert"]');
    const target =
      find('[aria-invalid="true"]') ??
      (goOnAt && find(`[name="${goOnAt}"]`)) ??
      refusal ??
      find('input:placeholder-shown, input[value=""]') ??
      find('h2[tabindex]') ??
      find(view === 'address' ? 'input' : '[type="submit"]');
    target?.focus();
    if (steps > 0 && target instanceof HTMLInputElement) target.select();
    refusal?.scrollIntoView({ block: 'nearest' });
  }, [flow, page, steps]);
}
