import type { BioOutcome, CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';

export const longestName = 60;

export interface AboutYouResult {
  /** The name in force after the save. */
  readonly displayName: string;
  /** A new name is in force. */
  readonly nameSaved: boolean;
  /** New words were accepted, even if they wait for a manager. */
  readonly bioSaved: boolean;
  readonly bioWaiting: boolean;
  readonly nameWaiting: boolean;
}

interface Words {
  readonly name: string;
  readonly bio: string;
}

/** Sends what differs from what is on file, the name first. The result tells what was saved before a problem. */
export async function saveAboutYou(
  service: Pick<CustomerProfileService, 'setDisplayName' | 'setBio'>,
  typed: Words,
  onFile: Words,
  mayChangeName: boolean,
): Promise<{ result: AboutYouResult; problem?: TextKey }> {
  const [name, bio] = [typed.name.trim(), typed.bio.trim()];
  let result: AboutYouResult = {
    displayName: onFile.name.trim(),
    nameSaved: false,
    bioSaved: false,
    bioWaiting: false,
    nameWaiting: false,
  };
  const problem = mayChangeName && problemWithName(name);
  if (problem) return { result, problem };

  if (mayChangeName && name !== result.displayName) {
    const outcome = await service.setDisplayName(name);
    if (!outcome.saved) return { result, problem: whyNotSaved('name', outcome) };
    const { displayName, waiting } = outcome;
    result = { ...result, displayName, nameSaved: !waiting, nameWaiting: waiting };
  }
  if (bio === onFile.bio.trim()) return { result };
  const outcome = await service.setBio(bio);
  if (!outcome.saved) return { result, problem: whyNotSaved('bio', outcome) };
  return { result: { ...result, bioSaved: true, bioWaiting: outcome.waiting } };
}

function problemWithName(name: string): TextKey | null {
  if (name.length < 2) return 'aboutYou.nameTooShort';
  if (name.length > longestName) return 'aboutYou.nameTooLong';
  return /[<>]/.test(name) ? 'aboutYou.nameBadSigns' : null;
}

function whyNotSaved(what: keyof Words, { offline, refused, unsure }: BioOutcome): TextKey {
  if (unsure) return 'action.unsure';
  if (offline) return `aboutYou.${what}Unreachable`;
  return refused ? `aboutYou.${what}NotAllowed` : `aboutYou.${what}Refused`;
}
