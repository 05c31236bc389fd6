import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { useValue } from '../../ui/useValue.ts';

/** The newer version that the person may take or leave. Null while there is none. */
export function useUpdateOnOffer() {
  const { fields } = useValue(AnUpdateOnOffer.latest);
  if (!AnUpdateOnOffer.worthOffering) return null;
  const version = fields.version.trim();
  const headline = version ? `Corvane ${version} is ready` : 'A newer Corvane is ready';
  return { ...fields, version, headline, notes: fields.notes.trim() };
}
