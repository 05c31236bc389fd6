import type { ComponentProps } from 'react';
import { openTheLink } from '../openTheLink.ts';

/** A link out of the app. */
export function OutsideLink({ href, ...rest }: ComponentProps<'a'> & { href: string }) {
  return (
    // biome-ignore lint/plugin: a press goes the one way out.
    <a
      {...rest}
      href={href}
      rel="noreferrer"
      onClick={(event) => {
        event.preventDefault();
        void openTheLink(href);
      }}
    />
  );
}
