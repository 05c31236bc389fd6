import type { ComponentProps } from 'react';
import styles from './Card.module.css';

/** A group of things that belong together, set off from the page. */
export function Card({ className = '', ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={`${styles.card} ${className}`} />;
}
