import { AppLoadingIndicator } from './AppLoadingIndicator.tsx';
import styles from './StartupSplash.module.css';

/** One picture from the app's first line to its first page. It does without the app's texts. */
export function StartupSplash({ slow = false }: { slow?: boolean }) {
  return (
    <main className={styles.splash}>
      <AppLoadingIndicator
        message={
          slow ? 'Still getting ready. This is taking longer than usual…' : 'Getting your channels ready…'
        }
      />
    </main>
  );
}
