export interface ChannelRecords {
  channels: Channel[];
}

declare module '../organisation/records.ts' {
  interface Organisation extends ChannelRecords {}
}

export interface Channel {
  id: string;
  name: string;
  panelCode: string;
  /** Ids of the people who find it in their list. */
  members: number[];
  permissions: ChannelPermissions;
}

export interface ChannelPermissions {
  can_listen: boolean;
  can_speak: boolean;
  can_send_sos: boolean;
  can_view_map: boolean;
  can_whisper: boolean;
  recording_allowed: boolean;
}
