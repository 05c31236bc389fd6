/*
 * Checks the channel list from the server's answer through its order and its copies in settings
 * and database to what is shown without a network. Most tests build a device with `signedIn`, set
 * what the server says through `ask`, and look at the rows with `stores`. The settings hold the
 * list of the account in force, and the database write goes on after `ask` has returned, so a test
 * that relies on rows must wait with `stores` first. `switchTo` changes the account, which shows
 * whose list is read or kept.
 */
import { AxiosError, type AxiosResponse } from 'axios';
import { describe, expect, it, vi } from 'vitest';
import type { LocalDatabase } from '../../storage/database/LocalDatabase.ts';
import { LocalStore } from '../../storage/database/LocalStore.ts';
import { memoryDatabase } from '../../storage/database/memoryDatabase.fixture.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { CustomerErrorClassification } from '../contract/CustomerErrorClassification.ts';
import { customerFailure } from '../session/customerAnswers.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import { ChannelListRepository } from './ChannelListRepository.ts';
import { ChannelsLocalDataSource } from './ChannelsLocalDataSource.ts';

/** Channels as "id name"; everybody may listen on each. */
function answerWith(...channels: string[]): CustomerChannelListResponseModel {
  // 'a Dock' becomes the id 'a' and the name 'Dock', so a name can't hold a space. The answer goes
  // through `fromJson` like one from the network.
  return CustomerChannelListResponseModel.fromJson({
    channels: channels.map((channel) => {
      const [channel_id, name] = channel.split(' ');
      return { channel_id, name, permissions: { can_listen: true } };
    }),
    policy_revision: 8,
  });
}

/**
 * With neither a code nor a status nobody has answered, which counts as a failed connection;
 * `offline` below is made that way.
 */
function refusal(code: string | null, statusCode: number | null = null): AccountRepositoryException {
  return AccountRepositoryException.fromCustomerError(
    CustomerErrorClassification.fromCustomerApi(code, {
      statusCode,
      connectionFailure: !code && !statusCode,
    }),
  );
}

const offline = refusal(null);

async function signedIn(openDatabase: () => Promise<LocalDatabase> = memoryDatabase) {
  const store = await signedInPrefs();
  const localStore = new LocalStore(openDatabase);
  const local = new ChannelsLocalDataSource(localStore, store);
  // The remote reads `says` when it is called, so changing it later affects the next request and
  // not the one under way.
  const server = { says: answerWith() as CustomerChannelListResponseModel | Error };
  const repository = new ChannelListRepository(local, {
    async listChannels() {
      if (server.says instanceof Error) throw server.says;
      return server.says;
    },
  });
  /** The channels as "id name", or the failure. */
  const ask = async (says: CustomerChannelListResponseModel | Error) => {
    server.says = says;
    const channels = await repository.getAllChannels();
    return channels.ok
      ? channels.value.map(({ serverChannelId, name }) => `${serverChannelId} ${name}`)
      : channels.failure;
  };
  /** The rows of the account in force, once they are the ones expected. */
  const stores = (expected: string[]) =>
    vi.waitFor(async () => {
      // The alias makes `id` mean the server's id in this statement. `channels.id` is needed to
      // sort by the row's own number, which gives the order in the list.
      const sql =
        'SELECT remote_channel_id AS id, name FROM channels WHERE account_scope_id = $scope ORDER BY channels.id';
      // Read at each try, so the rows are those of whoever is in force then. A missing server id
      // shows up as the word 'null' in the text below.
      const bind = { $scope: local.whoseChannels().scopeId };
      const rows = await (await localStore.database).run({ sql, bind });
      expect(rows.map(({ id, name }) => `${id} ${name}`)).toEqual(expected);
    });
  /** The settings have the channels of the account in force only. */
  const switchTo = async (account: string) => {
    await CustomerAccountScope.putActiveAccountAway(store);
    // The scope of the rows is made of server and account, as in 'harbour::ben'.
    await CustomerAccountScope.setActiveAccountForServer(store, account, 'harbour');
  };
  return { store, localStore, local, server, repository, ask, stores, switchTo };
}

