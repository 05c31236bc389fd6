/*
 * Lists messages that were not read out, and lets the person hear one or clear the list. The
 * entries belong to the speech service, and the card redraws when the list announces a change.
 * Playing an entry goes through the service's normal speak call, and its outcome decides whether
 * the entry is forgotten.
 */
import OrderIcon from '~icons/material-symbols/receipt-long-outline-rounded';
import SilentIcon from '~icons/material-symbols/voice-over-off-outline-rounded';
import SpeakerIcon from '~icons/material-symbols/volume-up-outline-rounded';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { type NotReadAloud, NotReadAloudList } from '../../speech/NotReadAloudList.ts';
import type { TtsService } from '../../speech/TtsService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './readAloud.module.css';

/**
 * A limit on what is drawn, not on what is kept: with seven entries the first five show, and the
 * sixth moves up once one of those is forgotten.
 */
const mostShown = 5;

export function NotReadAloudCard({ tts }: { tts: TtsService }) {
  // The value itself is not needed, only the redraw. It has to stay above the early return,
  // because React needs the same hooks in the same order at each render.
  useValue(NotReadAloudList.changes);
  const list = tts.notReadAloud;
  const entries = list.entries.slice(0, mostShown);
  if (entries.length === 0) return null;
  const readOut = async ({ key, text, language }: NotReadAloud) => {
    const outcome = await tts.speak(text, { language, evenWithReadingOff: true });
    // Any other outcome leaves the entry in place, so it can be played again. Forgetting it before
    // speaking would lose a message whose reading failed or was interrupted.
    if (outcome === 'finished') await list.forget(key);
  };
  return (
    <SettingsCard title={t('tts.notReadTitle')} testId="tts-not-read-aloud">
      <CardNote>{t('tts.notReadHint')}</CardNote>
      {entries.map((entry) => (
        <div key={entry.key} className={styles.row}>
          {entry.order ? (
            <OrderIcon aria-hidden="true" color="var(--error)" />
          ) : (
            <SilentIcon aria-hidden="true" color="var(--text-secondary)" />
          )}
          <div>
            <p className={styles.twoLines} dir={chatTextDirection(entry.text)}>
              {entry.text}
            </p>
            {entry.order && <CardNote>{t('tts.notReadOrder')}</CardNote>}
          </div>
          <IconButton label={t('tts.notReadPlay')} icon={<SpeakerIcon />} onClick={() => readOut(entry)} />
        </div>
      ))}
      <Button kind="text" onClick={() => list.forget()}>
        {t('tts.notReadClear')}
      </Button>
    </SettingsCard>
  );
}
