import { Component, memo, type ReactNode, useState } from 'react';
import type { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { HomeTab } from '../../navigation/shownTab.ts';
import { IsInFront, useIsInFront } from '../../ui/pages/thisPage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { HomeTabSpec } from '../homeTabSpecs.tsx';
import { ChannelLockedPage } from './ChannelLockedPage.tsx';
import styles from './LazyHomeIndexedStack.module.css';

interface LazyHomeIndexedStackProps {
  specs: Readonly<Record<HomeTab, HomeTabSpec>>;
  shown: HomeTab;
  rights: AppPermissions;
}

/** A tab is made when it is first shown, and from then on keeps its state and its place. */
export function LazyHomeIndexedStack({ specs, shown, rights }: LazyHomeIndexedStackProps) {
  const frameIsInFront = useIsInFront();
  const [built, setBuilt] = useState([shown]);
  if (!built.includes(shown)) setBuilt([...built, shown]);
  return built.map((tab) => (
    <div key={tab} className={styles.tab} inert={tab !== shown} data-testid={`home-tab-${tab}`}>
      <IsInFront value={frameIsInFront && tab === shown}>
        <GuardedHomeTab spec={specs[tab]} isShown={tab === shown}>
          <Content spec={specs[tab]} rights={rights} />
        </GuardedHomeTab>
      </IsInFront>
    </div>
  ));
}

const Content = memo(({ spec, rights }: { spec: HomeTabSpec; rights: AppPermissions }) =>
  spec.content(rights),
);

interface GuardProps {
  spec: HomeTabSpec;
  isShown: boolean;
  children: ReactNode;
}

/** A tab that can't be drawn takes no other with it, and is tried anew when the person comes back to it. */
class GuardedHomeTab extends Component<GuardProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError(): { failed: boolean } {
    return { failed: true };
  }

  override componentDidUpdate(before: GuardProps): void {
    if (this.state.failed && this.props.isShown && !before.isShown) this.setState({ failed: false });
  }

  override render(): ReactNode {
    const { spec, children } = this.props;
    if (!this.state.failed) return children;
    return <ChannelLockedPage icon={spec.icon} title={t(spec.label)} subtitle={t('home.tabFailed')} />;
  }
}
