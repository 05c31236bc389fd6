/*
 * Checks by address which headers a request gets: session and branch for the trusted customer
 * server, none for others. The store also goes into `getIt`, for the calls here that name no store
 * and rely on `prefs()`.
 */
import axios from 'axios';
import { beforeEach, expect, it } from 'vitest';
import { answering } from '../../network/answering.fixture.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { signedInPrefs, trustServer } from '../signedInPrefs.fixture.ts';
import { withTheBranch } from './NamesTheBranch.ts';
import { SessionOnARequest } from './SessionOnARequest.ts';

const picture = 'https://harbour.example/api/customer/v1/profile/avatar/7';
const both = { Authorization: 'Bearer cvses_ada', 'X-Corvane-Panel-Code': 'dock' };

let store: SharedPrefsStorageService;
beforeEach(async () => {
  store = await signedInPrefs();
  await store.setStringValue('active_customer_panel_code', 'dock');
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
});

async function headersSentBy(attach: typeof withTheBranch, url: string) {
  const client = attach(axios.create({ adapter: answering(({ headers }) => ({ data: headers })) }));
  const { data } = await client.get(url);
  return {
    Authorization: data.get('Authorization'),
    'X-Corvane-Panel-Code': data.get('X-Corvane-Panel-Code'),
  };
}

it('goes along to the trusted server, and to nobody else', async () => {
  expect(await SessionOnARequest.headersNow(picture)).toEqual(both);
  // `headersFor` can't wait for the store: it takes the token that was read last, here by the call
  // above.
  expect(SessionOnARequest.headersFor(picture)).toEqual(both);
  expect(await headersSentBy(withTheBranch, picture)).toEqual({ ...both, Authorization: undefined });

  // The first has the API's path on another origin, the second can't be read as a URL.
  for (const elsewhere of ['https://tiles.example/api/customer/v1/a', 'not an address']) {
    expect(await SessionOnARequest.headersNow(elsewhere)).toEqual({});
  }
  // Token and code are still stored, but without trust there is no base address to compare with.
  await trustServer(store, 'harbour', -1);
  expect(await SessionOnARequest.headersNow(picture)).toEqual({});
});
