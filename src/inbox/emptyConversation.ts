import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { isPassingFailure } from '../chat/ChatResult.ts';
import type { CustomerChatService } from '../chat/CustomerChatService.ts';
import { LivePlaceKeeper } from '../chat/LivePlaceKeeper.ts';
import type { Peer } from '../chat/requests/scopeParams.ts';
import { sayNotDone } from '../conversation/actions/sayNotDone.ts';
import type { HowToEmpty } from './MayEmpty.ts';

const notAskedFor = { kind: 'offline' } as const;

/** Whether the server has emptied it. A failure is told. */
export async function emptyConversation(
  chat: Pick<CustomerChatService, 'clearConversation'>,
  peer: Peer,
  how: HowToEmpty,
): Promise<boolean> {
  // With the cards gone, the person could not stop sharing where they are.
  const shares = await LivePlaceKeeper.of(AccountVisit.current.value).stopAll({ scope: 'private', peer });
  const result = isPassingFailure(shares) ? notAskedFor : await chat.clearConversation(peer, how === 'both');
  sayNotDone(result, 'That chat could not be deleted.');
  return result.kind === 'ok';
}
