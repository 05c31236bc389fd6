/*
 * Loads and lists the people the user has blocked, and lets each of them be unblocked. The people
 * state carries the whole course: loading, failed or the list, and setting it back to loading is
 * what starts another request. Each unblock runs on its own, with its user id in underWay until
 * the answer comes, and success takes the person off the list without loading it again.
 */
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
  // Ids and not one flag, as several people can be unblocked at once. They are kept here and not
  // in the tile, because the tiles are mounted anew whenever the list shrinks.
  const [underWay, setUnderWay] = useState<readonly number[]>([]);
  useEffect(() => {
    // The arriving list is itself a dependency of this effect, so without this line it would start
    // the next request, and so on without end.
    if (people !== 'loading') return;
    let isWanted = true;
    void new CustomerChatService(visit)
      .blockedUsers()
      .then((result) => isWanted && setPeople(result.kind === 'ok' ? result.value : 'failed'));
    // Makes an answer count for nothing if it comes after unmounting or after the visit has
    // changed.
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
  const unblock = async ({ userId, displayName: name }: PeerCard) => {
    setUnderWay((now) => [...now, userId]);
    const result = await BlockedUsers.of(visit).unblock(userId);
    // The visit ended while the request was out, so neither the list nor a notice is touched.
    if (visit.signal.aborted) return;
    setUnderWay((now) => now.filter((id) => id !== userId));
    // On failure the person stays in the list and the button is free for another try. The dedupe
    // key holds the user id, so notices about two people have different keys.
    if (result.kind !== 'ok') {
      const whom = { title: name, from: `${userId}`, dedupeKey: `not-blocked-${userId}` };
      return AppNotifications.instance.error(notDone(result, t('privacy.unblockFailed')), whom);
    }
    // Works from the latest list and not from the one this call began with, so two unblocks that
    // finish close together each take off their own person.
    setPeople((now) => (typeof now === 'string' ? now : now.filter((one) => one.userId !== userId)));
    AppNotifications.instance.success(t('privacy.unblocked', { name }));
  };
  // Drawn anew with one less: the next one comes up under the finger, and takes no second tap.
  return people.map((person) => (
    <BlockedTile
      key={`${people.length} ${person.userId}`}
      name={person.displayName}
      isBusy={underWay.includes(person.userId)}
      onUnblock={() => unblock(person)}
    />
  ));
}

interface BlockedTileProps {
  name: string;
  isBusy: boolean;
  onUnblock: () => void;
}

function BlockedTile({ name, isBusy, onUnblock }: BlockedTileProps) {
  return (
    <div className={styles.row}>
      <Initial name={name} size={38} />
      <span className={styles.name}>{name}</span>
      <Button
        kind="outlined"
        busy={isBusy}
        aria-label={`${t('privacy.unblock')} ${name}`}
        onClick={onUnblock}
      >
        {t('privacy.unblock')}
      </Button>
    </div>
  );
}
