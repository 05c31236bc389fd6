import { type CSSProperties, createContext, type ReactNode, useContext } from 'react';
import styles from './AppBottomChrome.module.css';

const Overhang = createContext(0);

interface AppBottomChromeProps {
  /** How far the dock, its talk button above all, reaches up over the pages, in pixels. */
  overhang: number;
  children: ReactNode;
}

/** Stands around the pages of the home frame, so that they leave room for what lies over their lower end. */
export function AppBottomChrome({ overhang, children }: AppBottomChromeProps) {
  const measure: CSSProperties & Record<'--bottom-chrome', string> = { '--bottom-chrome': `${overhang}px` };
  return (
    <Overhang value={overhang}>
      <div className={styles.pages} style={measure}>
        {children}
      </div>
    </Overhang>
  );
}

/** The room to leave below a page's last item or a floating button, as a CSS length. */
AppBottomChrome.roomFor = (extra = 12): string =>
  `calc(var(--bottom-chrome, 0px) + var(--safe-bottom) + ${extra}px)`;

/**
 * The height that the dock takes of the page, in pixels; 0 where there is none.
 * @keptOnPurpose
 */
export const useBottomChrome = (): number => useContext(Overhang);
