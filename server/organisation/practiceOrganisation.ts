/*
 * Builds the organisation that a practice server starts with. The server's name picks one of two
 * sets of basics; then each subject in turn adds its starting data to the same object. People and
 * branches go through small helpers that fill in usual values and lay the given facts over them.
 * The basics are built anew on each call, so a change to the people of one organisation doesn't
 * reach another.
 */
import { subjects } from '../subjects.ts';
import { newPerson } from './people.ts';
import type { Basics, Branch, CustomerConfig, Organisation, Person } from './records.ts';

/** Everybody's password: whoever tries the app types it on a phone, perhaps twice. */
const password = 'clearskies';

/** The main server's mountain rescue, or the harbour next door, with ids of its own under every other name. */
export function practiceOrganisation(serverName = 'corvane.localhost'): Organisation {
  const isMain = serverName === 'corvane.localhost';
  // The cast runs ahead of the facts: until the loop has ended, the object holds the basics and
  // what the subjects so far have added.
  const organisation = (isMain ? mountainRescue() : harbour(serverName)) as Organisation;
  for (const { startingData } of subjects) {
    // A subject without startingData gives undefined, which Object.assign skips. Where two
    // subjects set the same field the later one wins, so the order of subjects counts.
    Object.assign(organisation, startingData?.(organisation, isMain ? 'mountainRescue' : 'harbour'));
  }
  return organisation;
}

/** Two people on the same channels, for somebody who opens the app for the first time. */
export function peopleToTry(organisation = practiceOrganisation()) {
  // Whoever has no password drops out before the cut, and the order of the list decides the rest:
  // here Amara and Jonas.
  return organisation.people
    .flatMap(({ name, handle, password }) => (password ? [{ name, signInAs: handle, password }] : []))
    .slice(0, 2);
}

function mountainRescue(): Basics {
  // Handles come from the first name, so Inês signs in as `ines`. From 10 on, each person shows
  // another state of an account: a password to change, a code not yet used, then pending, rejected
  // and disabled. A team's rank is repeated with each member and must stay the same.
  const people = [
    person(1, 'Amara Okafor', { role: 'Rescue lead', rank: 8, team: { name: 'Valley', rank: 5 } }),
    person(2, 'Jonas Lindqvist', { role: 'Rescuer', rank: 4, team: { name: 'Valley', rank: 5 } }),
    person(3, 'Mei Chen', { role: 'Doctor', rank: 6, team: { name: 'Medics', rank: 9 } }),
    person(4, 'Diego Fuentes', { role: 'Paramedic', rank: 4, team: { name: 'Medics', rank: 9 } }),
    person(5, 'Priya Nair', {
      role: 'Control room',
      rank: 9,
      bio: 'If you can hear me, you are not lost.',
      permissions: { chat_clear_both: true },
    }),
    person(6, 'Tomasz Zieliński', { role: 'Climber', rank: 5, team: { name: 'Summit', rank: 4 } }),
    person(7, 'Leila Haddad', { role: 'Climber', rank: 4, team: { name: 'Summit', rank: 4 } }),
    person(8, 'Kofi Mensah', {
      role: 'Driver',
      rank: 3,
      permissions: { whisper: false, call_start: false, chat_pin: false, chat_forward: false },
    }),
    person(9, 'Sofia Rossi', { role: 'Lake warden', panelCode: 'LAKESIDE', rank: 5 }),
    person(10, 'Samuel Osei', { role: 'New rescuer', password: 'firstmorning', mustChangePassword: true }),
    person(11, 'Inês Duarte', { role: 'New rescuer', password: null, activationCode: 'SNOW-41820' }),
    person(12, 'Yuki Tanaka', { role: 'Volunteer', approval: 'pending' }),
    person(13, 'Oskar Brandt', { role: 'Volunteer', approval: 'rejected' }),
    person(14, 'Elena Petrova', { role: 'Retired rescuer', approval: 'disabled' }),
  ];
  // The basics hold no channels: the guest doors name '16' and '21' by id, and a subject has to
  // add channels with these ids.
  return {
    customerId: 'tarnfell-mountain-rescue',
    serverId: 'tarnfell-1',
    name: 'Tarnfell Mountain Rescue',
    branches: [
      branch('TARNFELL', 'Tarnfell', {
        activationCodes: true,
        guestDoor: { channelId: '16', visitMinutes: 60, places: 5, code: null, mayTalk: true, mayChat: true },
      }),
      branch('LAKESIDE', 'Lakeside', {
        guestDoor: {
          channelId: '21',
          visitMinutes: 30,
          places: 1,
          code: '2468',
          mayTalk: false,
          mayChat: true,
        },
      }),
    ],
    people,
    ...usualTerms(),
  };
}

/** Amara works here as well: one person, two accounts. */
function harbour(serverName: string): Basics {
  // Without this, `person` would put them in TARNFELL, a branch that this organisation doesn't
  // have.
  const of = { panelCode: 'SALTMERE' };
  const people = [
    person(101, 'Amara Okafor', { ...of, role: 'Night watch', rank: 3 }),
    person(102, 'Henrik Aalto', { ...of, role: 'Harbour master', rank: 9 }),
    person(103, 'Fatima Zahra', { ...of, role: 'Pilot', rank: 6, team: { name: 'Pilots', rank: 7 } }),
  ];
  // The name goes into both ids, so two harbours under different names stay apart:
  // `harbour.corvane.localhost` becomes `server-harbour.corvane.localhost`.
  return {
    customerId: `customer-${serverName}`,
    serverId: `server-${serverName}`,
    name: 'Port of Saltmere',
    branches: [branch('SALTMERE', 'Saltmere')],
    people,
    ...usualTerms(),
  };
}

function person(id: number, name: string, facts: Partial<Person>): Person {
  // The facts come last, so that they win: Sofia's LAKESIDE replaces TARNFELL, and the null given
  // for Inês takes the shared password away.
  return newPerson(id, name, { password, panelCode: 'TARNFELL', ...facts });
}

function branch(panelCode: string, name: string, facts: Partial<Branch> = {}): Branch {
  return {
    panelCode,
    name,
    activationCodes: false,
    passwordsFrom: null,
    systems: [],
    takesNewMembers: true,
    places: null,
    checksProfiles: false,
    guestDoor: null,
    ...facts,
  };
}

/**
 * A function and not a constant, so that each organisation has a config of its own and a flag
 * changed in one stays as it was in the others.
 */
const usualTerms = () => ({ uploadLimitMb: 25, policyRevision: 1, config: config() });

/**
 * The flags are a record over `Feature`: a name added to that union needs a value here before the
 * types fit again.
 */
function config(): CustomerConfig {
  return {
    api_version: 'customer-c0-v1',
    rtc_signaling_url: 'panel',
    telemetry_policy: {
      enabled: true,
      endpoint_path: '/telemetry/location',
      sample_interval_seconds: 30,
      max_offline_items: 100,
    },
    feature_flags: {
      webrtc_ptt: true,
      channel_chat: true,
      private_chat: true,
      whisper: true,
      sos: true,
      map: true,
      location_sharing: true,
      background_audio: true,
      prepared_messages: true,
      ptt_hotkeys: true,
      sos_hotkeys: true,
      text_to_speech: true,
    },
    report_endpoints: {
      incident: '/reports/incidents',
      audit_event: '/reports/audit-events',
      presence: '/reports/presence',
      sos_event: '/reports/sos-events',
    },
    channel_sync_interval_seconds: 60,
    turn_credential_hints: {
      credential_endpoint_path: '/rtc/turn-credentials',
      preload: false,
      ttl_hint_seconds: 600,
    },
  };
}
