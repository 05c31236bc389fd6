import { createMemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import { AccountInTest, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { askForHelp } from './askForHelp.tsx';

vi.mock('../../ui/elements/askQuestion.tsx');

it('never says that nobody was told once a call may have arrived, and rings anew for the next one', async () => {
  const account = await AccountInTest.start();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  account.answer = () => noNetwork;
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  const current = vi.spyOn(Connectivity, 'current');
  const asked: string[] = [];
  async function asks(...networks: ('wifi' | 'none')[]) {
    vi.mocked(askQuestion).mockImplementation(async ({ title }) => {
      asked.push(title);
      const network = networks.shift();
      if (network) current.mockReturnValue(network);
      return network !== undefined;
    });
    await askForHelp({ scope: 'branch' });
    return asked.splice(0);
  }

  const perhaps = 'Perhaps nobody was told';
  expect(await asks('wifi', 'none', 'wifi')).toEqual(['Ask for help?', perhaps, perhaps, perhaps]);
  expect(await asks('none')).toEqual(['Ask for help?', 'Nobody was told']);
  const [first, ...others] = account.asked.map(({ body }) => body.client_key);
  expect(others.map((key) => key === first)).toEqual([true, true, false]);
});
