/*
 * Runs the account and server data sources over one in-memory device and checks what is in force
 * after switching, signing in, logging out and deleting. The helper signIn fills the listed keys
 * with values that name their account, and inForce reads the same keys back, so anything left over
 * from somebody else shows up against everythingOf. The restriction store, the session state and
 * the guest visit are shared by the whole module and do not belong to one device.
 */
import { describe, expect, it } from 'vitest';
import { memoryBackends, memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import type { PlainKey, SecretKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { GuestVisit } from '../guests/GuestVisit.ts';
import { ActiveRestrictionStore } from '../rights/ActiveRestriction.ts';
import { SessionState } from '../SessionState.ts';
import { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import { serverProfile } from '../session/newDevice.fixture.ts';
import { tellOfLeavings } from '../visit/tellOfLeavings.ts';
import { AccountLocalDataSource } from './AccountLocalDataSource.ts';
import type { AccountProfileEntity } from './AccountProfileEntity.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';

/**
 * Keys in this list and the next are both written by signIn and read by inForce. A new key that
 * belongs to an account has to be added here to be covered.
 */
const secretKeys: readonly SecretKey[] = [
  'api_token',
  'api_refresh_token',
  'api_token_expires_at',
  'api_token_type',
  'rtc_admission_token',
  'rtc_admission_expires_at',
];
const textKeys: readonly PlainKey[] = [
  'customer_bootstrap_config',
  'customer_bootstrap_config_cached_at',
  'display_name',
  'active_channel_id',
  'active_channel_name',
  'app_permissions',
  'connected_system',
  'avatar_privacy',
  'my_bio',
  'my_handle',
  'active_customer_panel_code',
  'active_connection_code',
  'api_session_expires_at',
  'password_from',
];

const harbour = serverProfile('harbour');
const airport = serverProfile('airport');

/**
 * The token is worded as signIn words it, so api_token has the same value whichever of the two
 * wrote it. The id holds the server too, as in harbour:Anna.
 */
function account(name: string, serverId = harbour.id): AccountProfileEntity {
  const profile = { id: `${serverId}:${name}`, serverId, displayName: name, status: 'approved' };
  const read = AccountProfileModel.fromJson(profile);
  if (!read) throw new Error('not read');
  return { ...read, token: `api_token of ${name}` };
}

/** A device, with a look at everything it keeps. */
async function device() {
  const backends = memoryBackends();
  const secrets = new Map<string, string>();
  // Secrets live in a plain map, so a test can see what is really kept, or change it without the
  // store knowing.
  backends.secure = {
    ...backends.secure,
    read: async (key) => secrets.get(key) ?? null,
    keys: async () => [...secrets.keys()],
    write: async (key, value) => void secrets.set(key, value),
    remove: async (key) => void secrets.delete(key),
  };
  const store = await memoryPrefs(backends);
  const accounts = new AccountLocalDataSource(store);
  const servers = new ServerProfileLocalDataSource(store);
  // Harbour is in force from the start, so a change to airport is a real one.
  await servers.saveServers([harbour, airport]);
  await servers.setActiveServer(harbour);

  return {
    store,
    secrets,
    accounts,
    servers,
    /** What is in force, by key. */
    async inForce() {
      const values = new Map<string, unknown>();
      // Read through the store and not from the map, so that a value the store still remembers
      // would be noticed.
      for (const key of secretKeys) values.set(key, await store.getSecureStringValue(key));
      for (const key of textKeys) values.set(key, store.getStringValue(key));
      values.set('present', store.getBoolValue('api_session_present'));
      values.set('limit', store.getIntValue('upload_limit_mb'));
      values.set('restriction', ActiveRestrictionStore.instance.current.value?.reason ?? null);
      return values;
    },
    /** Signs in, and goes on until everything is there that an account can have. */
    async signIn(name: string, serverId = harbour.id, limit = 1) {
      // The account has to come into force first: the writes below go straight to the keys in
      // force and would otherwise land on the person before.
      await accounts.setActiveAccount(account(name, serverId));
      for (const key of secretKeys) await store.setSecureStringValue(key, `${key} of ${name}`);
      for (const key of textKeys) await store.setStringValue(key, `${key} of ${name}`);
      // Replaces what the loop wrote, so the name is Anna and not display_name of Anna.
      await store.setStringValue('display_name', name);
      await store.setStringValue('active_restriction', JSON.stringify({ level: 'red', reason: name }));
      // The restriction store keeps its own value in memory, so writing the key alone would not
      // reach it.
      ActiveRestrictionStore.instance.restore(store.getStringValue('active_restriction'));
      await store.setBoolValue('api_session_present', true);
      await store.setIntValue('upload_limit_mb', limit);
      // Left out of inForce, since it does not come back with an account; the first test expects
      // it to be gone.
      await store.setStringValue('room_name', name);
    },
    async switchTo(name: string) {
      // The list holds the accounts of the server in force, so somebody from the other server is
      // not found.
      const found = accounts.getAccounts().find((one) => one.displayName === name);
      if (!found) throw new Error(`No ${name} here`);
      await accounts.setActiveAccount(found);
    },
  };
}

function everythingOf(name: string, limit: number) {
  // In a Map the later pair wins, so the bare name replaces the one built from the key.
  return new Map<string, unknown>([
    ...[...secretKeys, ...textKeys].map((key) => [key, `${key} of ${name}`] as const),
    ['display_name', name],
    ['present', true],
    ['limit', limit],
    ['restriction', name],
  ]);
}

describe('switching', () => {
  it('brings back everything of one account and nothing of another', async () => {
    const phone = await device();
    await phone.signIn('Anna', harbour.id, 1);
    await phone.signIn('Ben', harbour.id, 2);
    await phone.servers.setActiveServer(airport);
    expect(phone.accounts.getActiveAccount()).toBeNull();
    await phone.signIn('Carla', airport.id, 3);

    await phone.servers.setActiveServer(harbour);
    expect(phone.accounts.getAccounts().map((one) => one.displayName)).toEqual(['Anna', 'Ben']);
    // Ben was the last one in force at harbour, so the way back leads to him and not to Anna, who
    // is first in the list.
    expect(await phone.inForce()).toEqual(everythingOf('Ben', 2));
    await phone.switchTo('Anna');
    expect(await phone.inForce()).toEqual(everythingOf('Anna', 1));
    await phone.servers.setActiveServer(airport);
    expect(await phone.inForce()).toEqual(everythingOf('Carla', 3));
    await phone.servers.setActiveServer(harbour);
    // Anna now, as the server goes by the latest switch and not by the latest sign-in.
    expect(await phone.inForce()).toEqual(everythingOf('Anna', 1));
    expect(phone.store.hasKey('room_name')).toBe(false);
  });

  it('brings a name back that was changed after the sign-in', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    // Her profile was saved as Anna at the sign-in. The later name has to win over it when she
    // returns.
    await CustomerAccountScope.writeForActiveAccount(phone.store, 'display_name', 'Anna Berg');
    await phone.signIn('Ben');
    await phone.switchTo('Anna');
    expect(phone.store.getStringValue('display_name')).toBe('Anna Berg');
  });

  it('leaves a new account nothing but its own session', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    await phone.accounts.setActiveAccount(account('Ben'));
    const nothing = [...(await phone.inForce()).keys()].map((key) => [key, null] as const);
    // Starts with null for every key and then sets the few that differ. The flag and the number
    // read as false and 0 when they are not there, not as null.
    const bens = new Map<string, unknown>([
      ...nothing,
      ['api_token', 'api_token of Ben'],
      ['display_name', 'Ben'],
      ['present', false],
      ['limit', 0],
    ]);
    expect(await phone.inForce()).toEqual(bens);

    // Somebody whose sign-in was dropped while the secrets stayed.
    await phone.signIn('Anna');
    await CustomerAccountScope.clearActiveAccountForServer(phone.store, harbour.id);
    await CustomerAccountScope.clearActiveRuntime(phone.store, { clearSecureSession: false });
    // Makes sure that Anna's secrets are still there with nobody in force, or the comparison below
    // would prove nothing about them.
    expect(phone.secrets.get('api_refresh_token')).toBe('api_refresh_token of Anna');
    await phone.accounts.setActiveAccount(account('Ben'));
    expect(await phone.inForce()).toEqual(bens);
  });

  it('takes the session away before anything names the other server', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    const set = phone.store.setStringValue.bind(phone.store);
    const tokens: unknown[] = [];
    phone.store.setStringValue = (key, value) => {
      // Looks at the session at the very moment the new address is written. A token still held
      // then could go to airport although it belongs to harbour.
      if (key === 'active_base_url') tokens.push(phone.store.secureValueAlreadyRead());
      return set(key, value);
    };
    await phone.servers.setActiveServer(airport);
    // A single entry also shows that the address was written once.
    expect(tokens).toEqual([null]);
  });

  it('keeps the session that the unseen page has renewed', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    // Written straight to the map, so whatever the store has read before is now out of date.
    phone.secrets.set('api_refresh_token', 'renewed');
    // Switching to the account already in force must not put the old token back over the renewed
    // one.
    await phone.switchTo('Anna');
    await phone.signIn('Ben');
    await phone.switchTo('Anna');
    expect(phone.secrets.get('api_refresh_token')).toBe('renewed');
  });

  it('has everybody forget the person before, even if one of them fails', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    await phone.signIn('Ben');
    const heard: string[] = [];
    // The name in force at the time of each call shows the order: the leaving is told while Ben is
    // still there, the rest once Anna is.
    const nameNow = () => phone.store.getStringValue('display_name');
    tellOfLeavings(async () => {
      heard.push(`forget ${nameNow()}`);
      // A failing listener must hold up neither the switch nor the calls that follow it.
      throw new Error('broken');
    });
    CustomerAccountScope.restored.subscribe((keys) =>
      heard.push(`${keys.has('app_permissions')} ${nameNow()}`),
    );
    SessionState.instance.subscribe(() => heard.push(`signed in ${nameNow()}`));

    await phone.switchTo('Anna');
    // Nobody leaves this time, so nothing more is heard.
    await phone.switchTo('Anna');
    expect(heard).toEqual(['forget Ben', 'true Anna', 'signed in Anna']);
  });

  it('takes its turn, so that nobody is put away with half a session', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    // Gives the first change a head start of 0 to 29 microtask turns, so the second one meets it
    // at a different step each round. If they overlapped, Anna could be put away with her session
    // half cleared, and only that half would come back.
    for (let head = 0; head < 30; head++) {
      const first = phone.servers.setActiveServer(airport);
      for (let step = 0; step < head; step++) await null;
      await Promise.all([first, phone.servers.setActiveServer(airport)]);
      // Also puts Anna back in force for the next round.
      await phone.servers.setActiveServer(harbour);
      expect(await phone.inForce()).toEqual(everythingOf('Anna', 1));
    }
  });

  it('lets nobody in who signed in to another server than the one that came into force meanwhile', async () => {
    const phone = await device();
    // Both are started together. Ann's account is for harbour, but the server change is first in
    // line, so airport is in force when the sign-in gets its turn.
    const turns = [phone.servers.setActiveServer(airport), phone.accounts.setActiveAccount(account('Anna'))];
    // The refusal is expected, and allSettled hands it over as a value instead of throwing.
    const [, late] = await Promise.allSettled(turns);
    expect(late).toMatchObject({ reason: { message: 'Another server is in use now.' } });
    // The refusal has to come before anything is written: no secret is kept and no account is in
    // force.
    expect([phone.secrets.size, CustomerAccountScope.activeAccountId(phone.store)]).toEqual([0, null]);
  });

  it('ends a guest visit, whose time would run out on somebody else, and keeps no way back to it', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    await phone.signIn('Guest');
    // The helper signs in an ordinary account, so the guest mode and the visit are set by hand.
    await phone.store.setStringValue('auth_mode', 'guest');
    GuestVisit.began();
    await phone.switchTo('Anna');
    expect(GuestVisit.isLive).toBe(false);
    expect(phone.store.getStringValue('auth_mode')).toBe('logged_in');
    // Secrets name their account, so this also finds a copy put away under another key.
    expect([...phone.secrets.values()].filter((secret) => secret.includes('Guest'))).toEqual([]);
  });
});

