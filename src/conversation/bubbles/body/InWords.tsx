import type { ComponentType, SVGProps } from 'react';
import styles from './InWords.module.css';

/** Names what a message holds where that itself is not shown. */
export function InWords({
  icon: Icon,
  text,
}: {
  icon: ComponentType<SVGProps<SVGSVGElement>>;
  text: string;
}) {
  return (
    <p className={styles.inWords}>
      <Icon aria-hidden="true" />
      <bdi>{text}</bdi>
    </p>
  );
}
