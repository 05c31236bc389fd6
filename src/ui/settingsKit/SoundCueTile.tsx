import styles from './SettingsRow.module.css';
import { TinySwitchTile, type TinySwitchTileProps } from './TinySwitchTile.tsx';

/** A switch row with a border of its own, for one sound in a list of them. */
export function SoundCueTile(props: TinySwitchTileProps) {
  return <TinySwitchTile {...props} className={styles.bordered} />;
}
