import { useEffect, useReducer } from 'react';
import SilentIcon from '~icons/material-symbols/volume-off-rounded';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { AudioControlSheet, routeIcons } from '../AudioControlSheet.tsx';
import type { CircleIconButtonProps } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';

/** The button that opens the audio sheet. It shows where the sound goes, and that it is cut while it is. */
export function useAudioOutput(): { isCut: boolean; button: CircleIconButtonProps } {
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const following = AudioRouteController.instance.changes.subscribe(lookAgain);
    return () => following.unsubscribe();
  }, []);

  const { route, speakerOutputMuted: isCut } = AudioRouteController.instance;
  const Icon = isCut ? SilentIcon : routeIcons[route];
  return {
    isCut,
    button: {
      label: t('audio.title'),
      icon: <Icon />,
      ...(isCut && { color: PttControlStyle.danger, iconColor: '#ffffff' }),
      onTap: openAudioSheet,
    },
  };
}

function openAudioSheet(): void {
  const audio = AudioRouteController.instance;
  void showAdaptiveModal(
    () => (
      <AudioControlSheet
        speakerCut={audio.speakerOutputMuted}
        onSpeakerCutChanged={(cut) => void audio.setSpeakerOutputMuted(cut)}
      />
    ),
    { maxWidth: 420 },
  );
}
