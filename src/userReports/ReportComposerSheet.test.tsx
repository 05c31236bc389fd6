// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { ReportComposerSheet } from './ReportComposerSheet.tsx';

afterEach(cleanup);

it('keeps what was written when it is closed, until it is sent', async () => {
  await AccountInTest.start();
  const draft = { title: '', body: '' };
  const send = vi.fn(async () => false);
  const close = vi.fn();
  const words = () => screen.getByTestId<HTMLInputElement>('report-title');
  const open = () => {
    cleanup();
    render(<ReportComposerSheet presetKind="app" draft={draft} send={send} close={close} />, {
      wrapper: ({ children }) => <Dialog.Root open>{children}</Dialog.Root>,
    });
    return words().value;
  };
  open();
  fireEvent.change(words(), { target: { value: 'The map is empty' } });
  expect(open()).toBe('The map is empty');
  fireEvent.click(screen.getByTestId('report-send'));
  await vi.waitFor(() => expect(words().disabled).toBe(false));
  expect(open()).toBe('The map is empty');

  send.mockResolvedValue(true);
  fireEvent.click(screen.getByTestId('report-send'));
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  expect(open()).toBe('');
});
