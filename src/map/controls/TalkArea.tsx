/*
 * Puts a talk button on the map while a channel is joined, and otherwise a note that asks to join
 * one. The channel link decides between the two, so losing the link unmounts the button, which
 * closes its model, and joining again builds a new one.
 */
import { useEffect, useState } from 'react';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { SoundRecordingButton } from '../../talk/button/SoundRecordingButton.tsx';
import { JoinAChannelFirst } from '../../talk/elements/JoinAChannelFirst.tsx';
import { TalkButtonModel } from '../../talk/TalkButtonModel.ts';
import { TuningState } from '../../talk/tuning/TuningState.ts';
import { tuningOf } from '../../talk/tuning/tuningOf.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './TalkArea.module.css';

/** Talking without leaving the map, by the talk screen's own rules. */
export function TalkArea() {
  const link = useValue(getIt.get(SocketBloc).channelLink);
  if (TuningState.isJoined({ link })) return <TalkButton />;
  return (
    <div className={styles.note}>
      <JoinAChannelFirst compact busy={link === 'connecting'} />
    </div>
  );
}

function TalkButton() {
  const talkButton = useTalkButtonModel();
  const button = useValue(talkButton.button);
  // The backdrop is 20 pixels wider than the pressable circle, whatever diameter the layout gives
  // that.
  const backdrop = SoundRecordingButton.pressableDiameter(useResponsive()) + 20;
  return (
    <div className={styles.backdrop} style={{ width: backdrop, height: backdrop }}>
      <SoundRecordingButton {...button} howMuchRoom="aCornerOfAMap" {...talkButton.press} />
    </div>
  );
}

function useTalkButtonModel(): TalkButtonModel {
  // The function form builds the model once per mount, not on each render. The account's tuning is
  // therefore read at that moment, and a later change of `AccountVisit.current` does not rebuild
  // the model.
  const [talkButton] = useState(
    () =>
      new TalkButtonModel({
        store: prefs(),
        tuning: tuningOf(AccountVisit.current.value),
        session: getIt.get(SocketBloc),
        participants: getIt.get(ParticipantsBloc),
        myLink: getIt.get(SocketRepository).myLink,
      }),
  );
  // Opened only once mounted, and closed on unmount, so that a render alone starts nothing.
  useEffect(() => {
    talkButton.open();
    return () => talkButton.close();
  }, [talkButton]);
  return talkButton;
}
