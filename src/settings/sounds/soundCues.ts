/*
 * Lists the sound switches under their headings, in the order in which the page draws them. The
 * organisation's two words are trimmed and put in lower case, and they go into the subtitles
 * alone: " Crew " gives "In your crew", while the title stays "New team message". `sounds` and
 * `connection_warnings` are left out because the page places them itself. A switch added to
 * `soundSwitches` does not appear until it is entered here, and the type checker does not ask for
 * it.
 */
import type { SoundSwitch } from '../soundSwitches.ts';

/**
 * The key is typed, so a misspelt switch does not compile.
 */
type Cue = readonly [key: SoundSwitch, title: string, subtitle: string];

/** The sounds that have a switch each, by group. The two words are what the organisation calls its team and branch. */
export const soundCues = (team: string, branch: string): Record<string, readonly Cue[]> => ({
  Calls: [
    ['sound_incoming_call', 'Incoming call', 'Ring while a call is coming in'],
    ['sound_call_ringback', 'Calling out', 'Beep while you wait for them to answer'],
    ['sound_call_connected', 'Call connected', 'A short tone the moment the line opens'],
  ],
  Messages: [
    ['sound_message_private', 'New private message', 'Sent to you alone'],
    ['sound_message_channel', 'New channel message', 'In the channel you are on'],
    ['sound_message_team', 'New team message', `In your ${team.trim().toLowerCase()}`],
    ['sound_message_branch', 'New branch message', `Across the whole ${branch.trim().toLowerCase()}`],
    ['sound_sent', 'Message sent', 'When your own message goes out'],
  ],
  Talking: [
    ['sound_ptt_hold', 'Press to talk', 'When you press to talk'],
    ['sound_ptt_release', 'Release to talk', 'When you let go'],
    ['sound_whisper', 'Someone whispers to you', 'When somebody speaks to you alone'],
    ['sound_hand_raised', 'Someone raises their hand', 'When somebody asks to be heard'],
  ],
  Channel: [
    ['sound_channel_change', 'Channel change', 'When you switch channel'],
    ['sound_dial_tick', 'Channel tuner click', 'While you turn the tuner'],
    ['sound_channel_presence', 'Someone joins or leaves', 'When the people on your channel change'],
  ],
  Alerts: [
    ['sound_notification', 'Incoming alert', 'Notices and app alerts'],
    ['sound_sos_alert', 'SOS alert', 'When an SOS is sent'],
  ],
});
