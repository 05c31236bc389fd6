/*
 * Builds the channels that a new server begins with, one set for the harbour and another for the
 * mountains. Members are picked from the starting people and stored as ids, so somebody who
 * changes team later is not moved by anything here.
 */
import type { Basics, Person } from '../organisation/records.ts';
import type { Workplace } from '../Subject.ts';
import type { Channel, ChannelPermissions, ChannelRecords } from './records.ts';

export function startingChannels({ people }: Basics, workplace: Workplace): ChannelRecords {
  return { channels: workplace === 'harbour' ? inTheHarbour(people) : inTheMountains(people) };
}

function inTheMountains(people: Person[]): Channel[] {
  const everybody = people.filter((one) => one.panelCode === 'TARNFELL' && one.approval === 'approved');
  // The control room is put into each team's channel whatever team its people have, so that it is
  // found beside Valley, Summit and Medics alike.
  const team = (name: string) =>
    people.filter((one) => one.team?.name === name || one.role === 'Control room');
  return [
    channel('11', 'All stations', everybody, { recording_allowed: true }),
    channel('12', 'Valley team', team('Valley')),
    channel('13', 'Summit team', team('Summit')),
    channel('14', 'Medics', team('Medics'), { can_whisper: false }),
    channel('15', 'Weather and roads', everybody, {
      can_speak: false,
      can_send_sos: false,
      can_view_map: false,
      can_whisper: false,
    }),
    channel('16', 'Visitor centre', everybody, {
      can_send_sos: false,
      can_view_map: false,
      can_whisper: false,
    }),
    channel(
      '21',
      'Lake patrol',
      people.filter((one) => one.panelCode === 'LAKESIDE'),
    ),
  ];
}

function inTheHarbour(people: Person[]): Channel[] {
  // Pilots leaves out the first person of the list, so the order of the starting people matters
  // here.
  return [
    channel('51', 'Quayside', people),
    channel('52', 'Pilots', people.slice(1), { can_whisper: false }),
  ];
}

function channel(
  id: string,
  name: string,
  members: Person[],
  permissions: Partial<ChannelPermissions> = {},
): Channel {
  // The given permissions are spread last and so win over the defaults, which allow everything but
  // recording. The branch code comes from the first member, and is empty when there is none.
  return {
    id,
    name,
    panelCode: members[0]?.panelCode ?? '',
    members: members.map((one) => one.id),
    permissions: {
      can_listen: true,
      can_speak: true,
      can_send_sos: true,
      can_view_map: true,
      can_whisper: true,
      recording_allowed: false,
      ...permissions,
    },
  };
}
