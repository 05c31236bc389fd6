// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { AppUpdateAnswer } from '../../reporting/updates/AppUpdateAnswer.ts';
import { ANewerVersionPage } from './ANewerVersionPage.tsx';

afterEach(cleanup);

it.each([
  [{}, 'This app is up to date'],
  [{ needed: true, version: '9.9.0' }, 'You can carry on without it.'],
  [{ needed: true, must: true, version: '9.9.0' }, null],
])('says with the answer %j "%s"', (fields, said) => {
  const answer = new AppUpdateAnswer(fields);
  vi.spyOn(AnUpdateOnOffer, 'ask').mockResolvedValue(answer);
  AnUpdateOnOffer.heard(answer);
  render(<ANewerVersionPage />);
  const words = ['This app is up to date', 'You can carry on without it.'];
  expect(words.filter((one) => screen.queryByText(one))).toEqual(said ? [said] : []);
  expect(screen.queryAllByText('Corvane 9.9.0 is ready')).toHaveLength('needed' in fields ? 1 : 0);
});
