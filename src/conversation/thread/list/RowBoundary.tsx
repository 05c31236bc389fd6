import { Component, type ReactNode } from 'react';
import styles from './RowBoundary.module.css';

interface RowBoundaryProps {
  /** When this changes, drawing is tried again. */
  shows: unknown;
  children: ReactNode;
}

interface RowBoundaryState {
  failed: boolean;
  shows: unknown;
}

/** A message that cannot be drawn costs its own bubble, and not the conversation. */
export class RowBoundary extends Component<RowBoundaryProps, RowBoundaryState> {
  override state = { failed: false, shows: this.props.shows };

  static getDerivedStateFromError(): Partial<RowBoundaryState> {
    return { failed: true };
  }

  static getDerivedStateFromProps({ shows }: RowBoundaryProps, state: RowBoundaryState) {
    return shows === state.shows ? null : { failed: false, shows };
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return <p className={styles.failed}>This message could not be shown.</p>;
  }
}
