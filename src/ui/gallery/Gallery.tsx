/*
 * Collects the `page` of every gallery module once, when this module loads, and draws them all on
 * one long page. The same sorted list feeds the index and the sections, so a link's `#title` finds
 * the section with that id. Titles must therefore differ from one another, as they are React keys
 * too.
 */
import { useState } from 'react';
import { Button } from '../controls/Button.tsx';
import styles from './Gallery.module.css';
import type { GalleryPage } from './GalleryPage.ts';

/**
 * Eager, so this maps each path to a loaded module and not to a function that would load it.
 */
const found = import.meta.glob<{ page: GalleryPage }>('/src/**/*.gallery.tsx', { eager: true });
const pages = Object.values(found)
  .map(({ page }) => page)
  .sort((a, b) => a.title.localeCompare(b.title));

/** The page for developers that shows every shared element. Its width is the window's: drag it to see each size. */
export function Gallery() {
  // Read from the address on the first render only: `?theme=light` begins light, anything else
  // dark. The button changes the state and leaves the address alone.
  const [theme, setTheme] = useState(() =>
    new URLSearchParams(location.search).get('theme') === 'light' ? 'light' : 'dark',
  );
  // Set on the root element, so it also stands above toasts and modals, which are drawn outside
  // the gallery's own `div`.
  document.documentElement.dataset.theme = theme;
  return (
    <div className={styles.gallery}>
      <header className={styles.header}>
        <h1>Shared elements</h1>
        <Button kind="outlined" onClick={() => setTheme(theme === 'dark' ? 'light' : 'dark')}>
          {theme === 'dark' ? 'Light theme' : 'Dark theme'}
        </Button>
      </header>
      <nav aria-label="Elements" className={styles.index}>
        {pages.map(({ title }) => (
          <a key={title} href={`#${title}`}>
            {title}
          </a>
        ))}
      </nav>
      <main>
        {pages.map(({ title, about, examples }) => (
          <section key={title} id={title} aria-labelledby={`${title}-title`} className={styles.page}>
            <h2 id={`${title}-title`}>{title}</h2>
            <p>{about}</p>
            {Object.entries(examples).map(([name, Example]) => (
              <figure key={name} className={styles.example} data-example={`${title}/${name}`}>
                <figcaption>{name}</figcaption>
                <Example />
              </figure>
            ))}
          </section>
        ))}
      </main>
    </div>
  );
}
