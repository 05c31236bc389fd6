/*
 * Runs the endless watch over twenty simulated days and checks that the stored account policy is
 * renewed daily and still allows speech at the end.
 */
import { expect, it, vi } from 'vitest';
import { answerWith } from '../../account/AccountInTest.fixture.ts';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { callsInTest } from '../../calls/screen/CallsInTest.fixture.ts';
import { callWatchOnStart } from './callWatchOnStart.ts';

it('hears once a day what the account may do, so that alarms are read aloud also after weeks', async () => {
  const { api, pass, asked } = await callsInTest();
  const config = serverConfig({ feature_flags: { text_to_speech: true } });
  api.answer = (path) => answerWith(path === '/config' ? config : {});
  void callWatchOnStart(api.store);
  for (let days = 0; days < 20; days++) {
    vi.setSystemTime(Date.now() + 86_400_000);
    // Ten seconds leave room for a pass after the usual wait of five, and put successive days
    // slightly more than 24 hours apart.
    await pass(10_000);
  }
  expect(CustomerFeaturePolicySnapshot.fromPrefs(api.store).allows('textToSpeech')).toBe(true);
  expect(asked('config')).toBe(20);
});
