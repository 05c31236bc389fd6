// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { firstValueFrom, Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { MessageBloc } from '../../channel/bloc/MessageBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { storeAll } from '../../storage/memoryBackends.fixture.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChannelChat } from './ChannelChat.ts';
import { ChannelChatComposer } from './ChannelChatComposer.tsx';

// Without this, the field of the previous case would stay in the page and getByRole would find
// more than one.
afterEach(cleanup);

// Only a true answer lets the sent text go. False and null both bring it back, in front of what
// was written since, or alone when nothing was.
it.each([
  [true, 'Wait', 'Wait'],
  [false, '', 'On our way'],
  [null, 'Wait', 'On our way\nWait'],
])('after an answer of %s to what was sent, and %j written since, holds %j', async (isSent, since, then) => {
  vi.spyOn(AppNotifications.instance, 'error').mockImplementation(() => {});
  const { store } = await AccountInTest.start();
  const onAChannel = { room_name: 'harbour', display_name: 'Ada', socket_id: 'me' };
  await storeAll(store, { active_server_id: 'local_mock', ...onAChannel });
  // Lets the test decide when the answer comes, so that something can be written between sending
  // and answer.
  const answer = new Subject<boolean | null>();
  const holder = new MessageBloc({ ...noSocketRepository, message: () => firstValueFrom(answer) });
  render(<ChannelChatComposer chat={new ChannelChat(null, holder, store)} />);
  const field = screen.getByRole<HTMLTextAreaElement>('textbox');
  const write = (value: string) => fireEvent.change(field, { target: { value } });
  write('On our way');
  // The first picks a word of an input method. The second is a phone's "Send", which comes while the last word is composed.
  fireEvent.keyDown(field, { key: 'Enter', keyCode: 229 });
  expect(field.value).toBe('On our way');
  // Marked as composing and yet sent: key code 13 is a real Enter, unlike the 229 above.
  fireEvent.keyDown(field, { key: 'Enter', keyCode: 13, isComposing: true });
  expect(field.value).toBe('');
  write(since);
  // Waiting inside act lets the promise settle and the field be drawn before it is read.
  await act(async () => answer.next(isSent));
  expect(field.value).toBe(then);
});
