/*
 * Draws a row of tab buttons, one for the recent emoji and one for each category, with an
 * indicator that slides under the pressed one; the caller holds which tab is shown.
 */
import Recent from '~icons/material-symbols/schedule-outline-rounded';
import styles from './EmojiCategoryBar.module.css';
import { emojiCategories } from './emojiCategories.ts';

/** The recently used emoji, or a place in `emojiCategories`. */
export type EmojiTab = 'recent' | number;

/**
 * The number is the place in the array, not the category's `index`: "Animals and nature" is tab 2
 * with index 3.
 */
const tabs = [
  { tab: 'recent' as const, label: 'Recently used', Icon: Recent },
  ...emojiCategories.map(({ label, Icon }, tab) => ({ tab, label, Icon })),
];

export function EmojiCategoryBar({ shown, onPick }: { shown: EmojiTab; onPick: (tab: EmojiTab) => void }) {
  // The recent tab shifts the categories by one. Tab 2 is found at 3, so the indicator, as wide as
  // one button, moves by 300% of itself.
  const at = tabs.findIndex(({ tab }) => tab === shown);
  return (
    <div className={styles.bar}>
      {tabs.map(({ tab, label, Icon }) => (
        <button
          key={tab}
          type="button"
          aria-label={label}
          aria-pressed={tab === shown}
          onClick={() => onPick(tab)}
        >
          <Icon aria-hidden="true" />
        </button>
      ))}
      <span
        className={styles.indicator}
        style={{ width: `${100 / tabs.length}%`, translate: `${at * 100}%` }}
      />
    </div>
  );
}
