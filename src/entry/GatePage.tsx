import type { ComponentType, ReactNode, SVGProps } from 'react';
import { OutsideLink } from '../ui/elements/OutsideLink.tsx';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import styles from './GatePage.module.css';

interface GatePageProps {
  icon: ComponentType<SVGProps<SVGSVGElement>>;
  title: string;
  children: ReactNode;
  /** The ways on, at the foot of the page. */
  actions: ReactNode;
}

/** A page that stands before the app: one thing to say, and what can be done about it. */
export function GatePage({ icon: Icon, title, children, actions }: GatePageProps) {
  return (
    <PageBackground>
      <main className={styles.gate}>
        <Icon className={styles.icon} aria-hidden="true" />
        <h1 className={styles.title}>{title}</h1>
        {children}
        <div className={styles.actions}>{actions}</div>
      </main>
    </PageBackground>
  );
}

interface Download {
  label: string;
  url: string;
}

export function DownloadLinks({ downloads }: { downloads: readonly Download[] }) {
  return (
    <ul className={styles.downloads}>
      {downloads.map(({ url, label }) => (
        <li key={url}>
          <OutsideLink href={url}>{label}</OutsideLink>
        </li>
      ))}
    </ul>
  );
}
