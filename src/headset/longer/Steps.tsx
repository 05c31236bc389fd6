import styles from './Steps.module.css';

/** What to do, one thing after the other. The text has a step on each line. */
export function Steps({ text }: { text: string }) {
  const steps = text.split('\n').filter((step) => step.trim() !== '');
  return (
    <ol className={styles.steps}>
      {steps.map((step, index) => (
        <li key={step}>
          <NumberDot number={index + 1} />
          <span>{step}</span>
        </li>
      ))}
    </ol>
  );
}

export function NumberDot({ number, isCurrent = false }: { number: number; isCurrent?: boolean }) {
  return (
    <span className={styles.dot} data-current={isCurrent || undefined}>
      {number}
    </span>
  );
}
