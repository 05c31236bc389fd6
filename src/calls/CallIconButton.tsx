import CallIcon from '~icons/material-symbols/call-rounded';
import { IconButton, type IconButtonProps } from '../ui/controls/IconButton.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { CallPage } from './screen/CallPage.tsx';
import { useIsOnACall } from './useIsOnACall.ts';

interface CallIconButtonProps extends IconButtonProps {
  /** False for whoever may not call: they may have been called. */
  isOffered: boolean;
}

/** Calls whoever a page is about. It has no bar, so while a call runs this shows it, and leads back into it. */
export function CallIconButton({ isOffered, ...usual }: CallIconButtonProps) {
  if (!useIsOnACall()) return isOffered && <IconButton {...usual} />;
  return (
    <IconButton
      kind="filled"
      icon={<CallIcon aria-hidden="true" />}
      label={t('call.goBack')}
      data-testid="back-to-the-call"
      onClick={CallPage.returnToTheCall}
    />
  );
}
