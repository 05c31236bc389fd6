// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import '../texts/homeTexts.ts';
import { ModalHost } from '../layout/ModalHost.tsx';
import { dismissTopModal } from '../layout/modals.ts';
import { confirmSignOut } from './confirmSignOut.tsx';
import { runWhileHolding } from './runWhileHolding.tsx';

// The dialogs are opened by plain functions and appear in this host, so it has to be there first.
beforeEach(() => void render(<ModalHost />));
afterEach(cleanup);

const gone = () => waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());

it('holds until the operation is over, whatever is pressed, and passes on its failure', async () => {
  // Handed out of the promise, so that the test decides when the operation fails.
  let fail = (_reason: Error) => {};
  const result = runWhileHolding('Signing you out…', () => {
    return new Promise<never>((_done, reject) => {
      fail = reject;
    });
  });
  const overlay = await screen.findByRole('dialog', { name: 'Signing you out…' });

  fireEvent.keyDown(overlay, { key: 'Escape' });
  // The call answers true although the dialog stays: the request to close is taken, but not
  // followed.
  act(() => expect(dismissTopModal()).toBe(true));
  // The very same element, so it wasn't closed and opened again either.
  expect(screen.getByRole('dialog')).toBe(overlay);

  fail(new Error('no connection'));
  await expect(result).rejects.toThrow('no connection');
  await gone();
});

// Null stands for closing the question without a button, which counts as no.
it.each([
  ['Sign out', true],
  ['Stay signed in', false],
  [null, false],
])('takes the answer "%s" to signing out as %s', async (button, expected) => {
  let answer: Promise<boolean> | undefined;
  act(() => {
    answer = confirmSignOut('Mina', true);
  });
  const question = await screen.findByRole('dialog', { name: 'Sign out?' });
  expect(question.textContent).toContain('signed out of Mina');
  act(() => (button ? fireEvent.click(screen.getByRole('button', { name: button })) : dismissTopModal()));
  await expect(answer).resolves.toBe(expected);
  // The next case looks for a dialog of the same name, so this one has to be gone.
  await gone();
});
