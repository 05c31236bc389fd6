/*
 * Shows the sheet for the sound in a modal and passes its switch on to the shared
 * `AudioRouteController`.
 */
import { type ModalOptions, showAdaptiveModal } from '../ui/layout/modals.ts';
import { AudioControlSheet } from './AudioControlSheet.tsx';
import { AudioRouteController } from './AudioRouteController.ts';

export function openAudioSheet(options: Pick<ModalOptions, 'routeName'> = {}): void {
  const audio = AudioRouteController.instance;
  // Not waited for: the caller goes on at once.
  void showAdaptiveModal(
    () => (
      <AudioControlSheet
        speakerCut={audio.speakerOutputMuted}
        onSpeakerCutChanged={(cut) => void audio.setSpeakerOutputMuted(cut)}
      />
    ),
    { maxWidth: 420, ...options },
  );
}