describe('the channel list', () => {
  // An id keeps its place whatever its name. Only an id that is new may take the place of a
  // channel that is gone, and only by the same name: after 'a Dock', 'b Gate' the answer 'b Gate',
  // 'c Dock' gives 'c Dock', 'b Gate'. In the row where the name moved on, 'a' is still there, so
  // 'c Dock' comes last.
  it.each([
    ['a new name', ['a Dock', 'b Gate'], ['a Pier', 'b Gate'], ['a Pier', 'b Gate']],
    ['a swapped pair', ['a Dock', 'b Gate'], ['a Gate', 'b Dock'], ['a Gate', 'b Dock']],
    ['a name that a deleted channel had', ['a Dock', 'b Gate'], ['b Dock'], ['b Dock']],
    [
      'a name that moved on',
      ['a Dock', 'b Gate'],
      ['a Gate', 'b Yard', 'c Dock'],
      ['a Gate', 'b Yard', 'c Dock'],
    ],
    ['a channel made anew', ['a Dock', 'b Gate'], ['b Gate', 'c Dock'], ['c Dock', 'b Gate']],
    [
      'a new channel, which comes last',
      ['a Dock', 'b Gate'],
      ['c Yard', 'b Gate', 'a Dock'],
      ['a Dock', 'b Gate', 'c Yard'],
    ],
    ['an empty list', ['a Dock', 'b Gate'], [], []],
  ])('follows the server through %s, also in the database', async (_what, before, after, expected) => {
    const { ask, stores } = await signedIn();
    await ask(answerWith(...before));
    // Without this wait the second answer could replace the first before it is written, and the
    // rows would never have to change.
    await stores(before);
    expect(await ask(answerWith(...after))).toEqual(expected);
    await stores(expected);
    // An empty stored list is left out, since without a network it gives the failure and not [].
    if (expected.length > 0) expect(await ask(offline)).toEqual(expected);
  });

  it('has a channel that was gone for a moment where it stood', async () => {
    const { ask } = await signedIn();
    await ask(answerWith('a Dock', 'b Gate', 'c Yard'));
    expect(await ask(answerWith('a Dock', 'c Yard'))).toEqual(['a Dock', 'c Yard']);
    // Gate is now missing for the second time and Dock for the first, yet both places are kept.
    // Pier gets the fourth, and the full answer finds all four where they were.
    await ask(answerWith('c Yard', 'd Pier'));
    const all = answerWith('a Dock', 'b Gate', 'c Yard', 'd Pier');
    expect(await ask(all)).toEqual(['a Dock', 'b Gate', 'c Yard', 'd Pier']);
  });

  it('keeps a row without a server id until its name is needed, and the rows of others', async () => {
    const { ask, localStore, stores } = await signedIn();
    const row =
      'INSERT INTO channels (account_scope_id, remote_channel_id, name, created_at, updated_at) VALUES';
    // Ben's row has the server id 'a' too, so a write that forgot the account would change it.
    await (await localStore.database).run(
      { sql: `${row} ('harbour::ada', NULL, 'Dock', 0, 0), ('harbour::ada', NULL, 'Yard', 0, 0)` },
      { sql: `${row} ('harbour::ben', 'a', 'Pier', 0, 0)` },
    );
    await ask(answerWith('a Dock', 'b Gate'));
    await stores(['a Dock', 'null Yard', 'b Gate']);
    // Now 'b' needs the name of the row without an id, and that row gives way.
    await ask(answerWith('a Dock', 'b Yard'));
    await stores(['a Dock', 'b Yard']);
    const others = await (await localStore.database).run({
      sql: "SELECT name FROM channels WHERE account_scope_id = 'harbour::ben'",
    });
    expect(others).toEqual([{ name: 'Pier' }]);
  });

  it("is the server's own where it can't be stored, and never the old one", async () => {
    const { ask } = await signedIn();
    await ask(answerWith('a Dock'));
    const sameNameTwice = ['b Gate', 'c Gate'];
    expect(await ask(answerWith(...sameNameTwice))).toEqual(sameNameTwice);
    expect(await ask(offline)).toEqual(sameNameTwice);

    // A database that can't be opened counts as no known order, so the answer still comes through.
    // The settings then serve the offline request.
    const broken = await signedIn(() => Promise.reject(new Error('no database')));
    expect(await broken.ask(answerWith('a Dock'))).toEqual(['a Dock']);
    expect(await broken.ask(offline)).toEqual(['a Dock']);
    // Ben has nothing in the settings, so the database is asked, and its failure is told in place
    // of the network's.
    await broken.switchTo('ben');
    expect(await broken.ask(offline)).toEqual({
      kind: 'DatabaseFailure',
      message: 'The channels could not be read on this device.',
    });
  });

  it.each([
    ['customer_auth_invalid_token', 401, 'UnAuthorizedFailure'],
    ['customer_account_disabled', 403, 'ForbiddenFailure'],
    ['customer_device_rejected', 403, 'ForbiddenFailure'],
    ['something_new', 403, 'ForbiddenFailure'],
    ['malformed_channels_response', 200, 'ServerFailure'],
    ['service_unavailable', 503, null],
  ])('after %s (%s) gives %s, or else what is stored', async (code, status, kind) => {
    const { ask } = await signedIn();
    // With nothing stored, the network failure itself is the answer.
    expect(await ask(offline)).toEqual({
      kind: 'NetworkFailure',
      message: 'Check your connection and try again.',
    });
    await ask(answerWith('a Dock'));
    // A refusal hides the stored list, although there is one. Null stands for the case where
    // nobody has decided anything, and the list holds.
    expect(await ask(refusal(code, status))).toEqual(kind ? expect.objectContaining({ kind }) : ['a Dock']);
  });

  it.each([
    [401, { message: 'Unauthorized' }],
    [401, { error: 'no_route_for_you' }],
    [403, { message: 'Forbidden' }],
  ])('is what is stored while a gateway answers with %i', async (status, data) => {
    const { ask } = await signedIn();
    await ask(answerWith('a Dock'));
    const response = { status, data, headers: {} } as AxiosResponse;
    const refused = customerFailure(new AxiosError('', undefined, undefined, undefined, response));
    // The same statuses as in refusals above, but here they must come out as a network failure, or
    // the stored list would be withheld.
    expect(await ask(refused as Error)).toEqual(['a Dock']);
  });

  it('is that of the account in force, also when it changes meanwhile', async () => {
    const { ask, server, repository, stores, switchTo } = await signedIn();
    await ask(answerWith('a Dock'));
    // Ada's list leaves the settings with the switch, so it must be in the database by then.
    await stores(['a Dock']);
    server.says = answerWith('a Dock', 'b Gate');
    // The request has already taken Ada's answer when the account changes. `getAllChannels` then
    // finds her no longer in force and asks again, this time for Ben.
    const asking = repository.getAllChannels();
    await switchTo('ben');
    server.says = answerWith('c Yard');
    expect(await asking).toMatchObject({ ok: true, value: [{ serverChannelId: 'c' }] });
    await switchTo('ada');
    // Gate is missing because the late answer was dropped and not written to her rows.
    expect(await ask(offline)).toEqual(['a Dock']);
  });

  it('is never kept for somebody who came while the news of its own account were written down', async () => {
    const { store, local, switchTo } = await signedIn();
    const listChannels = vi.fn(async () => {
      await switchTo('ben');
      // The first call answers for Ada after Ben has come, which makes the repository ask again.
      // This second call fails, so anything in the settings could only be Ada's.
      if (listChannels.mock.calls.length > 1) throw offline;
      return answerWith('a Dock');
    });
    const repository = new ChannelListRepository(local, { listChannels });
    expect(await repository.getAllChannels()).toMatchObject({ failure: { kind: 'NetworkFailure' } });
    expect(store.hasKey('customer_channel_cache')).toBe(false);
  });

  it('is not left to the next account by somebody who is just leaving', async () => {
    const { store, local } = await signedIn();
    // The repository takes the current visit before it asks the server and looks at it again
    // before it stores. Without a visit that check would stop nothing.
    AccountVisit.current.next(new AccountVisit(CustomerAccountScope.whichAccount('ada', 'harbour')));
    const listChannels = async () => {
      await CustomerAccountScope.putActiveAccountAway(store);
      return answerWith('a Dock');
    };
    await new ChannelListRepository(local, { listChannels }).getAllChannels();
    expect(store.hasKey('customer_channel_cache')).toBe(false);
  });

  it('waits for the database only when another account was in force, and has its order either way', async () => {
    const { ask, store, stores, switchTo } = await signedIn();
    await ask(answerWith('a Dock', 'b Gate'));
    // This database never opens, so the test would hang if the list waited for it. The new
    // repository remembers no order and must take it from the settings.
    const neverOpen = new LocalStore(() => new Promise(() => {}));
    const local = new ChannelsLocalDataSource(neverOpen, store);
    const listChannels = vi.fn(async () => answerWith('c Yard', 'b Gate', 'a Dock'));
    const reloaded = new ChannelListRepository(local, { listChannels });
    const names = async () => {
      const list = await reloaded.getAllChannels();
      return list.ok && list.value.map(({ name }) => name);
    };
    expect(await names()).toEqual(['Dock', 'Gate', 'Yard']);
    listChannels.mockRejectedValue(offline);
    expect(await names()).toEqual(['Dock', 'Gate', 'Yard']);

    await stores(['a Dock', 'b Gate']);
    await switchTo('ben');
    await switchTo('ada');
    // The answer names 'b' first, but the places known for Ada still decide.
    expect(await ask(answerWith('b Gate', 'a Dock'))).toEqual(['a Dock', 'b Gate']);
  });

  it('leaves what the voice service and the map read', async () => {
    const { ask, store } = await signedIn();
    const tiles = 'https://maps.harbour.example/maps/tiles/{z}/{x}/{y}';
    const answer = answerWith('a Dock');
    await ask({ ...answer, approvedMapTileUrlTemplate: tiles });
    expect(store.getStringValue('approved_map_tile_url_template')).toBe(tiles);
    // An answer without a template must remove the old one, or the map would go on using it.
    await ask(answer);
    expect(store.hasKey('approved_map_tile_url_template')).toBe(false);
    const kept: unknown = JSON.parse(store.getStringValue('customer_channel_cache') ?? '');
    expect(CustomerChannelListResponseModel.fromJson(kept)).toEqual(answer);
  });
});

