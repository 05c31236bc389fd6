/*
 * Draws a shared live position as a card, joining the share that came with the message to what
 * this device's own keeper reports.
 */
import { AccountVisit } from '../../../account/visit/AccountVisit.ts';
import { LivePlaceKeeper } from '../../../chat/LivePlaceKeeper.ts';
import type { LivePlace } from '../../../messages/LivePlace.ts';
import { LivePlaceCard } from '../../../places/cards/LivePlaceCard.tsx';
import { useValue } from '../../../ui/useValue.ts';
import type { BubbleProps } from '../BubbleProps.ts';

/** The message knows what the server has; only this device knows that it sends nothing. */
export function LivePlaceInABubble({ share, bubble }: { share: LivePlace; bubble: BubbleProps }) {
  const { message, actions } = bubble;
  const keeper = LivePlaceKeeper.of(useValue(AccountVisit.current));
  // One flag for the whole keeper. The comparison of message ids below confines it to the bubbles
  // whose shares are running here, so that others do not show a refusal.
  const isRefused = useValue(keeper.isRefused);
  return (
    <LivePlaceCard
      place={share}
      mine={message.mine}
      isRefused={isRefused && keeper.running.some(({ messageId }) => messageId === message.id)}
      onOpen={(place) => actions.openPlace(message, place)}
      onStop={() => actions.stopSharing(message)}
    />
  );
}
