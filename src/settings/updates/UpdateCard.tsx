import UpdateIcon from '~icons/material-symbols/system-update-alt-rounded';
import { ZelkActionCard } from '../../ui/elements/ZelkActionCard.tsx';
import { Pages } from '../../ui/pages/Pages.ts';
import { useUpdateOnOffer } from './useUpdateOnOffer.ts';

/** Stands on the "me" tab while a newer version is on offer. */
export function UpdateCard() {
  const offer = useUpdateOnOffer();
  if (!offer) return null;
  return (
    <ZelkActionCard
      title={offer.headline}
      hint="See what changed, and get it"
      icon={UpdateIcon}
      chevron
      onTap={() => Pages.goTo('/new_version')}
    />
  );
}
