import { expect, it, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { endTheLivePlaces } from './endTheLivePlaces.ts';
import { LivePlaceKeeper } from './LivePlaceKeeper.ts';

it('tells whoever shares where they are what came of it, also when their account has gone before the answer', async () => {
  const account = await AccountInTest.start();
  const show = vi.spyOn(AppNotifications.instance, 'show').mockReturnValue();
  const said = () => show.mock.calls.splice(0).map(([, options]) => options?.type);
  const share = () => LivePlaceKeeper.of(account.visit).keep({ scope: 'team' }, 5, 900);
  await endTheLivePlaces();
  expect(said()).toEqual([]);

  share();
  const asked = account.holdNextAnswer();
  const ending = endTheLivePlaces();
  const answer = await asked;
  await account.switchTo('ben');
  answer(answerWith({}));
  await ending;
  expect(said()).toEqual(['warning']);

  share();
  await endTheLivePlaces();
  expect(said()).toEqual(['info']);
});
