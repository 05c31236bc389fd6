import type { ReactNode } from 'react';

/** Blurs what lies behind its content. Corners follow the element around it. */
export function WebSafeBlur({ sigma, children }: { sigma: number; children: ReactNode }) {
  return <div style={{ borderRadius: 'inherit', backdropFilter: `blur(${sigma}px)` }}>{children}</div>;
}
