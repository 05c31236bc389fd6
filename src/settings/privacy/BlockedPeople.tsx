import { useEffect, useState } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import ShieldIcon from '~icons/material-symbols/verified-user-outline-rounded';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { notDone } from '../../chat/ChatResult.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { Initial } from '../../ui/elements/Initial.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import styles from './SettingsPrivacyPage.module.css';

export function BlockedPeople({ visit }: { visit: AccountVisit }) {
  const [people, setPeople] = useState<readonly PeerCard[] | 'loading' | 'failed'>('loading');
  useEffect(() => {
    if (people !== 'loading') return;
    let isWanted = true;
    void new CustomerChatService(visit)
      .blockedUsers()
      .then((result) => isWanted && setPeople(result.kind === 'ok' ? result.value : 'failed'));
    return () => {
      isWanted = false;
    };
  }, [visit, people]);

  if (people === 'loading') {
    return (
      <div className={styles.card}>
        <Spinner size={28} />
      </div>
    );
  }
  if (people === 'failed') {
    return (
      <div className={styles.card}>
        <OfflineIcon aria-hidden="true" />
        <p role="alert">{t('privacy.blockedFailed')}</p>
        <Button kind="text" onClick={() => setPeople('loading')}>
          {t('action.tryAgain')}
        </Button>
      </div>
    );
  }
  if (people.length === 0) {
    return (
      <div className={styles.card}>
        <ShieldIcon aria-hidden="true" />
        <strong>{t('privacy.noneBlocked')}</strong>
        <p>{t('privacy.noneBlockedHint')}</p>
      </div>
    );
  }
  const drop = (id: number) =>
    setPeople((now) => (typeof now === 'string' ? now : now.filter(({ userId }) => userId !== id)));
  // Drawn anew with one less: the next one comes up under the finger, and takes no second tap.
  return people.map((person) => (
    <BlockedTile
      key={`${people.length} ${person.userId}`}
      visit={visit}
      person={person}
      onUnblocked={() => drop(person.userId)}
    />
  ));
}

interface BlockedTileProps {
  visit: AccountVisit;
  person: PeerCard;
  onUnblocked: () => void;
}

function BlockedTile({ visit, person: { userId, displayName: name }, onUnblocked }: BlockedTileProps) {
  const [isBusy, setBusy] = useState(false);
  const unblock = async () => {
    setBusy(true);
    const result = await BlockedUsers.of(visit).unblock(userId);
    if (visit.signal.aborted) return;
    setBusy(false);
    if (result.kind !== 'ok') {
      const whom = { title: name, from: `${userId}`, dedupeKey: `not-blocked-${userId}` };
      return AppNotifications.instance.error(notDone(result, t('privacy.unblockFailed')), whom);
    }
    onUnblocked();
    AppNotifications.instance.success(t('privacy.unblocked', { name }));
  };
  return (
    <div className={styles.row}>
      <Initial name={name} size={38} />
      <span className={styles.name}>{name}</span>
      <Button kind="outlined" busy={isBusy} aria-label={`${t('privacy.unblock')} ${name}`} onClick={unblock}>
        {t('privacy.unblock')}
      </Button>
    </div>
  );
}
