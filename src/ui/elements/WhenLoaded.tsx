import type { ReactNode } from 'react';
import { type LaterCode, useCode } from '../LaterCode.ts';

interface WhenLoadedProps<Code> {
  later: LaterCode<Code>;
  meanwhile?: ReactNode;
  /** In place of `meanwhile` once a try has failed, until another one succeeds. */
  whenLate?: ReactNode;
  children: (code: Code) => ReactNode;
}

/** Draws a part of the screen whose code comes when it is first shown. */
export function WhenLoaded<Code>({
  later,
  meanwhile = null,
  whenLate = meanwhile,
  children,
}: WhenLoadedProps<Code>) {
  const { code, isLate } = useCode(later);
  if (code) return children(code);
  return isLate ? whenLate : meanwhile;
}
