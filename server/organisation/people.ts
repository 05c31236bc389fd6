import { presets } from '../profile/presets.ts';
import type { Organisation, Person, Restriction } from './records.ts';

export function newPerson(id: number, name: string, facts: Partial<Person>): Person {
  // The first name, without its accents.
  const handle = name
    .normalize('NFD')
    .replace(/ .*|[^a-z]/gi, '')
    .toLowerCase();
  return {
    id,
    name,
    handle,
    email: `${handle}@people.example`,
    password: null,
    activationCode: null,
    mustChangePassword: false,
    approval: 'approved',
    panelCode: '',
    role: '',
    bio: '',
    rank: 2,
    team: null,
    permissions: {},
    avatarPrivacy: 'branch',
    profile: {
      // Some have chosen a picture, and some have not.
      preset: presets[id % (2 * presets.length)]?.key ?? '',
      photographs: [],
      bioWaiting: '',
      acceptsWhisper: true,
      acceptsCallsOnChannel: true,
      history: [],
    },
    newDevices: { needApproval: false, most: null, kinds: null },
    restriction: null,
    askedToJoinAt: null,
    visit: null,
    ...facts,
  };
}

/** Somebody who comes while the server runs. */
export function addPerson({ people }: Organisation, name: string, facts: Partial<Person>): Person {
  const person = newPerson(Math.max(0, ...people.map(({ id }) => id)) + 1, name, facts);
  const isTaken = people.some(({ handle }) => handle === person.handle);
  if (isTaken || !person.handle) person.handle += person.id;
  people.push(person);
  return person;
}

/** By what they sign in with. */
export function findPerson({ people }: Organisation, identifier: string): Person | undefined {
  const wanted = identifier.trim().toLowerCase();
  return wanted
    ? people.find(({ handle, email }) => handle === wanted || email.toLowerCase() === wanted)
    : undefined;
}

/** For tests, which change what the server knows of somebody: `personCalled(organisation, 'amara').rank = 3`. */
export function personCalled(organisation: Organisation, identifier: string): Person {
  const person = findPerson(organisation, identifier);
  if (!person) throw new Error(`Nobody here signs in as ${identifier}.`);
  return person;
}

export function restrictionOn({ restriction }: Person): Restriction | null {
  if (!restriction || restriction.permanent || !restriction.ends_at) return restriction;
  return new Date(restriction.ends_at).getTime() > Date.now() ? restriction : null;
}

/** The restriction that keeps somebody from signing in, if there is one. */
export function banOn(person: Person): Restriction | null {
  const restriction = restrictionOn(person);
  return restriction?.restricts.includes('sign_in') ? restriction : null;
}
