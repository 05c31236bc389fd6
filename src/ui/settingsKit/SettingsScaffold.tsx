import type { ReactNode } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { AppSectionHeader } from '../elements/AppSectionHeader.tsx';
import { AdaptiveConstrainedContent } from '../layout/AdaptiveConstrainedContent.tsx';
import { PageBackground } from '../theme/PageBackground.tsx';
import styles from './SettingsScaffold.module.css';

interface SettingsScaffoldProps {
  title: string;
  /** Buttons at the end of the page's header. */
  actions?: ReactNode;
  children: ReactNode;
}

/** The frame of a settings page. */
export function SettingsScaffold({ title, actions, children }: SettingsScaffoldProps) {
  const navigate = useNavigate();
  const opensTheApp = useLocation().key === 'default';
  const close = () => (opensTheApp ? navigate('..', { relative: 'path', replace: true }) : navigate(-1));
  return (
    <PageBackground>
      <AppSectionHeader title={title} onBack={close} trailing={actions} />
      <main className={styles.body}>
        <AdaptiveConstrainedContent maxWidth={760}>{children}</AdaptiveConstrainedContent>
      </main>
    </PageBackground>
  );
}
