/*
 * Builds the page of switches for prepared messages, with the manager's sentences and the user's
 * own below them. Each switch reads its value from settings.choices and writes through
 * settings.set, so the page keeps no state of its own. With the main switch off the rest is not
 * drawn at all, and OwnSentences needs the mineToo switch as well.
 */
import {
  type PreparedMessagesChoices,
  PreparedMessagesSettings,
} from '../../chat/prepared/PreparedMessagesSettings.ts';
import { SectionHeader } from '../../ui/settingsKit/SectionHeader.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { useValue } from '../../ui/useValue.ts';
import { FromTheOperator } from './FromTheOperator.tsx';
import { OwnSentences } from './OwnSentences.tsx';

/**
 * Taken once when the module loads; the page only follows its choices.
 */
const settings = PreparedMessagesSettings.instance;

export function SettingsPreparedMessagesPage() {
  const choices = useValue(settings.choices);
  // A plain function and not a component: a component made inside the page would be a new type at
  // each drawing, and React would mount the tile anew every time. The one choice name serves for
  // both the value read and the value written.
  const switchFor = (choice: keyof PreparedMessagesChoices, title: string, subtitle: string) => (
    <TinySwitchTile
      title={title}
      subtitle={subtitle}
      value={choices[choice]}
      onChange={(isOn) => settings.set(choice, isOn)}
    />
  );
  return (
    <SettingsScaffold title="Prepared Messages">
      <SettingsList>
        <SettingsCard>
          {switchFor(
            'on',
            'Prepared messages',
            'A row of sentences above the text field, sent with one tap.',
          )}
        </SettingsCard>
        {choices.on && (
          <>
            <SectionHeader title="WHERE THEY APPEAR" />
            <SettingsCard>
              {switchFor('inPrivate', 'One-to-one conversations', 'When you are writing to one person.')}
              {switchFor('inGroups', 'Group conversations', 'A channel, your team, and the branch.')}
              {!choices.inPrivate && !choices.inGroups && (
                <CardNote>
                  With both of these off nothing is shown anywhere. Turn one on, or use the switch at the top.
                </CardNote>
              )}
            </SettingsCard>
            <SectionHeader title="FROM YOUR MANAGER" />
            <FromTheOperator />
            <SectionHeader title="YOUR OWN" />
            <SettingsCard>
              {switchFor('mineToo', 'Show mine as well', 'They appear after the ones your manager set.')}
              {choices.mineToo && <OwnSentences />}
            </SettingsCard>
          </>
        )}
      </SettingsList>
    </SettingsScaffold>
  );
}
