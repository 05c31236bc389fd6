import type { ReactNode } from 'react';
import { AppSectionHeader } from '../elements/AppSectionHeader.tsx';
import { AdaptiveConstrainedContent } from '../layout/AdaptiveConstrainedContent.tsx';
import { openModals } from '../layout/modals.ts';
import { Pages } from '../pages/Pages.ts';
import { PageBackground } from '../theme/PageBackground.tsx';
import { useValue } from '../useValue.ts';
import styles from './SettingsScaffold.module.css';

interface SettingsScaffoldProps {
  title: string;
  /** Buttons at the end of the page's header. */
  actions?: ReactNode;
  children: ReactNode;
}

/** The frame of a settings page. */
export function SettingsScaffold({ title, actions, children }: SettingsScaffoldProps) {
  const isCovered = useValue(openModals).length > 0;
  return (
    <PageBackground>
      <AppSectionHeader title={title} onBack={Pages.back} trailing={actions} />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: lets the keyboard scroll a page that has only words */}
      <main className={styles.body} data-covered={isCovered || undefined} tabIndex={0}>
        <AdaptiveConstrainedContent maxWidth={760}>{children}</AdaptiveConstrainedContent>
      </main>
    </PageBackground>
  );
}
