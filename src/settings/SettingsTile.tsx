import ChevronRight from '~icons/material-symbols/chevron-right-rounded';
import { Spinner } from '../ui/controls/Spinner.tsx';
import { Switch } from '../ui/controls/Switch.tsx';
import type { Glyph } from '../ui/elements/symbolInstead.tsx';
import { RowWords } from '../ui/settingsKit/RowWords.tsx';
import styles from './SettingsTile.module.css';

interface Face {
  icon: Glyph;
  title: string;
  subtitle?: string;
}

const nameOf = ({ title, subtitle }: Face) => (subtitle ? `${title}, ${subtitle}` : title);

function TileFace({ icon: Icon, title, subtitle = '' }: Face) {
  return (
    <>
      <span className={styles.symbol}>
        <Icon aria-hidden="true" />
      </span>
      <RowWords title={title} subtitle={subtitle} />
    </>
  );
}

/** A setting that acts at once. The whole panel moves the switch. */
export function SettingsSwitchTile(props: Face & { value: boolean; onChange: (value: boolean) => void }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is the control
    <label className={styles.tile}>
      <TileFace {...props} />
      <Switch label={nameOf(props)} checked={props.value} onCheckedChange={(isOn) => props.onChange(isOn)} />
    </label>
  );
}

/** A row that leads to a page or a question. While `busy` it takes no tap. */
export function SettingsNavTile(props: Face & { onTap: () => void; busy?: boolean; testId?: string }) {
  const { onTap, busy = false, testId } = props;
  return (
    <button
      type="button"
      className={styles.tile}
      aria-label={nameOf(props)}
      aria-busy={busy}
      data-testid={testId}
      onClick={() => busy || onTap()}
    >
      <TileFace {...props} />
      {busy ? <Spinner /> : <ChevronRight className={styles.chevron} aria-hidden="true" />}
    </button>
  );
}
