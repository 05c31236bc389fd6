// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { FakeCustomerServer } from '../account/session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../account/session/newDevice.fixture.ts';
import type { PasswordChangeOutcome } from '../account/session/PasswordChangeService.ts';
import { getIt } from '../services.ts';
import { ChangePasswordScreen } from './ChangePasswordScreen.tsx';
import { rememberNoneDuring } from './rememberNewPassword.ts';

// Takes down what a test has rendered, so that nothing of it is left on the page for the next one.
afterEach(cleanup);

const connectionCode = 'harbour.example';

/**
 * Every test gets a server, a store and saved logins of its own. The SavedLoginStore is registered
 * with getIt because rememberNoneDuring looks it up there, so the test and the code under test see
 * the same logins. signIn takes another address for the test in which one account is known under
 * two.
 */
async function aDevice() {
  new FakeCustomerServer();
  const { repository, store } = await newDevice();
  const saved = new SavedLoginStore(store);
  getIt.lazySingleton(SavedLoginStore, () => saved);
  const signIn = (loginIdentifier: string, code = connectionCode) =>
    repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode: code });
  return { repository, store, saved, signIn };
}

it('fills in no password of which nobody knows whether it still counts', async () => {
  const { saved, signIn } = await aDevice();
  await signIn('ada');
  const remembered = async () => (await saved.logins()).map(({ password }) => password);
  const whenItEnds = async (outcome: PasswordChangeOutcome) => {
    await saved.save(connectionCode, 'ada', 'right');
    // The logins are read inside the change itself: the old password has to be gone before the
    // server is asked, not just once the answer is there.
    await rememberNoneDuring(async () => {
      // The phone may end the page now.
      expect(await remembered()).toEqual(['']);
      return { outcome, message: null };
    });
    return remembered();
  };
  expect(await whenItEnds('tooCommon')).toEqual(['right']);
  expect(await whenItEnds('unanswered')).toEqual(['']);
});

it('has none filled in by a page that comes after one that was saving a new one', async () => {
  const { saved, signIn } = await aDevice();
  await signIn('ada');
  await saved.save(connectionCode, 'ada', 'right');
  // A change that never settles is like a page that ends halfway. Nothing that waits for the
  // answer gets to run, so the logins stay as a later page would find them.
  const change = vi.fn(() => new Promise<never>(() => {}));
  const leave = () => {};
  const ways = { onChanged: leave, onSignedOut: leave, onLeave: leave };
  render(<ChangePasswordScreen service={{ change }} fromSettings={false} {...ways} />);
  for (const field of ['New password', 'The new password again'])
    fireEvent.change(screen.getByLabelText(field), { target: { value: 'bluemountain' } });
  fireEvent.click(screen.getByRole('button', { name: 'Save password' }));
  // The click only starts the work, so the test waits for the call. From that moment on the old
  // password must no longer be among the logins.
  await vi.waitFor(() => expect(change).toHaveBeenCalled());
  expect((await saved.logins()).map(({ password }) => password)).toEqual(['']);
});

it('remembers the latest one on after a refusal, where an older one is left from another address', async () => {
  const { saved, signIn } = await aDevice();
  await signIn('ada', 'DOCK');
  // Both logins bear the same name, and 'former' is saved first. rememberNoneDuring searches with
  // findLast and so puts 'right' back; a search from the front could bring 'former' back instead.
  await saved.save(connectionCode, 'ada', 'former');
  await saved.save('DOCK', 'ada', 'right');
  await rememberNoneDuring(async () => ({ outcome: 'tooCommon', message: null }));
  expect((await saved.logins()).at(-1)).toMatchObject({ address: 'DOCK', password: 'right' });
});

// Where the session has ended, nobody is in force, so the comparison falls back to the account
// from the start and 'of ada' returns. Where ben is in, the ids differ, and ada's password stays
// forgotten although 'serverError' alone would have brought it back.
it.each([
  ['the server ends the session', 'signedOut', ['of ben', 'of ada']],
  ['they go on as somebody else', 'serverError', ['of ben', '']],
] as const)('leaves everybody their own where %s meanwhile', async (_, outcome, left) => {
  const { repository, store, saved, signIn } = await aDevice();
  // The order matters: ada signs in last, so she is the one in force when the change begins, and
  // ben's login has to come through both cases untouched.
  for (const name of ['ben', 'ada']) {
    await signIn(name);
    await saved.save(connectionCode, name, `of ${name}`);
  }
  // The account changes between the clearing and the answer, which is the moment that the
  // comparison of ids is there for.
  await rememberNoneDuring(async () => {
    if (outcome === 'signedOut') await BootstrapRouteGuard.clearStaleSignIn(store, 'endedByServer');
    else await repository.switchAccount('harbour:ben');
    return { outcome, message: null };
  });
  expect((await saved.logins()).map(({ password }) => password)).toEqual(left);
});
