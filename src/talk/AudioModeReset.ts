import { audioModeChannel } from '../host/channels/audioModeChannel.ts';

/** Gives the phone its usual sound back, whatever a channel or a call has left behind. Never fails. */
export const AudioModeReset = { reset: audioModeChannel.reset };
