import { t } from '../texts/PttLocalizations.ts';
import { AppLoadingIndicator } from './AppLoadingIndicator.tsx';

/** The loading badge where there is nothing more to say. */
export function LoadingView() {
  return <AppLoadingIndicator message={t('loading')} />;
}
