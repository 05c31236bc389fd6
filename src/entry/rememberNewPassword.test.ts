/*
 * Checks, with a fake server and a new device, what rememberNoneDuring leaves among the saved
 * logins once a password change has ended. The sign-in comes first, because the function looks up
 * the account in force. Each round saves the password anew, so the second does not depend on what
 * the first has left.
 */
import { expect, it } from 'vitest';
import { AccountLocalDataSource } from '../account/saved/AccountLocalDataSource.ts';
import { SavedLoginStore } from '../account/saved/SavedLoginStore.ts';
import { FakeCustomerServer } from '../account/session/FakeCustomerServer.fixture.ts';
import { newDevice } from '../account/session/newDevice.fixture.ts';
import type { PasswordChangeOutcome } from '../account/session/PasswordChangeService.ts';
import { getIt } from '../services.ts';
import { rememberNoneDuring } from './rememberNewPassword.ts';

it('fills in no password of which nobody knows whether it still counts', async () => {
  new FakeCustomerServer();
  const { accounts, repository, store } = await newDevice();
  const saved = new SavedLoginStore(store);
  // rememberNoneDuring takes both of these from getIt, so they are registered before it runs.
  getIt.lazySingleton(AccountLocalDataSource, () => accounts);
  getIt.lazySingleton(SavedLoginStore, () => saved);
  const [loginIdentifier, connectionCode] = ['ada', 'harbour.example'];
  await repository.login({ loginIdentifier, password: 'right', panelCode: '', connectionCode });

  const remembered = async () => (await saved.logins()).map(({ password }) => password);
  const whenItEnds = async (outcome: PasswordChangeOutcome) => {
    await saved.save(connectionCode, loginIdentifier, 'right');
    await rememberNoneDuring(async () => {
      // The phone may end the page now.
      expect(await remembered()).toEqual(['']);
      return { outcome, message: null };
    });
    return remembered();
  };
  // 'tooCommon' rules out that the new password was saved, so the old one is put back.
  // 'unanswered' does not, so it stays forgotten.
  expect(await whenItEnds('tooCommon')).toEqual(['right']);
  expect(await whenItEnds('unanswered')).toEqual(['']);
});
