/*
 * Lists the external modules as cards, each with its kind, its state and a button to a page of
 * details. The cards come from a fixed catalogue that is imported, so the page loads nothing and
 * waits for nothing. A card hands its module on to the details page as it is, and both draw the
 * same tags and the same symbol for it.
 */
import ArrowIcon from '~icons/material-symbols/arrow-forward-rounded';
import BoardIcon from '~icons/material-symbols/developer-board-outline-rounded';
import UnlinkedIcon from '~icons/material-symbols/link-off-rounded';
import { type ExternalModule, externalModules } from '../../account/servers/ExternalModule.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Card } from '../../ui/controls/Card.tsx';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsGroupLabel, SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './connected.module.css';
import { ExternalModuleDetailsPage } from './ExternalModuleDetailsPage.tsx';
import { CardHead, Columns, Footnote } from './explaining.tsx';
import { ModuleTags } from './ModuleTags.tsx';
import { moduleIcons } from './moduleIcons.ts';

/** The catalogue of the hardware that a branch can add. */
export function ExternalModulesPage() {
  // The note that none is connected is a fixed text, in line with the tags on the cards. The cards
  // stand in the order of the catalogue, and a module's kind is its React key, so a kind may occur
  // there just once.
  return (
    <SettingsScaffold title={t('externalModules.title')}>
      <SettingsList testId="external-modules-list">
        <SettingsCard testId="external-modules-intro">
          <CardHead icon={BoardIcon} title={t('externalModules.introTitle')} />
          <p>{t('externalModules.intro')}</p>
          <Footnote icon={UnlinkedIcon} testId="external-modules-none-connected">
            {t('externalModules.noneConnected')}
          </Footnote>
        </SettingsCard>
        <SettingsGroupLabel>{t('externalModules.groupModules')}</SettingsGroupLabel>
        <Columns>
          {externalModules.map((module) => (
            <ModuleCard key={module.kind} module={module} />
          ))}
        </Columns>
      </SettingsList>
    </SettingsScaffold>
  );
}

/**
 * The kind also goes into the test ids of the card, its state and its button, which keeps them
 * apart in a list.
 */
function ModuleCard({ module }: { module: ExternalModule }) {
  const name = t(module.nameKey);
  // The visible label of the button is the same on all cards, so its accessible name adds the
  // module's name. The details are pushed as a function that builds the page around this very
  // module.
  return (
    <Card className={styles.module} data-testid={`external-module-${module.kind}`}>
      <CardHead icon={moduleIcons[module.kind]} title={name}>
        <ModuleTags module={module} statusId={`external-module-status-${module.kind}`} />
      </CardHead>
      <p>{t(module.whatKey)}</p>
      <div className={styles.more}>
        <Button
          kind="text"
          icon={<ArrowIcon />}
          data-testid={`external-module-more-${module.kind}`}
          aria-label={`${t('externalModules.more')}: ${name}`}
          onClick={() => pushPage(() => <ExternalModuleDetailsPage module={module} />)}
        >
          {t('externalModules.more')}
        </Button>
      </div>
    </Card>
  );
}
