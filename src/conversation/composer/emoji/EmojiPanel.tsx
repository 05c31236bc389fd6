/*
 * Shows the emoji list with its category bar, its search and the recently used ones, and hands
 * each picked emoji to the caller. Two states decide what is seen: the tab, and the search text,
 * which is null while the search is closed. Picking a tab scrolls the list, and scrolling the list
 * sets the tab, both by the measured tops of the categories. Picks from the list and from the
 * recent ones go through the same function, so both are remembered.
 */
import { EmojiPicker, type EmojiPickerListComponents } from 'frimousse';
import { useRef, useState } from 'react';
import Back from '~icons/material-symbols/arrow-back-rounded';
import Backspace from '~icons/material-symbols/backspace-outline-rounded';
import Search from '~icons/material-symbols/search-rounded';
import { IconButton } from '../../../ui/controls/IconButton.tsx';
import { Spinner } from '../../../ui/controls/Spinner.tsx';
import { EmojiCategoryBar, type EmojiTab } from './EmojiCategoryBar.tsx';
import styles from './EmojiPanel.module.css';
import { loadEmoji } from './loadEmoji.ts';
import { recentEmoji } from './recentEmoji.ts';

interface EmojiPanelProps {
  height: number;
  onEmoji: (emoji: string) => void;
  onBackspace: () => void;
}

/**
 * Kept outside the component, since a function made anew in a render would be a new component to
 * React, which would mount the whole list again.
 */
const listParts: Partial<EmojiPickerListComponents> = {
  CategoryHeader: ({ category, ...rest }) => (
    <div {...rest} className={styles.category}>
      {category.label}
    </div>
  ),
  Emoji: ({ emoji, ...rest }) => (
    <button {...rest} type="button" className={styles.emoji}>
      {emoji.emoji}
    </button>
  ),
};

/** Takes the keyboard's place, and writes emoji into the composer. */
export function EmojiPanel({ height, onEmoji, onBackspace }: EmojiPanelProps) {
  const [tab, setTab] = useState<EmojiTab>(0);
  // Null means closed, and an empty string means open with nothing typed yet.
  const [search, setSearch] = useState<string | null>(null);
  const viewport = useRef<HTMLDivElement>(null);
  // The list stays mounted under the recent ones, but inert, so that neither focus nor taps reach
  // it.
  const showsRecent = tab === 'recent' && search === null;

  // The list's hidden first category is only there to be measured.
  const categoryTops = () =>
    [...(viewport.current?.querySelectorAll<HTMLElement>('[frimousse-category][style*="top"]') ?? [])].map(
      ({ offsetTop }) => offsetTop,
    );

  // A numbered tab is also the place of its category among the measured tops. Before the emoji
  // have loaded there are none, and the list goes to 0.
  function goTo(next: EmojiTab) {
    setTab(next);
    if (next !== 'recent') viewport.current?.scrollTo({ top: categoryTops()[next] ?? 0 });
  }

  // The shown tab is the last category whose top has been passed. With tops 0, 400 and 900, a
  // scroll to 899.5 already counts as the third, thanks to the one pixel of tolerance. While
  // searching, the places may not match the tabs, and under the recent ones a scroll must not
  // switch the tab.
  function followTheList(scrollTop: number) {
    if (search === null && !showsRecent)
      setTab(
        Math.max(
          0,
          categoryTops().findLastIndex((top) => top <= scrollTop + 1),
        ),
      );
  }

  function searchFor(text: string | null) {
    // The search field goes, and the focus must not fall to the page, where a space works the talk key.
    if (text === null) viewport.current?.focus();
    // Any change of the text goes back to the top of the list, and opening the search also leaves
    // the recent tab.
    setSearch(text);
    goTo(0);
  }

  function pick(emoji: string) {
    recentEmoji.note(emoji);
    onEmoji(emoji);
  }

  // The search field's key changes as the search opens, so that the field is mounted anew: React
  // heeds `autoFocus` only then.
  return (
    <EmojiPicker.Root
      className={styles.panel}
      style={{ height }}
      role="group"
      aria-label="Emoji"
      columns={8}
      resolveEmojiData={loadEmoji}
      onEmojiSelect={({ emoji }) => pick(emoji)}
    >
      {search === null && <EmojiCategoryBar shown={tab} onPick={goTo} />}
      <div className={styles.middle}>
        <EmojiPicker.Viewport
          ref={viewport}
          className={styles.viewport}
          tabIndex={0}
          inert={showsRecent}
          onScroll={(event) => followTheList(event.currentTarget.scrollTop)}
        >
          <EmojiPicker.Loading className={styles.instead}>
            <Spinner size={28} />
          </EmojiPicker.Loading>
          <EmojiPicker.Empty className={styles.instead}>No emoji by that name.</EmojiPicker.Empty>
          <EmojiPicker.List components={listParts} />
        </EmojiPicker.Viewport>
        {showsRecent && <RecentlyUsed onPick={pick} />}
      </div>
      <div className={styles.foot}>
        <IconButton
          label={search === null ? 'Search emoji' : 'Back to all emoji'}
          icon={search === null ? <Search aria-hidden="true" /> : <Back aria-hidden="true" />}
          onClick={() => searchFor(search === null ? '' : null)}
        />
        <EmojiPicker.Search
          key={search === null ? 'away' : 'shown'}
          className={styles.search}
          hidden={search === null}
          autoFocus={search !== null}
          aria-label="Search emoji"
          placeholder="Search emoji"
          value={search ?? ''}
          onChange={(event) => searchFor(event.target.value)}
        />
        <EmojiPicker.SkinToneSelector className={styles.tone} />
        <IconButton label="Backspace" icon={<Backspace aria-hidden="true" />} onClick={onBackspace} />
      </div>
    </EmojiPicker.Root>
  );
}

/**
 * Mounted only while the recent tab is shown, so coming back to the tab reads the list again.
 */
function RecentlyUsed({ onPick }: { onPick: (emoji: string) => void }) {
  // Read once, so that none moves away under the finger.
  const [recent] = useState(recentEmoji.read);
  return (
    <div className={styles.recent}>
      {recent.length === 0 && <p className={styles.instead}>Emoji you use will show up here</p>}
      {recent.map((emoji) => (
        <button key={emoji} type="button" className={styles.emoji} onClick={() => onPick(emoji)}>
          {emoji}
        </button>
      ))}
    </div>
  );
}
