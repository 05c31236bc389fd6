/*
 * Gives each home tab its label key, its icon and a function that draws its content from the
 * account's rights. A tab whose right is missing is still listed: its content becomes a locked
 * page with texts of its own. The "me" tab asks for no right, so there is a way to the account and
 * its settings whatever the rights are. Chat also looks at the talk right, because both can share
 * one wide layout.
 */
import type { ReactNode } from 'react';
import ChatIcon from '~icons/material-symbols/chat-bubble-rounded';
import PeopleIcon from '~icons/material-symbols/groups-rounded';
import HomeIcon from '~icons/material-symbols/home-rounded';
import MapIcon from '~icons/material-symbols/map-rounded';
import MicOffIcon from '~icons/material-symbols/mic-off-rounded';
import MeIcon from '~icons/material-symbols/person-rounded';
import type { AppPermissions } from '../account/rights/AppPermissions.ts';
import { LazyChatScopesScreen } from '../inbox/LazyChatScopesScreen.tsx';
import { LazyPeopleScreen } from '../inbox/LazyPeopleScreen.tsx';
import { LazyUserMapScreen } from '../map/LazyUserMapScreen.tsx';
import type { HomeTab } from '../navigation/shownTab.ts';
import { PttScreen } from '../talk/PttScreen.tsx';
import type { Glyph } from '../ui/elements/symbolInstead.tsx';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../ui/texts/TextKey.ts';
import { ChannelLockedPage } from './frame/ChannelLockedPage.tsx';
import { ProfileAndSettingsTab } from './me/ProfileAndSettingsTab.tsx';

export interface HomeTabSpec {
  readonly label: TextKey;
  readonly icon: Glyph;
  /** It stays mounted while another tab is shown; `useIsInFront` tells it so. */
  readonly content: (rights: AppPermissions) => ReactNode;
}

/**
 * Typing the keys as HomeTab makes the compiler demand an entry here for a tab that is added
 * there.
 */
export const homeTabSpecs: Readonly<Record<HomeTab, HomeTabSpec>> = {
  chat: {
    label: 'ptt.chat',
    icon: ChatIcon,
    // The content functions are plain calls, not components, so the hook that chat needs lives in
    // a component of its own.
    content: ({ chatTab, pttTab }) =>
      chatTab ? <ChatUnlessItStandsBesideTalk pttTab={pttTab} /> : locked(ChatIcon, 'chat'),
  },
  people: {
    label: 'ptt.users',
    icon: PeopleIcon,
    content: ({ usersTab }) => (usersTab ? <LazyPeopleScreen /> : locked(PeopleIcon, 'participants')),
  },
  talk: {
    label: 'app.title',
    icon: HomeIcon,
    // Locked talk shows the muted microphone, not the home icon of its tab.
    content: ({ pttTab }) => (pttTab ? <PttScreen /> : locked(MicOffIcon, 'talk')),
  },
  map: {
    label: 'ptt.map',
    icon: MapIcon,
    content: ({ mapTab }) => (mapTab ? <LazyUserMapScreen /> : locked(MapIcon, 'map')),
  },
  me: { label: 'ptt.me', icon: MeIcon, content: () => <ProfileAndSettingsTab /> },
};

/** In two places at once, an open conversation would have two drafts. */
function ChatUnlessItStandsBesideTalk({ pttTab }: Pick<AppPermissions, 'pttTab'>) {
  // Null needs both the side panels and the talk right. On a wide layout without that right there
  // is no talk page for chat to stand beside, so the chat tab draws it itself.
  return useResponsive().usesPttSidePanels && pttTab ? null : <LazyChatScopesScreen />;
}

/**
 * The word becomes part of two text keys: 'chat' reads ptt.chatDisabled and
 * ptt.chatDisabledSubtitle. A new word needs both texts.
 */
const locked = (icon: Glyph, what: 'chat' | 'participants' | 'talk' | 'map') => (
  <ChannelLockedPage
    icon={icon}
    title={t(`ptt.${what}Disabled`)}
    subtitle={t(`ptt.${what}DisabledSubtitle`)}
  />
);
