import { Spinner } from '../controls/Spinner.tsx';
import { showDialog } from '../layout/modals.ts';
import styles from './runWhileHolding.module.css';

/** Keeps everything else out of reach until the operation is over. Its result or failure is passed on. */
export async function runWhileHolding<T>(message: string, operation: () => Promise<T>): Promise<T> {
  let release = () => {};
  showDialog(
    (close) => {
      release = close;
      return <Holding message={message} />;
    },
    { label: message, dismissible: false, barrierColor: 'rgb(0 0 0 / 45%)', maxWidth: 280 },
  );
  try {
    return await operation();
  } finally {
    release();
  }
}

function Holding({ message }: { message: string }) {
  return (
    <div className={styles.card} role="status">
      <Spinner size={34} />
      <p>{message}</p>
    </div>
  );
}
