/*
 * Turns a person's standing on the channel into a row of small signs, each with words for a
 * tooltip and for screen readers. Most signs follow a single flag; the one for the connection is
 * chosen by `linkMark` from a word.
 */
import FirstIcon from '~icons/material-symbols/campaign-rounded';
import HandIcon from '~icons/material-symbols/front-hand-rounded';
import EarClosedIcon from '~icons/material-symbols/hearing-disabled-rounded';
import WeakIcon from '~icons/material-symbols/network-check-rounded';
import VeryWeakIcon from '~icons/material-symbols/signal-cellular-connected-no-internet-0-bar-rounded';
import ReconnectingIcon from '~icons/material-symbols/sync-problem-rounded';
import MutedIcon from '~icons/material-symbols/volume-off-rounded';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import type { Glyph } from '../../ui/elements/symbolInstead.tsx';
import type { ChannelStanding } from './channelStandings.ts';
import styles from './MemberMarks.module.css';

/** The small signs under a name. */
export function MemberMarks(props: ChannelStanding & { speaksFirst: boolean }) {
  // The conditions are independent, so several signs can stand side by side, such as closed
  // whispers next to a weak network.
  const { hasHandUp, speaksFirst, isMuted, hasWhispersClosed, linkWord } = props;
  return (
    <span className={styles.marks}>
      {hasHandUp && <Mark icon={HandIcon} tone="waiting" label="Waiting to be heard" />}
      {speaksFirst && (
        <Tooltip label="Takes the channel when two people press at once">
          <span className={styles.first}>
            <FirstIcon aria-hidden="true" />
            Speaks first
          </span>
        </Tooltip>
      )}
      {isMuted && <Mark icon={MutedIcon} tone="off" label="Not hearing the channel" />}
      {hasWhispersClosed && <Mark icon={EarClosedIcon} tone="off" label="Not taking whispers" />}
      {linkWord && <Mark {...linkMark(linkWord)} />}
    </span>
  );
}

interface MarkProps {
  icon: Glyph;
  tone: 'waiting' | 'weak' | 'off';
  label: string;
  testId?: string;
}

/**
 * The icon is hidden from assistive technology and the span around it takes the role of an image,
 * so the label is what gets read out. The same label becomes part of the name of the button that
 * holds the tile.
 */
function Mark({ icon: Icon, tone, label, testId }: MarkProps) {
  return (
    <Tooltip label={label}>
      <span className={styles.mark} data-tone={tone} data-testid={testId} role="img" aria-label={label}>
        <Icon aria-hidden="true" />
      </span>
    </Tooltip>
  );
}

/**
 * Expects a word that is not empty, which the caller checks. "quiet" means reconnecting and "bad"
 * a very weak network; any other word counts as merely weak.
 */
function linkMark(word: string): MarkProps {
  if (word === 'quiet') {
    const label = 'They are reconnecting - they cannot hear the channel';
    return { icon: ReconnectingIcon, tone: 'off', label, testId: 'member-reconnecting' };
  }
  const testId = 'member-weak-signal';
  return word === 'bad'
    ? { icon: VeryWeakIcon, tone: 'off', label: 'Their network is very weak', testId }
    : { icon: WeakIcon, tone: 'weak', label: 'Their network is weak', testId };
}
