/*
 * Draws the page about one conversation: its name and badge, a tab for each heading, and the list
 * under the chosen tab. It redraws from the state of the ChatInformation that it is given, and
 * asks that object to load when the tab changes or a retry is pressed. The first heading must be
 * requested by whoever opens the page, since no tab has changed yet. Opening a message or reacting
 * to it happens from here; other actions close the page with a LeftFor, which the opener carries
 * out.
 */
import { Tabs } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';
import ArrowBack from '~icons/material-symbols/arrow-back-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { isProtected, isVideo } from '../../messages/mediaOf.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import type { ClosePage } from '../../ui/pages/pushPage.ts';
import { useValue } from '../../ui/useValue.ts';
import type { MessageAction } from '../actions/MessageAction.ts';
import { showMessageMenu } from '../actions/menu/showMessageMenu.tsx';
import type { ChatThread } from '../thread/ChatThread.ts';
import { VoicePlayerBar } from '../voice/VoicePlayerBar.tsx';
import { type ChatInformation, withCount } from './ChatInformation.ts';
import styles from './ChatInformationPage.module.css';
import { HeadingBody } from './HeadingBody.tsx';
import type { Heading } from './headings.ts';
import type { SharedActions } from './SharedActions.ts';

/** How the chat page shows its conversation. */
export interface ConversationLook {
  readonly title: string;
  readonly subtitle?: string | undefined;
  /** The face or the symbol, 60 pixels across. */
  readonly badge: ReactNode;
}

/**
 * What the page gives back when it closes for the sake of a message. The Back button closes it
 * without one.
 */
export interface LeftFor {
  readonly message: ChatMessage;
  readonly action: MessageAction;
}

interface ChatInformationPageProps {
  thread: ChatThread;
  information: ChatInformation;
  headings: readonly Heading[];
  look: ConversationLook;
  close: ClosePage<LeftFor>;
}

/** What a conversation is, who is in it, and its pictures, videos, files, links and voice notes. */
export function ChatInformationPage({
  thread,
  information,
  headings,
  look,
  close,
}: ChatInformationPageProps) {
  const state = useValue(information.state);
  const { about } = state;
  // An empty name falls back to the title as well, which ?? would not do.
  const name = about?.name || look.title;
  // The subtitle stands in only until the answer is there. After that the line is the note about
  // other branches or nothing at all.
  const details = about ? about.shared && 'Shared with other branches' : look.subtitle;

  const actions: SharedActions = {
    // The list is loaded again only after the opening has finished, only for a protected message,
    // and only while the thread is open. A protected video reloads 'videos', anything else
    // 'pictures'.
    async open(message) {
      await thread.media.open(message, () => actions.showInChat(message));
      // The look has spent it or started its clock: opened from the old list, it would get its whole time again.
      if (isProtected(message) && !thread.isClosed)
        await information.load(isVideo(message) ? 'videos' : 'pictures');
    },
    // Closing comes first, because the message is shown in the conversation underneath this page.
    showInChat: (message) => close({ message, action: 'showInChat' }),
    async openMenu(message, at) {
      // A deleted message gets no menu and ends like a menu that was left without a choice.
      const choice = message.deleted ? undefined : await showMessageMenu(thread, message, at, true);
      if (!choice) return;
      // A menu choice is either an action, for which the page gives way to the conversation, or a
      // mark, which is sent as a reaction while the page stays open.
      if ('action' in choice) close({ message, action: choice.action });
      else await thread.actions.react(message, choice.mark);
    },
  };

  return (
    <section className={styles.page} data-testid="chat-information">
      <header className={styles.header}>
        <IconButton
          data-testid="page-back"
          icon={<ArrowBack aria-hidden="true" />}
          label="Back"
          onClick={() => close()}
        />
        <h1 dir="auto">{name}</h1>
      </header>
      <div className={styles.head}>
        {look.badge}
        <strong dir="auto">{name}</strong>
        {details && <p>{details}</p>}
      </div>
      <Tabs.Root
        className={styles.tabs}
        defaultValue={headings[0]}
        onValueChange={(one) => information.load(one)}
      >
        <Tabs.List className={styles.bar} aria-label="In this conversation">
          {headings.map((heading) => (
            <Tabs.Tab key={heading} value={heading} className={styles.tab}>
              {withCount(heading, state)}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        <VoicePlayerBar className={styles.voiceBar} priority={2} />
        {headings.map((heading) => (
          <Tabs.Panel key={heading} value={heading} className={styles.panel}>
            <HeadingBody
              {...{ heading, state, actions }}
              onPerson={thread.inputs.openPerson}
              onRetry={() => information.load(heading)}
            />
          </Tabs.Panel>
        ))}
      </Tabs.Root>
    </section>
  );
}