// Shows that answers arriving while the database is awaited replace each other.
it('only the newest of the answers that come during a write is written', async () => {
  const written: unknown[] = [];
  const { local, stores } = await signedIn(async () => {
    const database = await memoryDatabase();
    return {
      run: (...statements) => {
        // Reads bind no `$answer` and leave undefined here, which `filter(Boolean)` drops before
        // the count.
        written.push(statements[0]?.bind?.$answer);
        return database.run(...statements);
      },
    };
  });
  // Nothing is awaited between the calls. The first starts the writing, which pauses for the
  // database, and finds the third answer when it goes on.
  for (const one of ['a Dock', 'b Gate', 'c Yard']) {
    local.replaceServerApprovedChannels(answerWith(one), local.whoseChannels());
  }
  await stores(['c Yard']);
  expect(written.filter(Boolean)).toHaveLength(1);
});

// Text counts as true only as 'true' or '1', whatever its case, so 'TRUE' grants listening and
// 'yes' grants no speaking. The id ' a ' is trimmed to 'a'.
it('a channel can be joined by its server id and with the right to listen', () => {
  const row = { id: 4, name: 'Dock', remote_channel_id: ' a ', can_listen: 'TRUE', can_speak: 'yes' };
  const channel = ChannelEntity.fromRow(row);
  expect([ChannelEntity.pttChannelId(channel), ChannelEntity.canTransmitForPtt(channel)]).toEqual([
    'a',
    false,
  ]);
  // A blank id counts as none, and the right to speak doesn't make up for it.
  const withoutId = ChannelEntity.fromRow({ ...row, remote_channel_id: ' ', can_speak: 1 });
  expect(ChannelEntity.canJoinForPtt(withoutId)).toBe(false);
  expect(ChannelEntity.canTransmitForPtt(withoutId)).toBe(false);
  expect(() => ChannelEntity.fromRow({ id: 4 })).toThrow('no name');
});

it('writes a list for others only when it is another one', async () => {
  const { store, ask } = await signedIn();
  const write = vi.spyOn(store, 'setStringValue');
  // Three answers, two of them alike: the second leaves the settings alone, which makes two
  // writes. Other keys are written too, hence the filter by key.
  for (const list of [['7 Harbour'], ['7 Harbour'], ['7 Pier']]) await ask(answerWith(...list));
  await vi.waitFor(() => expect(store.getStringValue('customer_channel_cache')).toContain('Pier'));
  expect(write.mock.calls.filter(([key]) => key === 'customer_channel_cache')).toHaveLength(2);
});
