/*
 * Decides the label, icon and colour with which an entry of the list is drawn. `lookOf` goes
 * through severity and origin in a fixed order and returns one of the shared looks.
 * `colourOfALook` then passes the colour on to the stylesheet as a custom property.
 */
import type { CSSProperties } from 'react';
import NewsIcon from '~icons/material-symbols/campaign-rounded';
import DangerIcon from '~icons/material-symbols/dangerous-rounded';
import LockIcon from '~icons/material-symbols/lock';
import OpenLockIcon from '~icons/material-symbols/lock-open-right-rounded';
import AccountIcon from '~icons/material-symbols/manage-accounts-rounded';
import LetterIcon from '~icons/material-symbols/mark-email-read-rounded';
import ReportIcon from '~icons/material-symbols/report-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import type { WhatHappened } from './oneList.ts';

export interface NoticeLook {
  readonly label: string;
  readonly icon: Glyph;
  readonly colour: string;
  /**
   * Left out instead of false, so the tile's `data-warning` attribute is absent on all other
   * looks.
   */
  readonly isWarning?: true;
}

/**
 * `decision` and `answer` are also values of `origin` and are looked up by it below, so they can't
 * be renamed here alone. `satisfies` checks the entries but keeps the exact keys for that lookup.
 */
const looks = {
  news: { label: 'NOTICE', icon: NewsIcon, colour: 'var(--primary)' },
  rightGiven: { label: 'TURNED ON', icon: OpenLockIcon, colour: '#2e9e6b' },
  rightTaken: { label: 'TURNED OFF', icon: LockIcon, colour: '#e08b2f' },
  warningBlack: { label: 'BLACK WARNING', icon: ReportIcon, colour: '#9aa0a6', isWarning: true },
  warningOrange: { label: 'ORANGE WARNING', icon: WarningIcon, colour: '#e08b2f', isWarning: true },
  warningRed: { label: 'RED WARNING', icon: DangerIcon, colour: '#d64545', isWarning: true },
  decision: { label: 'YOUR ACCOUNT', icon: AccountIcon, colour: 'var(--tertiary)' },
  answer: { label: 'YOUR REPORT', icon: LetterIcon, colour: '#3b82c4' },
} satisfies Record<string, NoticeLook>;

export function lookOf(entry: WhatHappened): NoticeLook {
  // Spaces are forgiven but capitals are not: 'Red' on a notice matches nothing and ends as
  // NOTICE.
  const severity = entry.severity.trim();
  // Red and black come before the origin, so a right that was taken away with severity red shows
  // RED WARNING.
  if (severity === 'red') return looks.warningRed;
  if (severity === 'black') return looks.warningBlack;
  // Must stay above the test for orange, or a right with that severity would lose TURNED OFF.
  if (entry.origin === 'right') return severity === 'info' ? looks.rightGiven : looks.rightTaken;
  if (severity === 'orange') return looks.warningOrange;
  // The severities below count for news alone: an account decision marked 'emergency' still shows
  // YOUR ACCOUNT.
  if (entry.origin !== 'news') return looks[entry.origin];
  if (severity === 'emergency') return looks.warningRed;
  return severity === 'warning' ? looks.warningOrange : looks.news;
}

/** For the element whose styles use `--look`. */
export const colourOfALook = ({ colour }: NoticeLook): CSSProperties & { '--look': string } => ({
  '--look': colour,
});
