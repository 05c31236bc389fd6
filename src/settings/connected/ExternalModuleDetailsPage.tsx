/*
 * Explains one external module in full: what it does, how it is connected, what it works with and
 * how to ask the manager for it. The module brings text keys and ids, not finished texts; this
 * page translates the keys and looks the symbols up in the shared icon tables. It holds no state
 * and changes nothing. The one action on it is the copy button, which gets the translated name to
 * put into its message.
 */
import ManagerIcon from '~icons/material-symbols/admin-panel-settings-outline-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import type { ExternalModule } from '../../account/servers/ExternalModule.ts';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { CopyRequestButton } from './CopyRequestButton.tsx';
import { CardHead, Columns, FeatureRow, Footnote } from './explaining.tsx';
import { ModuleTags } from './ModuleTags.tsx';
import { capabilityIcons, linkIcons, moduleIcons } from './moduleIcons.ts';

/**
 * The module comes as a prop from the card that opened the page, so nothing is looked up by
 * address. Its ids reach into two places at once: the capability `battery` takes its symbol from
 * capabilityIcons and its words from externalModules.cap.battery and
 * externalModules.cap.batteryWhat. An id needs an entry in both.
 */
export function ExternalModuleDetailsPage({ module }: { module: ExternalModule }) {
  // Translated once, for the page title, the heading of the first card and the request that is
  // copied.
  const name = t(module.nameKey);
  return (
    <SettingsScaffold title={name}>
      <SettingsList testId="external-module-details-list">
        <SettingsCard testId="external-module-details-hero">
          <CardHead icon={moduleIcons[module.kind]} title={name}>
            <ModuleTags module={module} statusId="external-module-details-status" />
          </CardHead>
          <p>{t(module.summaryKey)}</p>
          <Footnote icon={InfoIcon} testId="external-module-status-explain">
            {t('externalModules.statusExplain')}
          </Footnote>
        </SettingsCard>
        <SettingsCard title={t('externalModules.sectionDoes')}>
          <Columns>
            {module.capabilities.map((id) => (
              <FeatureRow
                key={id}
                icon={capabilityIcons[id]}
                title={t(`externalModules.cap.${id}`)}
                what={t(`externalModules.cap.${id}What`)}
              />
            ))}
          </Columns>
        </SettingsCard>
        <SettingsCard title={t('externalModules.sectionConnect')}>
          <p>{t(module.connectKey)}</p>
          <Footnote icon={linkIcons[module.link]}>{t(`externalModules.link.${module.link}`)}</Footnote>
        </SettingsCard>
        <SettingsCard title={t('externalModules.sectionWorksWith')}>
          <p>{t(module.worksWithKey)}</p>
          <Footnote icon={ManagerIcon}>{t('externalModules.adminDecides')}</Footnote>
        </SettingsCard>
        <SettingsCard title={t('externalModules.sectionAsk')}>
          <p>{t('externalModules.askBody')}</p>
          <CopyRequestButton area="externalModules" name={name} />
        </SettingsCard>
        <Footnote icon={LockIcon}>{t('externalModules.noPermission')}</Footnote>
      </SettingsList>
    </SettingsScaffold>
  );
}
