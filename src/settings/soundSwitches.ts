/** Every switch for a sound, with the older or wider one that it follows until it is first moved. */
export const soundSwitches = {
  sounds: null,
  sound_incoming_call: null,
  sound_call_ringback: null,
  sound_call_connected: null,
  sound_message_private: 'sound_message',
  sound_message_channel: 'sound_message',
  sound_message_team: 'sound_message',
  sound_message_branch: 'sound_message',
  sound_sent: null,
  sound_ptt_hold: null,
  sound_ptt_release: null,
  sound_whisper: null,
  sound_hand_raised: 'sound_notification',
  sound_channel_change: null,
  sound_dial_tick: 'sound_channel_change',
  sound_channel_presence: null,
  sound_notification: null,
  sound_sos_alert: null,
  connection_warnings: null,
} as const;

export type SoundSwitch = keyof typeof soundSwitches;
