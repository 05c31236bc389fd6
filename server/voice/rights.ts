import type { Capability } from '../../src/account/rights/AppPermissions.ts';
import { findDevice } from '../account/devices.ts';
import { approvalOf, rightsOf } from '../account/signInAnswer.ts';
import { partyInRoom } from '../calls/callRooms.ts';
import { channelsOf } from '../channels/channels.ts';
import type { ChannelPermissions } from '../channels/records.ts';
import { banOn, restrictionOn } from '../organisation/people.ts';
import type { Feature, Organisation, Person, Restriction } from '../organisation/records.ts';
import { denialOf } from './admission.ts';
import type { Admission } from './records.ts';

/** What a deed on a channel takes: of the customer, of the person and of the channel. */
interface Needs {
  feature: Feature;
  capabilities: Capability[];
  onChannel?: keyof ChannelPermissions;
  /** Of what a warning may keep somebody. */
  unrestricted?: Restriction['restricts'][number];
}

const needs = {
  listen: { feature: 'webrtc_ptt', capabilities: [], onChannel: 'can_listen' },
  talk: {
    feature: 'webrtc_ptt',
    capabilities: ['ptt_tab', 'ptt'],
    onChannel: 'can_speak',
    unrestricted: 'talk',
  },
  whisper: {
    feature: 'whisper',
    capabilities: ['ptt_tab', 'whisper'],
    onChannel: 'can_whisper',
    unrestricted: 'talk',
  },
  sos: { feature: 'sos', capabilities: [], onChannel: 'can_send_sos' },
  write: {
    feature: 'channel_chat',
    capabilities: ['chat_channel', 'chat_send_text'],
    unrestricted: 'channel_chat',
  },
  writePrivately: {
    feature: 'private_chat',
    capabilities: ['chat_private', 'chat_send_text'],
    unrestricted: 'private_chat',
  },
  showPlace: {
    feature: 'location_sharing',
    capabilities: ['map_tab', 'location_share'],
    onChannel: 'can_view_map',
  },
} satisfies Record<string, Needs>;

export type Deed = keyof typeof needs;

/** Asked anew each time: rights change while people are on a channel. */
export function mayDo(organisation: Organisation, person: Person, channelId: string, deed: Deed): boolean {
  // A call has no floor and no messages: who has answered hears the others.
  const party = partyInRoom(organisation, person, channelId);
  if (party) return deed === 'listen' && party.state === 'joined';
  const { feature, capabilities, onChannel, unrestricted }: Needs = needs[deed];
  const channel = channelsOf(organisation, person).find(({ id }) => id === channelId);
  const granted = rightsOf(organisation, person).app_permissions;
  return (
    channel !== undefined &&
    organisation.config.feature_flags[feature] &&
    capabilities.every((key) => granted[key]) &&
    (!onChannel || channel.permissions[onChannel]) &&
    !(unrestricted && restrictionOn(person)?.restricts.includes(unrestricted))
  );
}

/** Why an admission opens nothing any more, or undefined while it does. It ends with the session that asked for it. */
export function whyRevoked(organisation: Organisation, admission: Admission): string | undefined {
  const { personId, fingerprintHash, channelId } = admission;
  const person = organisation.people.find(({ id }) => id === personId);
  const session = organisation.sessions.find(
    (one) => one.personId === personId && one.fingerprintHash === fingerprintHash && !one.endedBecause,
  );
  if (!person) return 'invalid_rtc_admission';
  if (banOn(person)) return 'customer_account_banned';
  if (person.approval !== 'approved') return approvalOf(person).reason_code;
  if (findDevice(organisation, admission)?.approval !== 'approved') return 'customer_device_rejected';
  if (!session) return 'invalid_rtc_admission';
  if (person.visit && person.visit.endsAt.getTime() <= Date.now()) return 'guest_visit_ended';
  const operation = channelId === 'presence' ? 'presence' : 'push_to_talk';
  return denialOf(organisation, person, channelId, operation) ?? undefined;
}
