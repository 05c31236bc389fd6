// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { CallIconButton } from './CallIconButton.tsx';
import { OngoingCall } from './OngoingCall.ts';
import { CallState } from './records/CallState.ts';
import { CallPage } from './screen/CallPage.tsx';

afterEach(cleanup);

it('leads back into a running call, also for whoever may call nobody', () => {
  // The button takes this function from CallPage while it renders, so the spy has to stand before
  // the render, or the click below would reach the real one.
  const back = vi.spyOn(CallPage, 'returnToTheCall').mockReturnValue();
  const { current } = OngoingCall.instance;
  render(<CallIconButton isOffered={false} label="Call" icon={null} />);
  expect(screen.queryByRole('button')).toBeNull();
  act(() => current.next(CallState.fromJson({ call_id: '7', status: 'answered' })));
  fireEvent.click(screen.getByRole('button', { name: 'Back to your call' }));
  expect(back).toHaveBeenCalledOnce();
  // With isOffered false, only the running call keeps the button there. The instance is shared, so
  // this also leaves no call behind.
  act(() => current.next(null));
  expect(screen.queryByRole('button')).toBeNull();
});
