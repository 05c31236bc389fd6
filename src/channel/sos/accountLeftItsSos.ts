import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { OwnSos } from './OwnSos.ts';
import { SosCountdownStore } from './SosCountdownStore.ts';
import { UnfinishedSos } from './UnfinishedSos.ts';

/** Perhaps on a page that had not taken its call for help up. Nothing goes out by itself when the account comes back. */
export async function accountLeftItsSos(store: SharedPrefsStorageService, scopeId: string): Promise<void> {
  const unfinished = UnfinishedSos.read(store, scopeId);
  let { stands } = unfinished;
  if (SosCountdownStore.readActive(store, scopeId)) {
    void SosCountdownStore.clear(store, scopeId);
    stands ??= { kind: 'notSent', why: t('sos.notSentSignIn') };
  }
  if (stands && OwnSos.isOn(stands)) stands = { kind: 'stopped' };
  await UnfinishedSos.keep(store, scopeId, { ...unfinished, stands });
}
