/*
 * Draws the page of one call and fits its layout to the stage, to whether it is a group call, and
 * to the room on the device. The stage and the other changing facts come from `useCallSituation`;
 * the functions of `callInWords` turn them into the title, the status and the lines on microphone
 * and network. Nothing here moves the call on: the flow goes down to the controls, and leaving
 * goes out through `onStepOut`. While the call rings or is being answered, the incoming controls
 * show; in the other stages the active ones do.
 */
import type { CSSProperties } from 'react';
import StepOutIcon from '~icons/material-symbols/keyboard-arrow-down-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useBackStop } from '../../ui/pages/thisPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useFewToasts } from '../../ui/toasts/useFewToasts.ts';
import { useValue } from '../../ui/useValue.ts';
import type { CallFlow } from '../CallFlow.ts';
import { OneVoicePath } from '../OneVoicePath.ts';
import { CallVoiceSession } from '../voice/CallVoiceSession.ts';
import { ActiveControls, IncomingControls } from './CallControls.tsx';
import { CallFace } from './CallFace.tsx';
import { CallPalette } from './CallPalette.ts';
import { CallParticipantList } from './CallParticipantList.tsx';
import { CallQualityBars } from './CallQualityBars.tsx';
import styles from './CallScreen.module.css';
import { callStatus, callTitle, microphoneLine, networkLine } from './callInWords.ts';
import { LeavingTheChannelNotice } from './LeavingTheChannelNotice.tsx';
import { StatusChip } from './StatusChip.tsx';
import { useCallSituation } from './useCallSituation.ts';

/** From these heights on, a large face has room for its rings. */
const tall = { usually: 620, withASlide: 680, withAListAndASlide: 780 };
/**
 * Keyed by `size`. A crowded screen of regular size takes `smallRadius` instead of 46.
 */
const faceRadius = { watch: 30, regular: 46, tall: 64 };
/** On a small phone, so that also above a list and a slide the rings are whole. */
const smallRadius = 34;

/** One call, from the first ring to the end. `CallPage` opens it. */
export function CallScreen({ flow, onStepOut }: { flow: CallFlow; onStepOut: () => void }) {
  useLockSafeScreen();
  const overTheFace = useFewToasts();
  const { isWatch, height, textScale } = useResponsive();
  const now = useCallSituation(flow);
  const link = useValue(CallVoiceSession.instance.link);
  // A function, not a value, so `mayBeLeft` is read when it is called and not fixed at this
  // render.
  useBackStop(() => !flow.mayBeLeft);

  const { call, stage } = now;
  const title = callTitle(call);
  // The stylesheet gets the length of the title as a custom property. `CSSProperties` knows no
  // such names, hence the cast where it is used.
  const letters: Record<`--${string}`, number> = { '--letters': title.length };
  const isUp = stage === 'up';
  // An answer under way still counts, so the incoming controls stay mounted until the stage moves
  // on. An outgoing call that is being placed does not count: it has the active controls from the
  // start.
  const ringsHere = stage === 'ringing' || stage === 'answering';
  const isCrowded = ringsHere && call.isGroup;
  // The crowded case has to be asked first, since a crowded screen also rings and would otherwise
  // pass for one with just a slide.
  const room = isCrowded ? 'withAListAndASlide' : ringsHere ? 'withASlide' : 'usually';
  // Larger text uses up height, so the height is measured in units of it: 700 at a text scale of
  // 1.25 counts as 560 and stays regular, while 700 at scale 1 is above 620 and tall.
  const isTall = height / textScale > tall[room];
  const size = isWatch ? 'watch' : isTall ? 'tall' : 'regular';
  const status = callStatus(now);
  const notHeard = microphoneLine(now);
  return (
    <main className={CallPalette.page} aria-label={title} data-testid="call-screen">
      <div className={styles.column} data-size={size}>
        <div className={styles.about}>
          {!isWatch && (
            <div className={styles.top}>
              {isUp && (
                <IconButton
                  label={t('call.stepOut')}
                  icon={<StepOutIcon />}
                  data-testid="call-step-out"
                  onClick={onStepOut}
                />
              )}
            </div>
          )}
          <div className={styles.above} />
          <div ref={overTheFace} className={styles.face}>
            <CallFace
              call={call}
              radius={isCrowded && size === 'regular' ? smallRadius : faceRadius[size]}
              halo={isWatch || flow.mayBeLeft ? null : flow.incoming ? 'incoming' : 'outgoing'}
            />
          </div>
          <h1 className={styles.name} style={letters as CSSProperties} dir="auto">
            {title}
          </h1>
          <StatusChip {...status} compact={isWatch} />
          {ringsHere && OneVoicePath.instance.isOnAChannel && (
            <LeavingTheChannelNotice channel={OneVoicePath.instance.channelName} compact={isWatch} />
          )}
          {notHeard && (
            <p className={styles.notHeard} role="alert" data-testid="call-microphone-missing">
              {notHeard}
            </p>
          )}
          {/* From the start, so that the name stays where it is when the other side answers. */}
          {!ringsHere && !isWatch && (
            <>
              <div className={styles.quality}>
                {status.mood === 'live' && <CallQualityBars quality={link.quality} />}
              </div>
              <p className={styles.network} data-testid="call-network-line">
                {networkLine(now)}
              </p>
            </>
          )}
          {call.isGroup && !isWatch && height > 520 && (
            <div className={styles.members}>
              <CallParticipantList participants={call.participants} maxHeight={size === 'tall' ? 260 : 150} />
            </div>
          )}
          <div className={styles.below} />
        </div>
        {ringsHere ? <IncomingControls flow={flow} /> : <ActiveControls flow={flow} />}
      </div>
    </main>
  );
}
