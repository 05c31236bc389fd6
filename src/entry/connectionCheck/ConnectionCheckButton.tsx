/*
 * Opens the connection check for the address it is given, as that address stands at the moment of
 * the press.
 */
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ConnectionCheckSheet } from './ConnectionCheckSheet.tsx';

export function ConnectionCheckButton({ address }: { address: string }) {
  return (
    <Button kind="text" wide onClick={() => ConnectionCheckSheet.open(address)}>
      {t('check.open')}
    </Button>
  );
}
