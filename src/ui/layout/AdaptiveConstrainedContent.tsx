import type { ReactNode } from 'react';
import styles from './AdaptiveConstrainedContent.module.css';

interface AdaptiveConstrainedContentProps {
  /** In pixels; otherwise as wide as a page body gets on this window. */
  maxWidth?: number | undefined;
  children: ReactNode;
}

/** Keeps a page's content from growing with a wide window, in the middle at the top. */
export function AdaptiveConstrainedContent({ maxWidth, children }: AdaptiveConstrainedContentProps) {
  return (
    <div className={styles.content} style={{ maxWidth }}>
      {children}
    </div>
  );
}

export function PageContentWidth({ children }: { children: ReactNode }) {
  return <AdaptiveConstrainedContent maxWidth={720}>{children}</AdaptiveConstrainedContent>;
}
