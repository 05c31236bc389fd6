import type { Capability } from '../../src/account/AppPermissions.ts';
import { findDevice } from '../account/devices.ts';
import { approvalOf, rightsOf } from '../account/signInAnswer.ts';
import { channelsOf } from '../channels.ts';
import { banOn, restrictionOn } from '../people.ts';
import type { Admission, ChannelPermissions, Feature, Organisation, Person, Restriction } from '../records.ts';

/** What a deed on a channel needs: of the customer, of the person and of the channel. */
interface Needs {
  feature: Feature;
  capabilities: Capability[];
  onChannel?: keyof ChannelPermissions;
  notRestricted?: Restriction['restricts'][number];
}

const needs = {
  talk: { feature: 'webrtc_ptt', capabilities: ['ptt'], onChannel: 'can_speak', notRestricted: 'talk' },
  whisper: {
    feature: 'whisper',
    capabilities: ['whisper'],
    onChannel: 'can_whisper',
    notRestricted: 'talk',
  },
  sos: { feature: 'sos', capabilities: [], onChannel: 'can_send_sos' },
  write: {
    feature: 'channel_chat',
    capabilities: ['chat_channel', 'chat_send_text'],
    notRestricted: 'channel_chat',
  },
  writePrivately: {
    feature: 'private_chat',
    capabilities: ['chat_private', 'chat_send_text'],
    notRestricted: 'private_chat',
  },
  showTheirPlace: {
    feature: 'location_sharing',
    capabilities: ['location_share'],
    onChannel: 'can_view_map',
  },
} as const satisfies Record<string, Needs>;
