/*
 * Turns the server's channel list into typed models and back into the same key names. The list
 * reader hands each entry to the channel reader, which hands the rights to the permission reader;
 * a malformed channel at any level throws and fails the whole list. Optional fields get defaults
 * instead, and `toJson` leaves those defaults out, so that reading a written list gives an equal
 * one. `lastChannelList` reads the cached copy through the same code.
 */
import {
  jsonObject,
  optionalString,
  requiredInt,
  requiredMap,
  requiredString,
  unreadable,
} from '../../network/contractReaders.ts';
import { hasSafePathSegments } from './safePath.ts';

export interface CustomerChannelPermissionModel {
  readonly canListen: boolean;
  readonly canSpeak: boolean;
  readonly canSendSos: boolean;
  readonly canViewMap: boolean;
  readonly canWhisper: boolean;
  readonly recordingAllowed: boolean;
}

/**
 * Each right must be granted by a literal true. A missing key, 1 or 'true' reads as denied,
 * without an error.
 */
export const CustomerChannelPermissionModel = {
  fromJson(json: unknown): CustomerChannelPermissionModel {
    const permissions = jsonObject(json);
    return {
      canListen: permissions.can_listen === true,
      canSpeak: permissions.can_speak === true,
      canSendSos: permissions.can_send_sos === true,
      canViewMap: permissions.can_view_map === true,
      canWhisper: permissions.can_whisper === true,
      recordingAllowed: permissions.recording_allowed === true,
    };
  },

  // Denied rights are written too, as false. The six keys are the same words as in `rights`, by
  // which `replaceChannels` reads them and names its columns, so they have to change together.
  toJson: (permissions: CustomerChannelPermissionModel) => ({
    can_listen: permissions.canListen,
    can_speak: permissions.canSpeak,
    can_send_sos: permissions.canSendSos,
    can_view_map: permissions.canViewMap,
    can_whisper: permissions.canWhisper,
    recording_allowed: permissions.recordingAllowed,
  }),
};

export interface CustomerChannelModel {
  readonly channelId: string;
  readonly name: string;
  readonly permissions: CustomerChannelPermissionModel;
  readonly branchId: string | null;
  readonly departmentId: string | null;
  /**
   * Empty when the server gave none, unlike the two ids above, which are null then.
   */
  readonly icon: string;
  readonly colour: string;
}

export const CustomerChannelModel = {
  fromJson(json: unknown): CustomerChannelModel {
    const channel = jsonObject(json);
    return {
      channelId: requiredString(channel, 'channel_id'),
      name: requiredString(channel, 'name'),
      permissions: CustomerChannelPermissionModel.fromJson(requiredMap(channel, 'permissions')),
      branchId: optionalString(channel, 'branch_id'),
      departmentId: optionalString(channel, 'department_id'),
      icon: optionalString(channel, 'icon') ?? '',
      colour: optionalString(channel, 'colour') ?? '',
    };
  },

  // Spreading an empty string or false adds no key, which is how absent fields vanish. The ids are
  // compared with null, so an empty id would still be written, while an empty icon would not.
  toJson: (channel: CustomerChannelModel) => ({
    channel_id: channel.channelId,
    name: channel.name,
    ...(channel.icon && { icon: channel.icon }),
    ...(channel.colour && { colour: channel.colour }),
    ...(channel.branchId !== null && { branch_id: channel.branchId }),
    ...(channel.departmentId !== null && { department_id: channel.departmentId }),
    permissions: CustomerChannelPermissionModel.toJson(channel.permissions),
  }),
};

/** The channels of the account. Kept on the device in the form of `toJson`. */
export interface CustomerChannelListResponseModel {
  readonly channels: readonly CustomerChannelModel[];
  /**
   * One number for the whole list; `replaceChannels` copies it to every channel row of the answer.
   */
  readonly policyRevision: number;
  readonly approvedMapTileUrlTemplate: string | null;
}

export const CustomerChannelListResponseModel = {
  fromJson(json: unknown): CustomerChannelListResponseModel {
    const answer = jsonObject(json);
    // An empty list passes and means an account without channels. `unreadable` throws, so below
    // this line `channels` is known to be an array.
    if (!Array.isArray(answer.channels)) unreadable('channels must be a list.');
    // `CustomerChannelModel.fromJson` is passed to `map` without its object, so it must not come
    // to use `this`.
    return {
      channels: answer.channels.map(CustomerChannelModel.fromJson),
      policyRevision: requiredInt(answer, 'policy_revision'),
      approvedMapTileUrlTemplate: approvedMapTileUrlTemplate(
        optionalString(answer, 'approved_map_tile_url_template'),
      ),
    };
  },

  toJson: (list: CustomerChannelListResponseModel) => ({
    channels: list.channels.map(CustomerChannelModel.toJson),
    policy_revision: list.policyRevision,
    ...(list.approvedMapTileUrlTemplate !== null && {
      approved_map_tile_url_template: list.approvedMapTileUrlTemplate,
    }),
  }),
};

/** Tiles come from a server's own tile folder; any other template is dropped, and the map does without. */
function approvedMapTileUrlTemplate(template: string | null): string | null {
  // Only the placeholders {x}, {y} and {z} are filled, which gives an address like that of a real
  // tile: '/maps/tiles/{z}/{x}/{y}.png' becomes '/maps/tiles/0/0/0.png'. Null becomes an empty
  // text, which fails the checks below.
  const address = template?.replace(/\{[xyz]\}/g, '0') ?? '';
  // Read from the text itself: a parsed address has already resolved its dots.
  const path = /^[a-z][a-z\d+.-]*:\/\/[^/\\?#]+(\/[^?#]*)$/i.exec(address)?.[1] ?? '';
  // The three tests complement each other. With '?key=1' the pattern finds no path, so the prefix
  // test fails. '/maps/tiles/../0/0/0' has the right prefix, and only the check of its segments
  // refuses it.
  const isSafe = URL.canParse(address) && path.startsWith('/maps/tiles/') && hasSafePathSegments(path);
  // Returns the template as the server sent it, placeholders included, not the filled address that
  // was tested.
  return isSafe ? template : null;
}