describe('leaving', () => {
  it('leaves no secret behind, and the others signed in', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    await phone.signIn('Ben');
    // Anna is not in force here, so her secrets are the ones put away, and Ben's session has to
    // stay as it is.
    await phone.accounts.logoutAccount('harbour:Anna');
    expect(await phone.inForce()).toEqual(everythingOf('Ben', 1));
    expect([...phone.secrets.values()].join()).not.toContain('Anna');

    await phone.accounts.logoutAccount('harbour:Ben');
    expect(phone.secrets.size).toBe(0);
    expect(phone.accounts.getActiveAccount()).toBeNull();
    // Logging out keeps the profiles in the list; deleting takes them out.
    expect(phone.accounts.getAccounts()).toHaveLength(2);
  });

  it('puts the first account left in the place of a deleted one', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    await phone.signIn('Ben');
    await phone.accounts.deleteAccount('harbour:Ben');
    // Anna comes back with her whole session, without signing in again.
    expect(await phone.inForce()).toEqual(everythingOf('Anna', 1));
    expect([...phone.secrets.values()].join()).not.toContain('Ben');

    await phone.accounts.deleteAccount('harbour:Anna');
    expect(phone.accounts.getAccounts()).toEqual([]);
    expect(phone.accounts.getActiveAccount()).toBeNull();
    // With nobody left to follow, the keys in force are emptied as well.
    expect(phone.store.hasKey('display_name')).toBe(false);
  });
});

