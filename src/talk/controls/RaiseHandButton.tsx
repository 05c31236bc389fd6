/*
 * Shows whether one's own hand is up, and asks the socket for the opposite when it is pressed. The
 * button keeps no state: `isMyHandUp` looks the hand up in the participants' `handStatus` under
 * the stored `socket_id`. The look therefore changes when `ParticipantsBloc` has a new state, not
 * at the press itself.
 */
import HandIcon from '~icons/material-symbols/front-hand-outline-rounded';
import RaisedIcon from '~icons/material-symbols/front-hand-rounded';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { CircleIconButton } from '../CircleIconButton.tsx';
import { PttControlStyle } from '../PttControlStyle.ts';
import { isMyHandUp } from '../raisedHands.ts';

export function RaiseHandButton() {
  const { handStatus } = useValue(getIt.get(ParticipantsBloc).state);
  const isRaised = isMyHandUp(handStatus, prefs().getStringValue('socket_id') ?? '');
  return (
    <CircleIconButton
      label={t('ptt.raise')}
      icon={isRaised ? <RaisedIcon /> : <HandIcon />}
      attention={isRaised}
      {...(isRaised && { color: PttControlStyle.alarm, iconColor: '#ffffff' })}
      data-testid="ptt-raise-hand"
      onTap={() => getIt.get(SocketBloc).sendHandStatus(!isRaised)}
    />
  );
}
