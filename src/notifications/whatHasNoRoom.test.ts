/*
 * Checks the order in which notifications give way when there are more of them than places.
 */
import { expect, it } from 'vitest';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { NoticeRoute } from './NoticeRoute.ts';
import { whatHasNoRoom } from './whatHasNoRoom.ts';

const { decode, encode, forAlert } = NoticeRoute;
const writes = (actorUserId: number | null, where: Partial<AppAlert>) =>
  AppAlert.of({ kind: 'message', title: 'Title', actorUserId, messageId: 1, ...where });
const team = { scope: 'team' } as const;
const group = { scope: 'group', groupId: 3 } as const;
const privately = { scope: 'private' } as const;

it('takes away first what somebody has followed up, and last what stands for itself', () => {
  const notice = AppAlert.of({ kind: 'broadcast', title: 'Evacuate', noticeId: '7' });
  const waiter = () => writes(null, privately);
  const before = {
    notice,
    tableFour: waiter(),
    tableFive: waiter(),
    meiAlone: writes(4, privately),
    meiBefore: writes(4, team),
    kofi: writes(5, team),
    inNoChat: writes(null, { messageId: 0, wakeId: '9' }),
    kofiInAnother: writes(5, group),
    mei: writes(4, team),
  };
  // Finds the name of a case by its object; one of the nameless waiters would come out as
  // undefined and fail the test.
  const nameOf = new Map<AppAlert, string>(Object.entries(before).map(([name, alert]) => [alert, name]));
  const inTurn = ['meiBefore', 'kofi', 'inNoChat', 'kofiInAnother', 'mei', 'meiAlone', 'notice', 'tableFour'];
  // Nine named and eleven nameless make 20. Twelve may stay, so eight go, and of the named only
  // `tableFive` is left.
  const after = Array.from({ length: 3 + inTurn.length }, waiter);
  // The route goes through its encoded form, since that is all a shown notification still carries.
  const routeOf = (alert: AppAlert) => decode(encode(forAlert(alert)));
  // Those of equal worth keep the order of their coming, so the list is compared as it stands.
  expect(whatHasNoRoom([...nameOf.keys(), ...after], routeOf).map((one) => nameOf.get(one))).toEqual(inTurn);
});
