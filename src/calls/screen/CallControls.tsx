/*
 * Draws the buttons under a call: one set while it rings for this person, another while it is
 * going on. The buttons hold no state of the call themselves. They read the flow, the shared mute
 * state and the audio route, and hand each press back to the flow or to a sheet, so what they show
 * changes when those sources do.
 */
import AnswerIcon from '~icons/material-symbols/call';
import HangUpIcon from '~icons/material-symbols/call-end';
import ReasonIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import MutedIcon from '~icons/material-symbols/mic-off-rounded';
import MicrophoneIcon from '~icons/material-symbols/mic-rounded';
import SilentIcon from '~icons/material-symbols/volume-off-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { routeIcons } from '../../voice/AudioControlSheet.tsx';
import { openAudioSheet } from '../../voice/openAudioSheet.tsx';
import { useAudioRoute } from '../../voice/useAudioRoute.ts';
import type { CallFlow } from '../CallFlow.ts';
import { OngoingCall } from '../OngoingCall.ts';
import styles from './CallControls.module.css';
import { callQuestions } from './callQuestions.tsx';
import { RoundButton } from './RoundButton.tsx';
import { SlideToAnswer } from './SlideToAnswer.tsx';

export function IncomingControls({ flow }: { flow: CallFlow }) {
  const { isWatch, width } = useResponsive();
  // Answering is possible in this one stage, so the control goes dead as soon as the flow moves
  // on. Declining doesn't depend on it.
  const mayAnswer = useValue(flow.state).stage === 'ringing';
  const rejectWithAReason = async () => {
    // The call is declined after the question has returned a reason. Without one nothing is sent,
    // and the call is left as it was.
    const reason = await callQuestions.whyNot();
    if (reason) await flow.hangUp(reason);
  };
  // A narrow screen gets the slide, a wide one or a watch the plain button: at 390 pixels one
  // slides, at 600 one presses. A watch also goes without the button for a reason.
  return (
    <>
      <div className={styles.row}>
        <RoundButton
          colour="danger"
          icon={<HangUpIcon />}
          label={t('call.decline')}
          hint={t('call.declineHint')}
          onPress={() => flow.hangUp()}
        />
        {width < 600 && !isWatch ? (
          <SlideToAnswer enabled={mayAnswer} onAnswer={() => flow.answer()} />
        ) : (
          <RoundButton
            colour="positive"
            icon={<AnswerIcon />}
            label={t('call.answer')}
            hint={t('call.answerHint')}
            disabled={!mayAnswer}
            onPress={() => flow.answer()}
          />
        )}
      </div>
      {!isWatch && (
        <Button
          kind="text"
          className={styles.sayWhy}
          icon={<ReasonIcon />}
          data-testid="decline-with-a-reason"
          onClick={rejectWithAReason}
        >
          {t('call.declineAndSayWhy')}
        </Button>
      )}
    </>
  );
}

export function ActiveControls({ flow }: { flow: CallFlow }) {
  // Read from the ongoing call and not kept here, so a change made elsewhere shows on this button
  // too.
  const muted = useValue(OngoingCall.instance.muted);
  // A cut speaker goes before the route in icon, colour, label and toggle. With the route on the
  // speaker the button is positive and toggled, but once the sound is cut it turns grey and
  // untoggled. The earpiece is the neutral, untoggled case. A press opens the sheet and doesn't
  // switch the route itself.
  const { route, speakerOutputMuted: isCut } = useAudioRoute();
  const RouteIcon = isCut ? SilentIcon : routeIcons[route];
  return (
    <div className={styles.row}>
      <RoundButton
        colour="danger"
        icon={<HangUpIcon />}
        label={t('call.end')}
        hint={t('call.hangUp')}
        disabled={flow.isOver}
        onPress={() => flow.hangUp()}
      />
      <RoundButton
        colour={muted ? 'grey' : 'neutral'}
        icon={muted ? <MutedIcon /> : <MicrophoneIcon />}
        label={t(muted ? 'call.muted' : 'call.mute')}
        hint={t(muted ? 'call.mutedHint' : 'call.muteHint')}
        toggled={muted}
        onPress={() => flow.toggleMute()}
      />
      <RoundButton
        colour={isCut ? 'grey' : route === 'earpiece' ? 'neutral' : 'positive'}
        icon={<RouteIcon />}
        label={t(isCut ? 'call.soundIsCut' : `call.route.${route}`)}
        hint={t('call.routeHint')}
        toggled={!isCut && route !== 'earpiece'}
        testId="call-audio-route"
        onPress={() => openAudioSheet(lockSafePopup)}
      />
    </div>
  );
}
