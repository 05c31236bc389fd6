import { AppResponsiveBuilder } from '../ui/layout/AppResponsiveBuilder.tsx';
import { ChannelControl } from './elements/ChannelControl.tsx';
import { FloorStatus, PttMainPanel } from './elements/PttMainPanel.tsx';
import styles from './PttScreen.module.css';
import { useTalkScreen } from './useTalkScreen.ts';

/** Tune to a channel, join it, hold the button and talk. */
export function PttScreen() {
  const screen = useTalkScreen();
  return (
    <AppResponsiveBuilder fill>
      {({ isWatch }) => (
        <div className={styles.screen} data-watch={isWatch || undefined}>
          <div className={styles.channel}>
            <ChannelControl tuning={screen.tuning} compact={isWatch} />
          </div>
          <div className={styles.talk}>
            <PttMainPanel {...screen} />
          </div>
          <div className={styles.floor}>
            <FloorStatus pressing={screen.pressing} short={isWatch} />
          </div>
        </div>
      )}
    </AppResponsiveBuilder>
  );
}
