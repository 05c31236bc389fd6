// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { AppUpdateAnswer } from '../../reporting/updates/AppUpdateAnswer.ts';
import { ANewerVersionPage } from './ANewerVersionPage.tsx';

const host = vi.hoisted(() => ({ inAndroidHost: false }));
vi.mock('../../host/inAndroidHost.ts', () => ({
  // Read anew at each access, so a case can choose its host just before it renders.
  get inAndroidHost() {
    return host.inAndroidHost;
  },
}));
afterEach(cleanup);

const words = {
  upToDate: 'This app is up to date',
  notReached: 'Could not reach the update service. Try again in a moment.',
  nowhere: 'It cannot be downloaded yet. Check again in a little while.',
  optional: 'You can carry on without it.',
  offer: 'Corvane 9.9.0 is ready',
};

// The last case has both `needed` and `heardNow`: a missing download has to win over "up to date".
// It differs from the third case chiefly in its host, since a browser can simply reload.
it.each([
  { fields: {}, said: ['notReached'] },
  { fields: { heardNow: true }, said: ['upToDate'] },
  { fields: { needed: true, version: '9.9.0' }, said: ['optional', 'offer'] },
  { fields: { needed: true, must: true, version: '9.9.0' }, said: ['offer'] },
  { fields: { needed: true, version: '9.9.0', heardNow: true }, inTheApp: true, said: ['nowhere'] },
])('says $said with the answer $fields', async ({ fields, said, inTheApp = false }) => {
  host.inAndroidHost = inTheApp;
  const answer = new AppUpdateAnswer(fields);
  vi.spyOn(AnUpdateOnOffer, 'ask').mockResolvedValue(answer);
  AnUpdateOnOffer.heard(answer);
  render(<ANewerVersionPage />);
  // Lets the mocked `ask` settle. Until then the page still counts as asking and shows the loading
  // view where there is no offer.
  await act(async () => {});
  // Collects all the sentences on the page, so one too many fails as well. The keys come out in
  // the order of `words`, and `said` has to follow it.
  const shown = Object.entries(words).flatMap(([key, text]) => (screen.queryByText(text) ? key : []));
  expect(shown).toEqual(said);
});
