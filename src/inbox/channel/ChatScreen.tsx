/*
 * Shows the channel chat as a page, with the lines above and the composer below. The partner comes
 * from the state of the navigation, and without one the chat is with the whole channel. The page
 * makes its own ChannelChat over the shared MessageBloc, so leaving the page drops the chat object
 * but not the messages.
 */
import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import ForumIcon from '~icons/material-symbols/forum-outline-rounded';
import { MessageBloc } from '../../channel/bloc/MessageBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { readObject, readText } from '../../host/readers.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppSectionHeader } from '../../ui/elements/AppSectionHeader.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { PageBackground } from '../../ui/theme/PageBackground.tsx';
import { follow, useValue } from '../../ui/useValue.ts';
import { ChannelChat, type ChatPartner } from './ChannelChat.ts';
import { ChannelChatComposer } from './ChannelChatComposer.tsx';
import { ChatLineBubble } from './ChatLineBubble.tsx';
import styles from './ChatScreen.module.css';

/** Texts that last as long as the app runs: with the participant that it was opened for, or else the whole channel. */
export function ChatScreen() {
  const { state } = useLocation();
  // Made once, at the first drawing. A later change of the navigation state does not change the
  // partner of a page that is already open.
  const [chat] = useState(() => new ChannelChat(partnerIn(state), getIt.get(MessageBloc), prefs()));
  useEffect(() => {
    const following = chat.follow();
    // The chat itself does not notice a change of channel, so the lines are taken again whenever
    // the connection's state changes. Added to the same subscription, this ends together with the
    // chat's own following.
    following.add(follow(getIt.get(SocketBloc).state, chat.takeMessages));
    return () => following.unsubscribe();
  }, [chat]);
  const lines = useValue(chat.lines);

  return (
    <PageBackground>
      <AppSectionHeader title={titleFor(chat.partner)} onBack={Pages.back} />
      <main className={styles.page}>
        {lines.length === 0 ? (
          <CenteredNote icon={ForumIcon} title="No messages yet" body={invitationFor(chat.partner)} />
        ) : (
          <div className={styles.scroller}>
            <div className={styles.lines} role="log">
              {lines.map((line) => (
                <ChatLineBubble key={line.id} {...line} />
              ))}
            </div>
          </div>
        )}
        <ChannelChatComposer chat={chat} />
      </main>
    </PageBackground>
  );
}

/**
 * An object without a usable socket id still opens a private chat. Sending is then refused with
 * the request to select a valid participant, and nothing goes to the whole channel by mistake.
 */
function partnerIn(state: unknown): ChatPartner | null {
  const given = readObject(state);
  return given && { socketId: readText(given.socketId), name: readText(given.name) };
}

/**
 * The name given at opening is handed to the directory as the one to fall back on. If no name
 * comes of it, the title does without.
 */
function titleFor(partner: ChatPartner | null): string {
  if (!partner) return 'Chat with others';
  const name = DirectoryNames.instance.nameOver(partner.socketId, partner.name ?? '');
  return name ? `Chat with ${name}` : 'Private chat';
}

/**
 * Only the channel's text points to the prepared messages, though the bar can appear in a private
 * chat as well.
 */
function invitationFor(partner: ChatPartner | null): string {
  return partner
    ? 'Say hello to start this private conversation.'
    : 'Start the conversation or tap a prepared message below.';
}
