import type { ComponentType, ReactNode, SVGProps } from 'react';
import { traceOnDevice } from '../../host/traceOnDevice.ts';

export type Glyph = ComponentType<SVGProps<SVGSVGElement>>;

const alreadySaid = new Set<string>();

/**
 * For a `ShippedPicture` that can't be loaded: traces the error once, and gives the symbol to show.
 * @keptOnPurpose
 */
export function symbolInstead(icon: Glyph, size: number, colour = 'var(--on-surface)') {
  return (error: string): ReactNode => {
    if (!alreadySaid.has(error)) {
      alreadySaid.add(error);
      traceOnDevice('CorvanePicture', 'a picture that ships with the app is missing');
    }
    const Icon = icon;
    return <Icon aria-hidden="true" width={size} height={size} color={colour} />;
  };
}
