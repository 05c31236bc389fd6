/*
 * Lists what phoneFacts draws from the log header, and shows the whole header as indented JSON on
 * request. The card keeps no copy of the header: the refresh button only calls readAgain, and
 * other facts appear once the parent passes another header.
 */
import { useState } from 'react';
import type { JsonObject } from '../../network/contractReaders.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardButtons, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './page.module.css';
import { phoneFacts } from './phoneFacts.ts';

export function ThisPhoneCard({ header, readAgain }: { header: JsonObject; readAgain: () => void }) {
  // Held by this card alone, so the JSON is hidden at each mount. A new header while it is open
  // changes the text and leaves it open.
  const [showsAll, setShowsAll] = useState(false);
  return (
    <SettingsCard title={t('livedebug.deviceTitle')}>
      <dl className={styles.facts}>
        {phoneFacts(header).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {showsAll && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: lets the keyboard scroll it
        <pre className={styles.raw} tabIndex={0}>
          {JSON.stringify(header, null, 2)}
        </pre>
      )}
      <CardButtons>
        <Button kind="text" onClick={readAgain}>
          {t('livedebug.refresh')}
        </Button>
        <Button kind="text" aria-label="JSON" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
          {showsAll ? '{ - }' : '{ + }'}
        </Button>
      </CardButtons>
    </SettingsCard>
  );
}
