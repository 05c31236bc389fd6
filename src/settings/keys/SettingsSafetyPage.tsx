/*
 * Sets the length of the SOS countdown and explains how the call for help works. Typed text is
 * held apart from the stored value: an entry without an error is stored while typing, and leaving
 * off stores whatever was typed once it has been settled. After that the field shows the stored
 * seconds again.
 */
import { useState } from 'react';
import { SosCountdownStore } from '../../channel/sos/SosCountdownStore.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { Card } from '../../ui/controls/Card.tsx';
import { CompactNumberField } from '../../ui/settingsKit/CompactNumberField.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useSettings } from '../useSettings.ts';
import styles from './keyPages.module.css';
import { sosTimer } from './sosTimer.ts';

/**
 * Each name stands for two texts, so 'whatItIs' gives the heading 'sos.whatItIsTitle' and the body
 * 'sos.whatItIs'. The second card depends on the host.
 */
const explanations = ['whatItIs', inAndroidHost ? 'stillWorks' : 'keepOpen'] as const;

export function SettingsSafetyPage() {
  const settings = useSettings();
  /** Null while nobody is typing. */
  const [typed, setTyped] = useState<string | null>(null);
  // The stored value is not checked, so no error can show before somebody types.
  const error = typed === null ? null : sosTimer.errorOf(typed);
  const store = (text: string) =>
    settings.change(settings.store.setStringValue('sos_timer', sosTimer.settle(text)));

  function onSosChanged(text: string): void {
    // Kept even when it is wrong or empty. The field falls back to the stored number only on null,
    // so clearing it does not make the old number jump back in.
    setTyped(text);
    if (sosTimer.errorOf(text) === null) void store(text);
  }

  function onSosEditingComplete(): void {
    // Leaving the field without typing writes nothing. Text with an error, which was held back
    // during typing, is stored here in its settled form.
    if (typed !== null) void store(typed);
    setTyped(null);
  }

  return (
    <SettingsScaffold title={t('settings.safety')}>
      <SettingsList>
        <Card className={styles.group}>
          <div className={styles.field}>
            <div>
              <p className={styles.title}>{t('sos.countdownTitle')}</p>
              <p className={styles.quiet}>{t('sos.countdownHint')}</p>
            </div>
            <CompactNumberField
              label={t('sos.countdownTitle')}
              value={typed ?? String(SosCountdownStore.chosenSeconds(settings.store))}
              errorText={error}
              onValueChange={onSosChanged}
              onEditingComplete={onSosEditingComplete}
            />
          </div>
          {error && (
            <p role="alert" className={styles.error}>
              {error}
            </p>
          )}
        </Card>
        {explanations.map((key) => (
          <Card key={key} className={styles.group}>
            <h2 className={styles.title}>{t(`sos.${key}Title`)}</h2>
            <p className={styles.quiet}>{t(`sos.${key}`)}</p>
          </Card>
        ))}
      </SettingsList>
    </SettingsScaffold>
  );
}
