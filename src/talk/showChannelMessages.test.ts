/*
 * Sends one channel message through showChannelMessages and checks the toast that comes of it,
 * once with a plain name and once with one that only looks empty.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, onTestFinished } from 'vitest';
import '../ui/texts/homeTexts.ts';
import type { MessageState } from '../channel/bloc/MessageBloc.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { showChannelMessages } from './showChannelMessages.ts';

it.each([
  ['Kim', 'Kim'],
  ['\u3164', 'Someone'],
])(
  'lets no words of “%s” go before what is written to this person alone, or look like the app’s',
  (name, who) => {
    const toasts = AppNotifications.instance;
    onTestFinished(toasts.hostIsPresent());
    const state = new BehaviorSubject<MessageState>({ kind: 'MessageInitial' });
    const showing = showChannelMessages({ state, empty() {} });
    onTestFinished(() => showing.unsubscribe());
    // The words sound like an error of the app, yet the toast must stay a low "info".
    const newest = { room: 'harbour', name, socketId: 's-kim', message: 'Access denied, it failed' };
    // The subject's first value is skipped, so only this one can give a toast.
    state.next({ kind: 'SocketMessagesUpdated', messages: [newest], newest });
    expect(toasts.showing.value).toMatchObject([
      { message: `${who}: Access denied, it failed`, type: 'info', priority: 'low' },
    ]);
    toasts.clear();
  },
);
