/*
 * Renders a round button whose icon follows the audio route and which opens the sheet of audio
 * controls. The controller is one shared object that React doesn't watch, so the button subscribes
 * to its changes, renders again on each and reads the route and the mute afresh.
 */
import { useEffect, useReducer } from 'react';
import SilentIcon from '~icons/material-symbols/volume-off-rounded';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { AudioControlSheet, routeIcons } from '../AudioControlSheet.tsx';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';

/** Shows where the sound goes, and that it is cut while it is. */
export function AudioButton() {
  // The count is never read. It grows because React skips a render when the state stays the same.
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const following = AudioRouteController.instance.changes.subscribe(lookAgain);
    return () => following.unsubscribe();
  }, []);

  const audio = AudioRouteController.instance;
  const { route, speakerOutputMuted: isCut } = audio;
  // The cut wins over the route, whose icon is then not shown.
  const Icon = isCut ? SilentIcon : routeIcons[route];
  const open = () =>
    showAdaptiveModal(
      () => (
        <AudioControlSheet
          speakerCut={isCut}
          onSpeakerCutChanged={(cut) => void audio.setSpeakerOutputMuted(cut)}
        />
      ),
      { maxWidth: 420 },
    );
  return (
    <CircleIconButton
      label={t('audio.title')}
      icon={<Icon />}
      {...(isCut && { color: PttControlStyle.danger, iconColor: '#ffffff' })}
      onTap={() => void open()}
    />
  );
}
