import SosIcon from '~icons/material-symbols/sos-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';
import { openSOS } from '../sos/openSOS.ts';

const byItself = { color: PttControlStyle.alarm, iconColor: '#ffffff', large: true };
const amongOthers = { iconColor: PttControlStyle.danger, labelIsShown: true };

/** `isByItself`: off the channel, beside the way in. On it, it is one of the quick controls. */
export function SosButton({ isByItself = false }: { isByItself?: boolean }) {
  const press = () => {
    // Back on the channel, the space bar is meant to talk, and must not call for help once more.
    if (!isByItself && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    void openSOS();
  };
  return (
    <CircleIconButton
      label={t('ptt.sos')}
      icon={<SosIcon />}
      {...(isByItself ? byItself : amongOthers)}
      data-sure-press="sos"
      onTap={press}
    />
  );
}
