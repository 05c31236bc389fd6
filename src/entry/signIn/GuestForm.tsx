/*
 * Lets a visitor in by name, and by a code where the server asks for one. The texts and the fields
 * follow guestDoor, while what is typed is bound to the flow and submitted by flow.visit().
 */
import { TextField } from '../../ui/controls/TextField.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { guestTerms, guestTitle } from './guestTerms.ts';
import type { SignInFlow } from './SignInFlow.ts';
import { SignInPanel } from './SignInPanel.tsx';
import { useFields } from './useFields.ts';

export function GuestForm({ flow }: { flow: SignInFlow }) {
  // guestDoor can be missing while the form is open. The title then falls back to a general one,
  // and the intro says that guests are not let in.
  const { guestDoor } = useValue(flow.ways);
  // A notice silences both that intro and the line about a full house, so that they don't compete
  // with it. The terms of an open door stay.
  const { notice } = useValue(flow.state);
  const field = useFields(flow);
  return (
    <SignInPanel
      flow={flow}
      title={guestDoor ? guestTitle(guestDoor) : t('guest.joinThisBranch')}
      intro={(guestDoor || !notice) && <p>{guestDoor ? guestTerms(guestDoor) : t('guest.off')}</p>}
      submit={t('guest.join')}
      onSubmit={() => flow.visit()}
    >
      {guestDoor && !guestDoor.placeFree && !notice && <p role="status">{t('guest.full')}</p>}
      <TextField
        {...field('name')}
        label={t('guest.name')}
        hint={t('guest.nameHint')}
        helper={t('guest.nameShown')}
        autoComplete="nickname"
        enterKeyHint={guestDoor?.needsCode ? undefined : 'go'}
      />
      {guestDoor?.needsCode && (
        <TextField
          {...field('guestCode')}
          label={t('guest.code')}
          helper={t('guest.codeHint')}
          autoCapitalize="none"
          autoComplete="one-time-code"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="go"
        />
      )}
    </SignInPanel>
  );
}
