import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { useAudioRoute } from '../../voice/useAudioRoute.ts';
import tones from '../tones.module.css';

/** Says where the voices are heard right now, and what the person speaks into. */
export function HeardLine({ isJoined }: { isJoined: boolean }) {
  useAudioRoute();
  const { isInCall, listensOverMedia, headsetMicInUse } = AudioRouteController.instance;
  const onTheAir = listensOverMedia ? 'media' : headsetMicInUse ? 'headsetMic' : 'phone';
  return (
    <p className={tones.muted} data-testid="headset-check-heard">
      {t(`livedebug.heard.${isJoined || isInCall ? onTheAir : 'none'}`)}
    </p>
  );
}
