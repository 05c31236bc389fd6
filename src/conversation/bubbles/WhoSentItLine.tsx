/*
 * Draws the line above a message that names its system or guest and marks its urgency. The sender
 * decides which name is used, and `Urgency` picks at most one mark, drawn by the same `Mark` as
 * the sign of a system. The names of guests come from the shared directory, to which nothing here
 * subscribes, so the bubble around it has to draw again when that changes.
 */
import type { ReactNode } from 'react';
import CampaignIcon from '~icons/material-symbols/campaign-rounded';
import HighIcon from '~icons/material-symbols/priority-high-rounded';
import RobotIcon from '~icons/material-symbols/smart-toy-outline';
import CriticalIcon from '~icons/material-symbols/warning-outline-rounded';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { isOnlyAWordForASystem } from '../../messages/whoSentIt.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './WhoSentItLine.module.css';

/**
 * Says which system a message comes from, or which guest, and how urgent it is. An ordinary message has no such line.
 */
export function WhoSentItLine({ message }: { message: ChatMessage }) {
  const fromASystem = message.origin === 'system';
  const guest = guestIn(message);
  // An empty `guest` means an own message, a system or somebody who isn't a guest. If nothing else
  // is special either, no empty line is left above the words.
  if (!fromASystem && !guest && message.priority === 'normal' && !message.emergencyAlert) return null;
  // A system name may be missing or blank, and then the mark stands alone. So it does with a name
  // that only says "system" in other words.
  const name = fromASystem ? message.systemName?.trim() : guest;
  // Only a system's message can name an author here. A person's message gets an empty string,
  // which draws no paragraph.
  const author = fromASystem ? message.author?.trim() : '';
  return (
    <div className={styles.line}>
      <div className={styles.marks}>
        {fromASystem && <Mark id="system-mark" icon={<RobotIcon />} label={t('chat.systemMark')} />}
        {name && !isOnlyAWordForASystem(name) && (
          <bdi className={styles.name} data-testid="who-sent-it">
            {name}
          </bdi>
        )}
        <Urgency message={message} />
      </div>
      {author && (
        <p className={styles.author} data-testid="who-wrote-it">
          {t('chat.writtenBy', { author })}
        </p>
      )}
    </div>
  );
}

/** With the word beside the name, since their face may be a member's, too. Empty for anybody else. */
function guestIn({ mine, origin, senderId, sender }: ChatMessage): string {
  // Own messages are ruled out first, so guests don't see the word over what they wrote
  // themselves. For others, a guest called Amara comes out as "Amara (Guest)", and a name that
  // already ends that way is left as it is.
  const names = DirectoryNames.instance;
  return mine || origin === 'system' || !names.isGuest(senderId) ? '' : names.withRole(senderId, sender);
}

function Urgency({ message }: { message: ChatMessage }) {
  // An alert outranks the priority: a critical message with an alert gets the emergency mark
  // alone.
  if (message.emergencyAlert) {
    return <Mark id="emergency-alert-mark" icon={<CampaignIcon />} label={t('chat.priority.emergency')} />;
  }
  switch (message.priority) {
    case 'critical':
      return <Mark id="priority-critical" icon={<CriticalIcon />} label={t('chat.priority.critical')} />;
    case 'high':
      return <Mark id="priority-high" icon={<HighIcon />} label={t('chat.priority.high')} />;
    case 'normal':
      return null;
  }
}

/**
 * The keys serve as test ids, too, and are the only ids that `Mark` accepts, so a new mark needs
 * its style here first.
 */
const looks = {
  'system-mark': styles.system,
  'emergency-alert-mark': styles.emergency,
  'priority-critical': styles.critical,
  'priority-high': styles.high,
};

/**
 * With the role of an image and a label, icon and word are announced as one thing instead of
 * separately.
 */
function Mark({ id, icon, label }: { id: keyof typeof looks; icon: ReactNode; label: string }) {
  return (
    <span className={looks[id]} role="img" aria-label={label} data-testid={id}>
      {icon}
      {label}
    </span>
  );
}
