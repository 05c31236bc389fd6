import { Component, createRef, type ReactNode } from 'react';
import styles from './RowsInPlace.module.css';

const topOf = (row: Element) => row.getBoundingClientRect().top;

/**
 * Rows of a scrolling list that stay under the finger while others move past them. The browser can't see to that: for
 * one row that moves up, React inserts all that it passes anew.
 */
export class RowsInPlace extends Component<{ children: ReactNode }> {
  private readonly box = createRef<HTMLDivElement>();

  /** The rows in view with their places. At its top, the list shows what comes. */
  override getSnapshotBeforeUpdate(): Map<Element, number> {
    const list = this.box.current?.parentElement;
    if (!list || list.scrollTop <= 0) return new Map();
    const { top, bottom } = list.getBoundingClientRect();
    const places = [...(this.box.current?.children ?? [])].map((row) => [row, topOf(row)] as const);
    return new Map(places.filter(([, place]) => place >= top && place < bottom));
  }

  override componentDidUpdate(_props: unknown, _state: unknown, before: Map<Element, number>): void {
    const moved = [...before].flatMap(([row, place]) => (row.isConnected ? topOf(row) - place : []));
    const [least] = moved.sort((one, other) => Math.abs(one) - Math.abs(other));
    if (least) this.box.current?.parentElement?.scrollBy({ top: least, behavior: 'instant' });
  }

  override render() {
    return (
      <div ref={this.box} className={styles.rows}>
        {this.props.children}
      </div>
    );
  }
}
