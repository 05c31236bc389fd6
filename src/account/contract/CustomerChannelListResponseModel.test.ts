/*
 * Checks how the account's channel list is read from the server's JSON and written back. One valid
 * list serves as the base, and the cases replace single keys of it. Faults in the list itself must
 * throw, whereas a map tile template that is not approved must only turn into null and leave the
 * channels readable.
 */
import { describe, expect, it } from 'vitest';
import { CustomerChannelListResponseModel } from './CustomerChannelListResponseModel.ts';

const tiles = 'https://maps.harbour.example/maps/tiles/{z}/{x}/{y}.png';
/**
 * The first channel has the bare minimum, to show the defaults, and its `can_speak: 1` is truthy
 * without being true. The second has the optional fields.
 */
const list = {
  channels: [
    { channel_id: 'c1', name: 'Dock 4', permissions: { can_listen: true, can_speak: 1 } },
    { channel_id: 'c2', name: 'Gate', icon: 'gate', colour: '#fff', branch_id: 3, permissions: {} },
  ],
  policy_revision: 8,
  approved_map_tile_url_template: tiles,
};

describe('CustomerChannelListResponseModel', () => {
  it('reads back unchanged what it wrote, and writes nothing that was not there', () => {
    const read = CustomerChannelListResponseModel.fromJson(list);
    expect(read.channels[0]).toMatchObject({
      name: 'Dock 4',
      icon: '',
      branchId: null,
      permissions: { canListen: true, canSpeak: false },
    });
    const stored = CustomerChannelListResponseModel.toJson(read);
    // Pins what is left out: the empty icon and colour and the null ids of the first channel must
    // not appear as keys.
    expect(Object.keys(stored.channels[0] ?? {})).toEqual(['channel_id', 'name', 'permissions']);
    expect(CustomerChannelListResponseModel.fromJson(JSON.parse(JSON.stringify(stored)))).toEqual(read);
  });

  // A null counts as missing for `policy_revision`, and a channel without `permissions` is an
  // error, not a channel without rights.
  it.each([
    ['channels must be a list.', { channels: {} }],
    ['An object was expected.', { channels: ['Dock 4'] }],
    ['permissions must be an object.', { channels: [{ channel_id: 'c1', name: 'Dock 4' }] }],
    ['policy_revision is required.', { policy_revision: null }],
  ])('fails with "%s"', (message, change) => {
    expect(() => CustomerChannelListResponseModel.fromJson({ ...list, ...change })).toThrow(message);
  });

  // The address with three slashes matters because a URL parser would take 'maps' for its host, so
  // parsing alone would not reveal that the host is missing.
  it.each([
    [tiles, true],
    [`${tiles}?key=1`, false],
    ['https://maps.harbour.example/other/{z}/{x}/{y}', false],
    ['https://maps.harbour.example/maps/tiles/../{z}/{x}/{y}', false],
    ['https:///maps/tiles/{z}/{x}/{y}', false],
    ['/maps/tiles/{z}/{x}/{y}', false],
  ])('approves the map tiles %s: %s', (template, approved) => {
    const read = CustomerChannelListResponseModel.fromJson({
      ...list,
      approved_map_tile_url_template: template,
    });
    expect(read.approvedMapTileUrlTemplate).toBe(approved ? template : null);
  });
});
