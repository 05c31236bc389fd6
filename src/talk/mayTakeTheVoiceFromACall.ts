import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { OneVoicePath } from '../calls/OneVoicePath.ts';
import { OngoingCall } from '../calls/OngoingCall.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { channelQuestions } from './channelQuestions.tsx';

/** Nobody is in a call and on a channel at the same time. Ends the call, if they want that. */
export async function mayTakeTheVoiceFromACall(
  channel: string,
  { endTheCall }: Pick<typeof channelQuestions, 'endTheCall'>,
): Promise<boolean> {
  if (ActiveCallGuard.instance.canStartCall) return true;
  if (!(await endTheCall(channel || t('ptt.aChannel')))) return false;
  OneVoicePath.instance.forgetTheChannelLeft();
  // The server may take its time to hear of it. The voice is free at once.
  void OngoingCall.instance.hangUp();
  return true;
}
