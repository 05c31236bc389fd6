/*
 * Gathers the state of a call into one `CallSituation`, from the flow, the voice session, the
 * microphone's readiness and the talk time.
 */
import { MicrophoneReadiness } from '../../account/permissions/MicrophoneReadiness.ts';
import { useValue } from '../../ui/useValue.ts';
import type { CallFlow } from '../CallFlow.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallVoiceSession } from '../voice/CallVoiceSession.ts';
import type { CallSituation } from './callInWords.ts';
import { useTalkTime } from './useTalkTime.ts';

export function useCallSituation(flow: CallFlow): CallSituation {
  const voice = CallVoiceSession.instance;
  // These reads are hooks and must run in the same order on every render, so none may stand behind
  // a condition or an early return.
  const { call, stage, isOutOfTouch } = useValue(flow.state);
  return {
    call,
    stage,
    isOutOfTouch,
    link: useValue(voice.link).state,
    reading: useValue(voice.linkReading),
    elapsed: useTalkTime(),
    muted: useValue(OngoingCall.instance.muted),
    missedWhileLocked: useValue(MicrophoneReadiness.missedWhileLocked),
    voiceWay: useValue(voice.voiceWay),
    theirVoiceIsHere: useValue(voice.theirVoiceIsHere),
  };
}
