import SosIcon from '~icons/material-symbols/sos-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';
import { openSOS } from '../sos/openSOS.ts';

export function SosButton() {
  return (
    <CircleIconButton
      label={t('ptt.sos')}
      icon={<SosIcon />}
      iconColor={PttControlStyle.danger}
      onTap={() => void openSOS()}
    />
  );
}
