/*
 * Lets people edit their name and bio and saves both in one go. Each field starts from what is on
 * file, the preview follows the typing, and a save hands the typed and the filed values to
 * saveAboutYou. Its result may be partial, so the parts that were taken are passed to MyAccount
 * even when a problem keeps the sheet open. What the profile allows decides whether a field or an
 * explanation is shown.
 */
import { type FormEvent, type KeyboardEvent, useState } from 'react';
import BadgeIcon from '~icons/material-symbols/badge-outline-rounded';
import ErrorIcon from '~icons/material-symbols/error-outline-rounded';
import { AvatarChoices } from '../../account/profile/AvatarChoices.ts';
import type { CustomerProfileService } from '../../account/profile/CustomerProfileService.ts';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { TextField } from '../../ui/controls/TextField.tsx';
import type { CloseModal } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { useValue } from '../../ui/useValue.ts';
import { AboutYouPreview, type PreviewFacts } from './AboutYouPreview.tsx';
import { ProfileNote } from './ProfileNote.tsx';
import styles from './profileSheets.module.css';
import { type AboutYouResult, longestName, saveAboutYou } from './saveAboutYou.ts';
import { useOwnProfile } from './useOwnProfile.ts';

interface AboutYouSheetProps extends PreviewFacts {
  profileService: CustomerProfileService;
  displayName: string;
  close: CloseModal<AboutYouResult>;
}

/** Where people change their name and the few words about them. */
export function AboutYouSheet({ profileService, displayName, close, ...facts }: AboutYouSheetProps) {
  // Undefined while it loads, and null when there is no profile to go by. Both leave the name
  // editable.
  const profile = useOwnProfile(profileService);
  const standing = useValue(MyAccount.instance.standing);
  const [name, setName] = useState(displayName);
  // Kept in state since a save can take the name and still fail on the bio. The next try must then
  // start from the name in the last result, not from the one the sheet was opened with.
  const [nameOnFile, setNameOnFile] = useState(displayName);
  // Until the person types, the field follows what is on file.
  const [typedBio, setTypedBio] = useState<string>();
  const [isSaving, setSaving] = useState(false);
  const [problem, setProblem] = useState<TextKey>();
  // Until the profile is there, the bio that the account already knows stands in for it.
  const onFile = { name: nameOnFile, bio: profile ? AvatarChoices.bioOnFile(profile) : standing.bio };
  // Only undefined falls back to the file. A bio that was cleared is '' and stays empty, so it can
  // be saved that way.
  const bio = typedBio ?? onFile.bio;
  const mayChangeName = profile?.mayChangeName ?? true;

  // Runs for the button and for Enter in the form alike. A second submit during a save is ignored.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isSaving) return;
    setSaving(true);
    setProblem(undefined);
    // The result tells per field what was taken. A bio that was saved but still waits sets only
    // 'bio_waiting'; the text itself is passed on once it is saved without waiting, so the account
    // doesn't show words that are still held back.
    const { result, problem } = await saveAboutYou(profileService, { name, bio }, onFile, mayChangeName);
    // What the server took counts, also when the rest failed or the sheet is gone by now.
    void MyAccount.instance.heard(prefs(), {
      ...(result.nameSaved && { display_name: result.displayName }),
      ...(result.bioSaved && { bio_waiting: result.bioWaiting }),
      ...(result.bioSaved && !result.bioWaiting && { bio: bio.trim() }),
    });
    // The saving state is left on here, so the buttons stay locked while the sheet closes.
    if (!problem) return close(result);
    // From here on the sheet stays open for another try, with the typed words untouched.
    setNameOnFile(result.displayName);
    setProblem(problem);
    setSaving(false);
  };

  return (
    <>
      <SheetHeading title={t('me.editProfile')} />
      <form className={styles.body} onSubmit={save}>
        <AboutYouPreview {...facts} name={name.trim()} bio={bio.trim()} />
        {mayChangeName ? (
          <div data-first-focus data-testid="about-name">
            <TextField
              label={t('aboutYou.name')}
              hint={t('aboutYou.nameHint')}
              leading={<BadgeIcon aria-hidden="true" />}
              value={name}
              maxLength={longestName}
              autoCapitalize="words"
              onKeyDown={goOnToTheBio}
              onValueChange={(typed) => {
                // The old problem is cleared as soon as the name is edited, since it may no longer
                // hold.
                setName(withoutBrackets(typed));
                setProblem(undefined);
              }}
            />
          </div>
        ) : (
          <NotYoursToChange label="aboutYou.name" why="aboutYou.nameSetForYou" />
        )}
        <BioField profile={profile} bio={bio} onType={(typed) => setTypedBio(withoutBrackets(typed))} />
        {problem && (
          <p className={styles.note} data-tone="error" role="alert">
            <ErrorIcon aria-hidden="true" />
            {t(problem)}
          </p>
        )}
        <div className={styles.answers}>
          <Button kind="outlined" type="button" disabled={isSaving} onClick={() => close()}>
            {t('action.cancel')}
          </Button>
          <Button type="submit" busy={isSaving} data-testid="about-save">
            {t('action.save')}
          </Button>
        </div>
      </form>
    </>
  );
}

