import { expect, it, vi } from 'vitest';
import { writes } from '../../server/chat/verbs.fixture.ts';
import { wakeAnswer } from '../../server/wake/wakeEvents.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ChatCache } from '../chat/ChatCache.ts';
import { ChatThread } from '../conversation/thread/ChatThread.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { SystemNotices } from '../notifications/SystemNotices.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { alertsInTest } from './AlertsInTest.fixture.ts';
import { AlertCentre } from './centre/AlertCentre.ts';
import { NewMessageWatch } from './live/NewMessageWatch.ts';

type Where = Parameters<typeof writes>[2];

/** Jonas looks at the app, which has seen what stood there before. */
async function start() {
  const { server, store, posted, switchTo } = await alertsInTest();
  const visit = AccountVisit.current.value ?? expect.fail('Nobody is in.');
  const watch = new NewMessageWatch(visit, store);
  const centre = new AlertCentre();
  const toasts = vi.spyOn(AppNotifications.instance, 'show');
  centre.setOnScreen(true);
  await watch.look();
  return {
    visit,
    switchTo,
    look: () => watch.look(),
    lookAtIt: () => centre.setOnScreen(true),
    putAway: () => centre.setOnScreen(false),
    /** Gives the message's id, and how its alert comes, which may be late. */
    amaraWrites(where: Where) {
      const { id } = writes(server, 'amara', where, 'The gate is open');
      const alert = server.organisation.wake.events.find(
        ({ personId, news }) => personId === 2 && news.data?.message_id === id,
      );
      return { id, alertComes: () => centre.raiseUnlessAnswered(wakeAnswer(alert ?? expect.fail('None.'))) };
    },
    async reads(conversation: ConversationId) {
      const thread = new ChatThread(visit, { conversation, mayRead: true, openPerson() {} });
      thread.open();
      await vi.waitFor(() => expect(thread.state.value.messages).not.toEqual([]));
      thread.close();
    },
    async told() {
      await new Promise(setImmediate);
      await SystemNotices.instance.sent('');
      return [
        ...toasts.mock.calls.splice(0).map(() => 'toast'),
        ...posted.splice(0).map(() => 'notification'),
      ];
    },
  };
}

it.each<[Where, ConversationId, whileLooking: string[]]>([
  [{ to: 'jonas' }, { scope: 'private', peer: 1 }, []],
  ['team', { scope: 'team' }, []],
  [{ group: 1 }, { scope: 'group', groupId: 1 }, ['toast']],
])('tells once of a message in %j, where the person is', async (where, conversation, whileLooking) => {
  const { amaraWrites, look, putAway, reads, told } = await start();
  await amaraWrites(where).alertComes();
  expect(await told()).toEqual(whileLooking);
  putAway();
  expect(await told()).toEqual(whileLooking.length > 0 ? [] : ['notification']);
  await look();
  expect(await told()).toEqual([]);

  const { alertComes } = amaraWrites(where);
  await reads(conversation);
  await look();
  await alertComes();
  expect(await told()).toEqual([]);
});

it('tells of a message no second time when its alert comes after its toast', async () => {
  const { amaraWrites, look, putAway, told } = await start();
  const { alertComes } = amaraWrites('team');
  await look();
  expect(await told()).toEqual(['toast']);
  putAway();
  await alertComes();
  expect(await told()).toEqual([]);
});

it('raises nothing again that was deleted, is old by now, or was for the account before', async () => {
  const { visit, amaraWrites, lookAtIt, putAway, switchTo, told } = await start();
  const { id, alertComes } = amaraWrites('team');
  await alertComes();
  ChatCache.of(visit).wasDeleted(id);
  putAway();
  expect(await told()).toEqual([]);

  lookAtIt();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await amaraWrites('team').alertComes();
  vi.advanceTimersByTime(31_000);
  putAway();
  expect(await told()).toEqual([]);

  lookAtIt();
  await amaraWrites('team').alertComes();
  await switchTo('mei');
  putAway();
  expect(await told()).toEqual([]);
});
