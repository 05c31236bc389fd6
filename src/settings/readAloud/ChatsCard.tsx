/*
 * Draws the card that decides which chats are read out on arrival and whose messages count. Two
 * tables drive it: one gives a switch per kind of chat, the other a chip per kind of sender. The
 * values shown come from the chat speech settings at each render, and the card holds no state of
 * its own. A tap calls a setter on the speech settings and hands its result to the shared settings
 * helper.
 */
import ConversationIcon from '~icons/material-symbols/forum-outline-rounded';
import PersonIcon from '~icons/material-symbols/person-outline-rounded';
import RobotIcon from '~icons/material-symbols/smart-toy-outline-rounded';
import type { SpeechSettings } from '../../speech/SpeechSettings.ts';
import { ChoiceChip } from '../../ui/controls/Choice.tsx';
import { RowWords } from '../../ui/settingsKit/RowWords.tsx';
import { CardNote, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useSettings } from '../useSettings.ts';
import styles from './readAloud.module.css';

/**
 * Pairs the stored scope with its text key. The subtitle key is built by adding "Hint", so
 * 'tts.scopeTeam' also needs a text under 'tts.scopeTeamHint'; a new row needs both.
 */
const scopes = [
  ['private', 'tts.scopePrivate'],
  ['team', 'tts.scopeTeam'],
  ['branch', 'tts.scopeBranch'],
  ['channel', 'tts.scopeChannel'],
] as const;

/**
 * The first item is the value that is stored and compared with the current filter, so exactly one
 * chip is marked when that value is in this table.
 */
const filters = [
  ['peopleOnly', 'tts.whoPeople', PersonIcon],
  ['botsOnly', 'tts.whoBots', RobotIcon],
  ['everyMessage', 'tts.whoBoth', ConversationIcon],
] as const;

/** Which chats are read as their messages arrive, and whose messages. */
export function ChatsCard({ speech }: { speech: SpeechSettings }) {
  const settings = useSettings();
  // The scopes are independent of each other, so several can be on at once, while the message
  // filter holds a single value. That is why the former become switches and the latter a radio
  // group.
  const { autoplayScopes, sayWhoSentIt, messageFilter } = speech.chatSpeechSettings;
  return (
    <SettingsCard title={t('tts.whereTitle')}>
      <CardNote>{t('tts.whereHint')}</CardNote>
      {scopes.map(([scope, key]) => (
        <TinySwitchTile
          key={scope}
          title={t(key)}
          subtitle={t(`${key}Hint`)}
          value={autoplayScopes.has(scope)}
          onChange={(isOn) => settings.change(speech.setAutoplay(scope, isOn))}
        />
      ))}
      <TinySwitchTile
        title="Say who sent it"
        subtitle="Read the sender's name first, then the message."
        value={sayWhoSentIt}
        onChange={(isOn) => settings.change(speech.setSayWhoSentIt(isOn))}
      />
      <RowWords title={t('tts.whoTitle')} subtitle={t('tts.whoHint')} />
      <div
        className={styles.options}
        role="radiogroup"
        aria-label={`${t('tts.whoTitle')}. ${t('tts.whoHint')}`}
      >
        {filters.map(([filter, key, Icon]) => (
          <ChoiceChip
            key={filter}
            group="whoseMessages"
            icon={<Icon aria-hidden="true" />}
            label={t(key)}
            isChosen={filter === messageFilter}
            onChoose={() => settings.change(speech.setMessageFilter(filter))}
          />
        ))}
      </div>
    </SettingsCard>
  );
}
