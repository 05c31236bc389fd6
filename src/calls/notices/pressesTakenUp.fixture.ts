import { type CallNoticePress, CallNotifications } from './CallNotifications.ts';

/** For tests: what was pressed while nothing listened for it. */
export async function pressesTakenUp(): Promise<CallNoticePress[]> {
  const notices = CallNotifications.instance;
  const taken: CallNoticePress[] = [];
  const listening = notices.pressed.subscribe((press) => press && taken.push(press));
  await notices.takeUpAnyPressThatDidNotLand();
  listening.unsubscribe();
  notices.pressed.next(null);
  return taken;
}
