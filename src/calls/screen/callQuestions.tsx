/*
 * Asks the questions around placing, starting, answering and declining a call, and hands the
 * answer back as a promise; acting on it is left to whoever asked. The yes-or-no ones go through
 * `askQuestion`, while `whyNot` opens a sheet or dialog to choose from. Where a channel would have
 * to be left, `OneVoicePath` gives the usual sentence, and `WhatLeavingEndsNow` gets it together
 * with the channel's name.
 */
import { distinctUntilChanged, map, merge, skip, takeUntil } from 'rxjs';
import CallIcon from '~icons/material-symbols/call';
import GroupIcon from '~icons/material-symbols/groups-rounded';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { sayToWhoeverDoesNotLook } from '../../channel/sayOutLoud.ts';
import { getIt } from '../../services.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { OneVoicePath } from '../OneVoicePath.ts';
import { WhatLeavingEndsNow } from '../WhatLeavingEndsNow.tsx';
import { whatLeavingEnds } from '../whatLeavingEnds.ts';
import { DeclineReasons } from './DeclineReasons.tsx';

/** What a person is asked around a call. Closing a question counts as no. */
export const callQuestions = {
  place: (name: string, takesNoneOnAChannel: boolean) =>
    askQuestion({
      title: t('call.place.title', { name }),
      body: t('call.place.body'),
      notes: takesNoneOnAChannel ? [t('call.place.notOnAChannel', { name })] : [],
      no: { label: t('call.cancel') },
      yes: { label: t('call.place.yes'), icon: <CallIcon /> },
    }),

  startGroup: (count: number) =>
    askQuestion({
      title: t('call.start.title', { count }),
      body: t('call.start.body'),
      no: { label: t('call.cancel') },
      yes: { label: t('call.start.yes'), icon: <GroupIcon /> },
    }),

  leaveToCall: (channel: string) =>
    askQuestion({
      title: t('call.oneAtATime'),
      body: (
        <WhatLeavingEndsNow channel={channel} usually={OneVoicePath.callWhileOnAChannelQuestion(channel)} />
      ),
      no: { label: t('call.stay'), key: 'keep-the-channel' },
      yes: { label: t('call.leaveAndCall'), key: 'leave-and-call' },
    }),

  // Shows the question and speaks its text as well. Both the body and the spoken words start from
  // the same `usually`, so that they agree.
  leaveToAnswer(channel: string): Promise<boolean> {
    const usually = OneVoicePath.answerWhileOnAChannelQuestion(channel);
    const answer = askQuestion({
      ...lockSafePopup,
      title: t('call.oneAtATime'),
      body: <WhatLeavingEndsNow channel={channel} usually={usually} />,
      no: { label: t('call.stay'), key: 'stay-on-the-channel' },
      yes: { label: t('call.take'), key: 'take-the-call' },
    });
    // "Answer" on a notification may be pressed on a watch, with the phone in a pocket.
    const words = getIt.get(SocketBloc).changes.pipe(
      map(() => whatLeavingEnds(channel, usually)),
      distinctUntilChanged(),
    );
    // The promise itself ends this subscription, so nothing new is spoken after an answer. Speech
    // under way stops at the answer or at the next different text. `words` is subscribed to a
    // second time for that, and `skip(1)` passes over the first text which that subscription gets.
    words.pipe(takeUntil(answer)).subscribe((now) => {
      void sayToWhoeverDoesNotLook(now, { until: merge(answer, words.pipe(skip(1))) });
    });
    return answer;
  },

  whyNot(): Promise<string | undefined> {
    const voice = OneVoicePath.instance;
    // Off a channel the name is passed as an empty string.
    const reasons = OneVoicePath.whyNotACallRightNow(voice.isOnAChannel ? voice.channelName : '');
    return showSheetOrDialog<string>((close) => <DeclineReasons reasons={reasons} onChoose={close} />, {
      ...lockSafePopup,
      showDragHandle: true,
    });
  },
};
