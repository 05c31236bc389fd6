/*
 * Draws a bar with the state of the person's own SOS, which leads back to it when pressed. It
 * shows nothing without such words, or while the SOS has the front page.
 */
import ForwardIcon from '~icons/material-symbols/chevron-right-rounded';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { openPages } from '../../ui/pages/openPages.ts';
import { useValue } from '../../ui/useValue.ts';
import { PttControlStyle } from '../PttControlStyle.ts';
import styles from './OwnSosBar.module.css';
import { showOwnSos } from './ownSosActions.ts';
import { useOwnSos } from './useOwnSos.ts';

/** Over every page but its own: how the person's SOS stands, and the way back to it. */
export function OwnSosBar() {
  const { words } = useOwnSos();
  const front = useValue(openPages).at(-1);
  // The prefix also covers /sos_speak. Only the topmost entry counts: if one that is not
  // "addressed" lies over the SOS page, the bar is there.
  const isItsPage = front?.kind === 'addressed' && front.path.startsWith('/sos');
  if (!words || isItsPage) return null;
  return (
    <button
      type="button"
      className={styles.bar}
      style={{ background: PttControlStyle.alarm }}
      data-testid="own-sos-bar"
      onClick={showOwnSos}
    >
      <SosIcon aria-hidden="true" />
      <span>{words.inShort ?? words.title}</span>
      <ForwardIcon aria-hidden="true" />
    </button>
  );
}
