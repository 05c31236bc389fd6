import { BehaviorSubject } from 'rxjs';
import { expect, it, onTestFinished } from 'vitest';
import '../ui/texts/homeTexts.ts';
import type { MessageState } from '../channel/bloc/MessageBloc.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { showChannelMessages } from './showChannelMessages.ts';

it('lets no words that somebody writes go before what is written to this person alone', () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  const state = new BehaviorSubject<MessageState>({ kind: 'MessageInitial' });
  const showing = showChannelMessages({ state, empty() {} });
  onTestFinished(() => showing.unsubscribe());
  const newest = { room: 'harbour', name: 'Kim', socketId: 's-kim', message: 'Access denied, it failed' };
  state.next({ kind: 'SocketMessagesUpdated', messages: [newest], newest });
  expect(toasts.showing.value).toMatchObject([
    { message: 'Kim: Access denied, it failed', type: 'info', priority: 'normal' },
  ]);
  toasts.clear();
});
