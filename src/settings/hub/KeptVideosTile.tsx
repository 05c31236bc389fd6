/*
 * Shows how much room kept videos take and removes them after a question. The videos belong to the
 * current account visit, so another visit brings another store and a new count. The count is null
 * until it has been read, and is read again after a removal.
 */
import { useEffect, useState } from 'react';
import VideosIcon from '~icons/material-symbols/video-library-outline-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { KeptVideos } from '../../media/videos/KeptVideos.ts';
import { readableBytes } from '../../messages/readableBytes.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import { SettingsNavTile } from '../SettingsTile.tsx';

/** How much room watched videos take, and the way to get it back. */
export function KeptVideosTile() {
  const visit = useValue(AccountVisit.current);
  // Without a visit there is nothing to count, and a confirmed removal does nothing.
  const videos = visit && KeptVideos.of(visit);
  const [bytes, setBytes] = useState<number | null>(null);
  // `void` drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void videos?.bytesHeld().then(setBytes), [videos]);

  async function offerToRemove() {
    const isSure = await askQuestion({
      title: 'Remove kept videos?',
      body: 'They stay in the conversations they were sent in and can be fetched again.',
      no: { label: 'Keep them' },
      yes: { label: 'Remove' },
    });
    if (!isSure || !videos) return;
    await videos.clear();
    // Counted again instead of set to zero, so the row tells what is really held after clearing.
    setBytes(await videos.bytesHeld());
    AppNotifications.instance.success('Kept videos removed');
  }

  return (
    <SettingsNavTile
      icon={VideosIcon}
      title={t(inAndroidHost ? 'settings.keptVideos' : 'settings.keptVideosInABrowser')}
      subtitle={subtitleFor(bytes)}
      onTap={offerToRemove}
    />
  );
}

function subtitleFor(bytes: number | null): string {
  // Not yet counted is kept apart from zero, so the row does not say "Nothing kept yet" too early.
  if (bytes === null) return 'Watched videos are kept so they are never fetched twice';
  return bytes === 0 ? 'Nothing kept yet' : `${readableBytes(bytes)} kept, so they are never fetched twice`;
}
