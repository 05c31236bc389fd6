/*
 * Offers the choices of who may see the avatar as a column of buttons, with the current one marked
 * by aria-pressed and an icon. A tap closes the sheet with the key of that option; nothing is
 * stored here, so that is left to whoever opened it.
 */
import ChosenIcon from '~icons/material-symbols/check-circle-rounded';
import type { CloseModal } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { RowWords } from '../../ui/settingsKit/RowWords.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './AvatarPrivacySheet.module.css';
import type { AvatarPrivacyOption } from './avatarPrivacyOptions.ts';

interface AvatarPrivacySheetProps {
  options: readonly AvatarPrivacyOption[];
  /**
   * The key of one of the options; one that matches none leaves every button unmarked.
   */
  current: string;
  /** With the key that was tapped, be it the current one. */
  close: CloseModal<string>;
}

export function AvatarPrivacySheet({ options, current, close }: AvatarPrivacySheetProps) {
  return (
    <>
      <SheetHeading title={t('privacy.whoSees')} />
      <div className={styles.options}>
        {options.map(({ key, icon: Icon, label, hint }) => (
          <button key={key} type="button" aria-pressed={key === current} onClick={() => close(key)}>
            <Icon aria-hidden="true" />
            <RowWords spoken title={label} subtitle={hint} />
            {key === current && <ChosenIcon aria-hidden="true" />}
          </button>
        ))}
      </div>
    </>
  );
}