it('removes an account of another server, which stays out of force', async () => {
  const phone = await device();
  await phone.signIn('Anna');
  await phone.servers.setActiveServer(airport);
  await phone.signIn('Carla', airport.id, 3);
  // The server is named because airport is in force, not the one Anna belongs to.
  await phone.accounts.deleteAccount('harbour:Anna', harbour.id);
  expect(await phone.inForce()).toEqual(everythingOf('Carla', 3));
  expect([...phone.secrets.values()].join()).not.toContain('Anna');
  await phone.servers.setActiveServer(harbour);
  // Anna was the last one in force at harbour, and the way back must no longer lead to her.
  expect(CustomerAccountScope.activeAccountId(phone.store)).toBeNull();
});

describe('the stored list', () => {
  it('never holds a token', async () => {
    const phone = await device();
    await phone.signIn('Anna');
    // The account that signIn passes in carries a token with api_token in its text, so a stored
    // one would be seen.
    expect(phone.store.getStringValue('account_profiles')).not.toContain('api_token');
  });

  it('replaces an account of the same id and server only', async () => {
    const phone = await device();
    await phone.accounts.saveAccount(account('Anna'));
    await phone.accounts.saveAccount({ ...account('Anna'), serverId: airport.id });
    await phone.accounts.saveAccount({ ...account('Anna'), displayName: 'Anna B.' });
    // The third save replaces the first and leaves the airport copy alone, although the id is the
    // same. So harbour shows one account while two are stored.
    expect(phone.accounts.getAccounts().map((one) => one.displayName)).toEqual(['Anna B.']);
    expect(JSON.parse(phone.store.getStringValue('account_profiles') ?? '')).toHaveLength(2);
  });

  // Text that is no JSON, JSON that is no list, and a list whose entries are no profiles.
  it.each(['{ torn', '7', '[null, 3]'])('lets people sign in after it was damaged: %s', async (text) => {
    const phone = await device();
    await phone.store.setStringValue('account_profiles', text);
    expect(phone.accounts.getAccounts()).toEqual([]);
    // Saving has to get past the damaged text as well, not just reading.
    await phone.signIn('Anna');
    expect(phone.accounts.getActiveAccount()?.displayName).toBe('Anna');
  });
});
