import type { ComponentType } from 'react';

/** A page with an address, as its subject's `routes.ts` names it. */
export interface PageRoute {
  readonly path: string;
  /** A page comes with its own script when it is first opened. */
  readonly load: () => Promise<ComponentType>;
  /** It comes in from the right, and leaves that way. */
  readonly slides?: boolean;
  /** It may come without the person's doing: the sheets that are open wait under it. */
  readonly opensByItself?: boolean;
}

/** The home frame's own address. */
export const framePath = '/ptt';