/**
 * Takes angle brackets out while typing: 'Jo <3' becomes 'Jo 3'.
 */
const withoutBrackets = (typed: string) => typed.replace(/[<>]/g, '');

/**
 * Makes Enter in the name field move to the bio instead of submitting the form.
 */
function goOnToTheBio(event: KeyboardEvent<HTMLInputElement>): void {
  const bio = event.currentTarget.form?.querySelector('textarea');
  // While an input method is composing, Enter confirms the word and must not move the focus. If
  // there is no textarea, because the bio is loading or switched off, Enter keeps its usual effect
  // and submits the form.
  if (event.key !== 'Enter' || event.nativeEvent.isComposing || !bio) return;
  event.preventDefault();
  bio.focus();
}

interface BioFieldProps {
  /**
   * Undefined means still loading, null means loaded without a profile; BioField treats the two
   * differently.
   */
  profile: AvatarChoices | null | undefined;
  bio: string;
  onType: (bio: string) => void;
}

/**
 * Goes through three cases in order: a spinner while loading, an explanation when the bio is
 * switched off, and otherwise the field. A null profile gets the field too, with a limit of 180
 * and no note.
 */
function BioField({ profile, bio, onType }: BioFieldProps) {
  if (profile === undefined) {
    return (
      <div className={styles.waiting}>
        <Spinner size={28} />
      </div>
    );
  }
  if (profile && !profile.mayWriteBio) {
    // The reason is worded differently when the name can still be changed, so that the sheet
    // doesn't sound locked as a whole.
    const why = profile.mayChangeName ? 'aboutYou.bioOffNameYours' : 'aboutYou.bioOff';
    return <NotYoursToChange label="aboutYou.bio" why={why} />;
  }
  return (
    <>
      <div data-testid="about-bio">
        <TextField
          label={t('aboutYou.bio')}
          hint={t('aboutYou.bioHint')}
          lines={3}
          maxLength={profile?.bioLimit ?? 180}
          value={bio}
          onValueChange={onType}
        />
      </div>
      {profile && <BioNote profile={profile} />}
    </>
  );
}

/**
 * A message that came with the profile wins over the general hint that a bio is checked first.
 */
function BioNote({ profile }: { profile: AvatarChoices }) {
  if (profile.bioMessage) {
    return <ProfileNote waiting={AvatarChoices.bioIsWaiting(profile)}>{profile.bioMessage}</ProfileNote>;
  }
  const words = profile.mayChangeName ? 'aboutYou.checkedWithName' : 'aboutYou.checked';
  // Without a required check this is false, and React draws nothing for it.
  return profile.bioReviewRequired && <ProfileNote>{t(words)}</ProfileNote>;
}

/**
 * Takes the place of a field, with the same label, so the person learns why there is nothing to
 * type.
 */
function NotYoursToChange({ label, why }: { label: TextKey; why: TextKey }) {
  return (
    <>
      <h3 className={styles.label}>{t(label)}</h3>
      <ProfileNote>{t(why)}</ProfileNote>
    </>
  );
}
