/*
 * Silences reading for a fixed time and shows when the silence ends. The buttons come from a table
 * of lengths, and the status line is worked out again at each render from the speech settings.
 */
import { clockTime } from '../../messages/whenItWasSent.ts';
import type { SpeechSettings } from '../../speech/SpeechSettings.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardButtons, CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useNow } from '../../ui/useNow.ts';
import { useSettings } from '../useSettings.ts';

/**
 * Lengths in milliseconds: 15 * 60_000 is 900,000. The null belongs to the button that clears the
 * mute.
 */
const mutes = [
  ['tts.mute15m', 15 * 60_000],
  ['tts.mute30m', 30 * 60_000],
  ['tts.mute1h', 60 * 60_000],
  ['tts.muteClear', null],
] as const;

export function QuietCard({ speech }: { speech: SpeechSettings }) {
  const settings = useSettings();
  // A mute ends by itself.
  useNow();
  // The stored end time is used only while the mute still holds, so one that has passed brings
  // back the general hint.
  const until = speech.isTemporarilyMuted ? speech.temporaryMuteUntil : null;
  return (
    <SettingsCard title={t('tts.quietTitle')}>
      <div role="status">
        <CardNote>{until ? t('tts.mutedUntil', { time: clockTime(until) }) : t('tts.quietHint')}</CardNote>
      </div>
      <CardButtons>
        {mutes.map(([key, length]) => (
          <Button key={key} kind="outlined" onClick={() => settings.change(speech.setTemporaryMute(length))}>
            {t(key)}
          </Button>
        ))}
      </CardButtons>
    </SettingsCard>
  );
}
