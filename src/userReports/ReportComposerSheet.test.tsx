// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { chooseFiles } from '../host/files/chooseFiles.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import type { ReportKind, WrittenReport } from './CustomerReportService.ts';
import { ReportComposerSheet, type ReportDraft } from './ReportComposerSheet.tsx';

vi.mock('../host/files/chooseFiles.ts');

const photo = new File(['photo'], 'gate.jpg', { type: 'image/jpeg' });
/**
 * Lives outside the sheet, and the same object is given to each sheet that a test opens. Whatever
 * outlasts a closing has to be in here.
 */
let draft: ReportDraft;
/**
 * Resolves to true once the report was sent, and to false if that failed.
 */
const send = vi.fn<(report: WrittenReport) => Promise<boolean>>();
const close = vi.fn();

beforeEach(async () => {
  await AccountInTest.start();
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:');
  vi.mocked(chooseFiles).mockResolvedValue([photo]);
  draft = { kind: 'app', title: '', body: '', picture: null };
  send.mockReset();
  close.mockReset();
});
afterEach(cleanup);

const title = () => screen.getByTestId<HTMLInputElement>('report-title');
const write = (value: string) => fireEvent.change(title(), { target: { value } });
/**
 * The async act also waits for the promised files, so the picture is in place before the next
 * step.
 */
const addPicture = () => act(async () => screen.getByTestId('report-add-picture').click());
const press = () => act(async () => screen.getByTestId('report-send').click());

/** Anew, after a touch beside it. Gives what it holds. */
function open(presetKind: ReportKind = 'app') {
  // Takes the former sheet away with all its own state, so that only the draft can carry anything
  // over.
  cleanup();
  render(<ReportComposerSheet presetKind={presetKind} draft={draft} send={send} close={close} />, {
    wrapper: ({ children }) => <Dialog.Root open>{children}</Dialog.Root>,
  });
  return holds();
}

function holds() {
  // Goes by the position of the checked radio button, so the names in the next lines must keep the
  // order of the sheet. There is none for a user.
  const kind = screen.getAllByRole<HTMLInputElement>('radio').findIndex(({ checked }) => checked);
  // Null without a picture, as the query gives null where nothing is found.
  const picture = screen.queryByText('gate.jpg') && 'a picture';
  return [['app', 'channel', 'conversation', 'other'][kind], title().value, picture];
}

it('keeps what was written when it is closed, until it is sent', async () => {
  open();
  write('The map is empty');
  const written = ['app', 'The map is empty', null];
  expect(open()).toEqual(written);
  // A failed send must neither lock the field nor lose the words.
  send.mockResolvedValueOnce(false);
  await press();
  expect(title().disabled).toBe(false);
  expect(open()).toEqual(written);

  send.mockResolvedValueOnce(true);
  await press();
  expect(close).toHaveBeenCalledOnce();
  expect(open()).toEqual(['app', '', null]);
});

it('comes back as what it was, and takes nothing from the chat to the people who build the app', async () => {
  open('conversation');
  await addPicture();
  // A picture without a title doesn't count as something written: the sheet follows the kind it is
  // opened with, and the picture from the chat is gone.
  expect(open()).toEqual(['app', '', null]);
  open('conversation');
  await addPicture();
  write('He threatens me');
  // With a title it is a report worth keeping. It stays about the conversation, though the sheet
  // was opened for the app.
  expect(open()).toEqual(['conversation', 'He threatens me', 'a picture']);

  // A kind chosen by hand is kept with the words and the picture. Opening the sheet from a
  // conversation then turns the report back into one about it.
  fireEvent.click(screen.getAllByRole('radio')[0] ?? expect.fail());
  expect(open()).toEqual(['app', 'He threatens me', 'a picture']);
  expect(open('conversation')).toEqual(['conversation', 'He threatens me', 'a picture']);
  send.mockResolvedValueOnce(true);
  await press();
  expect(send.mock.lastCall).toMatchObject([{ kind: 'conversation', picture: photo }]);
});

it('takes a picture out again that the browser can not open, and says so', async () => {
  const told = vi.spyOn(AppNotifications.instance, 'error').mockImplementation(() => {});
  open();
  write('The map is empty');
  await addPicture();
  // jsdom loads no pictures, so the error has to be fired by hand.
  fireEvent.error(document.querySelector('img') ?? expect.fail());
  expect(told.mock.calls).toEqual([['That picture could not be read. Try a different one.']]);
  // Looks at the open sheet and at a new one: the picture must be gone from the draft as well as
  // from the screen.
  expect([holds(), open()]).toEqual(Array(2).fill(['app', 'The map is empty', null]));
});

it('brings back a report that failed late, but not in the place of the next one', async () => {
  const failsLate = async () => {
    open();
    write('The map is empty');
    let fail = (_isSent: boolean) => {};
    // The promise hands over its resolver at once, so fail is the real one before the button is
    // pressed.
    send.mockReturnValueOnce(new Promise((answer) => (fail = answer)));
    await press();
    // While the answer is awaited, the sheet already opens empty for the next report.
    expect(open()).toEqual(['app', '', null]);
    return () => act(async () => fail(false));
  };
  // Fails before the next report is begun: what is written afterwards takes the place of the old
  // words.
  const failsBefore = await failsLate();
  await failsBefore();
  write('The siren is silent');
  await addPicture();
  expect(open()).toEqual(['app', 'The siren is silent', 'a picture']);
  write('');

  // Fails when the next report has already been begun: that one must stay as it is.
  const failsAfter = await failsLate();
  write('The siren is silent');
  await failsAfter();
  expect(open()).toEqual(['app', 'The siren is silent', null]);
  write('');

  // Fails with nothing else written: only now may the old report be seen again.
  const failsAlone = await failsLate();
  await failsAlone();
  expect(open()).toEqual(['app', 'The map is empty', null]);
});

it.each(['before', 'after'])(
  'does not come back once it was sent, though its picture comes %s the answer',
  async (when) => {
    let choose = (_files: File[]) => {};
    // The picker stays open while the report is sent, and gives its file only when choose is
    // called.
    vi.mocked(chooseFiles).mockReturnValueOnce(new Promise((chosen) => (choose = chosen)));
    let answer = (_isSent: boolean) => {};
    send.mockReturnValueOnce(new Promise((sent) => (answer = sent)));
    open();
    write('The map is empty');
    await addPicture();
    await press();
    const steps = [() => choose([photo]), () => answer(true)];
    // Both orders end the same: neither a late file nor a late answer may bring anything back into
    // the emptied draft.
    for (const step of when === 'before' ? steps : steps.reverse()) await act(async () => step());
    expect(open()).toEqual(['app', '', null]);
  },
);
