import { Component, type ReactNode } from 'react';
import ErrorIcon from '~icons/material-symbols/error-rounded';
import styles from './BuildErrorBoundary.module.css';

/** Stands around a part of the screen: when that part cannot be drawn, the rest goes on working. */
export class BuildErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError(): { failed: boolean } {
    return { failed: true };
  }

  override render(): ReactNode {
    return this.state.failed ? <BuildErrorFallback /> : this.props.children;
  }
}

export function BuildErrorFallback() {
  return (
    <div className={styles.fallback} role="alert">
      <ErrorIcon className={styles.icon} aria-hidden="true" />
      <h2 className={styles.title}>This part of the app could not be shown.</h2>
      <p>Please go back or retry. The rest of the app is still available.</p>
    </div>
  );
}
