import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { useValue } from '../../ui/useValue.ts';

/** The newer version that the person may take or leave, or has to take. Null while there is none. */
export function useUpdateOnOffer() {
  const { gate, fields } = useValue(AnUpdateOnOffer.latest);
  const isRequired = gate === 'mustUpdate';
  if (!isRequired && !AnUpdateOnOffer.worthOffering) return null;
  const version = fields.version.trim();
  const headline = version ? `Corvane ${version} is ready` : 'A newer Corvane is ready';
  return { ...fields, isRequired, version, headline, notes: fields.notes.trim() };
}
