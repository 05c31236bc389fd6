import { Subject, Subscription } from 'rxjs';
import type { StayEvents } from './StayEvents.ts';

/** Whatever one tells, the other tells too, as long as the subscription lasts. */
export function passOn(from: StayEvents, to: StayEvents): Subscription {
  const following = new Subscription();
  for (const [name, stream] of Object.entries(from)) {
    const same: unknown = Reflect.get(to, name);
    if (!(stream instanceof Subject && same instanceof Subject)) continue;
    following.add(stream.subscribe((news) => same.next(news)));
  }
  return following;
}
