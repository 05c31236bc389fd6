import SilentIcon from '~icons/material-symbols/volume-off-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { routeIcons } from '../../voice/AudioControlSheet.tsx';
import { openAudioSheet } from '../../voice/openAudioSheet.tsx';
import { useAudioRoute } from '../../voice/useAudioRoute.ts';
import type { CircleIconButtonProps } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';

/** The button that opens the audio sheet. It shows where the sound goes, and that it is cut while it is. */
export function useAudioOutput(): { isCut: boolean; button: CircleIconButtonProps } {
  const { route, speakerOutputMuted: isCut } = useAudioRoute();
  const Icon = isCut ? SilentIcon : routeIcons[route];
  return {
    isCut,
    button: {
      label: t('audio.title'),
      icon: <Icon />,
      ...(isCut && { color: PttControlStyle.danger, iconColor: '#ffffff' }),
      onTap: () => openAudioSheet(),
    },
  };
}
