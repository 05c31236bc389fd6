import { ServerAddress } from '../../network/ServerAddress.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { PanelCodeResolveException, type PanelCodeResolver } from './PanelCodeResolver.ts';
import type { ServerProfileEntity } from './ServerProfileEntity.ts';

/** Kept for each server, so that nobody types an address twice, also after everybody has signed out. */
export const typedAddressKey = ({ id }: Pick<ServerProfileEntity, 'id'>): PlainKey =>
  `typed_server_address::${id}`;

/** Where a server is asked to prove itself again. */
export const typedAddressOf = (store: SharedPrefsStorageService, profile: ServerProfileEntity): string =>
  store.getStringValue(typedAddressKey(profile)) ?? new URL(profile.baseUrl).host;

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
