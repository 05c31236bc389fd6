import {
  PanelCodeResolveException,
  type PanelCodeResolver,
} from '../../account/servers/PanelCodeResolver.ts';
import { ServerAddress } from '../../network/ServerAddress.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

export const isPanelCode = (address: string): boolean => !/[./:]/.test(address);

/** The host of the server behind a tidy address or panel code. */
export async function hostFor(
  address: string,
  panelCodes: Pick<PanelCodeResolver, 'resolve'>,
): Promise<string> {
  if (!isPanelCode(address)) return ServerAddress.split(address).host;
  return (await panelCodes.resolve(address)).customerDomain;
}

/** Why there was no server behind a panel code. */
export function panelCodeProblem(error: unknown): string {
  const reason = error instanceof PanelCodeResolveException ? error.code : null;
  if (reason === 'panel_code_required') return t('signIn.enterPanelCode');
  return t(reason === 'panel_code_not_found' ? 'signIn.codeNotFound' : 'signIn.codeServiceUnreachable');
}
