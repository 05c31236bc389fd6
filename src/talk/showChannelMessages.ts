import { type Subscription, skip } from 'rxjs';
import MessageIcon from '~icons/material-symbols/chat-rounded';
import type { MessageBloc } from '../channel/bloc/MessageBloc.ts';
import { notice } from '../messages/alerts/phrasings.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { fillIn } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** What somebody writes to the channel from now on is shown once, in passing. */
export function showChannelMessages(messages: Pick<MessageBloc, 'state' | 'empty'>): Subscription {
  return messages.state.pipe(skip(1)).subscribe((state) => {
    if (state.kind !== 'SocketMessagesUpdated') return;
    const { name, socketId, message } = state.newest;
    const names = DirectoryNames.instance;
    // Without a name, their words would look like the app's own.
    const who = names.labelOver(socketId, name);
    const words = message ? fillIn('{who}: {message}', { who, message }) : who;
    AppNotifications.instance.info(words, {
      icon: MessageIcon,
      whenLocked: notice('wake.message'),
      from: names.whoIsOver(socketId) || who,
      priority: 'low',
    });
    messages.empty();
  });
}
