/*
 * Shows a form for a name and a channel, drawn from two observable sources: the state of a
 * `ChannelSelection` and the list of a `ChannelBloc`. Input goes to the selection's methods and
 * comes back through `useValue`, so the components keep no copy of it. Submitting calls `join`,
 * which either refuses with a toast or leads to `/ptt` through `onChosen`.
 */
import { type FormEvent, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import ForumIcon from '~icons/material-symbols/forum-rounded';
import JoinIcon from '~icons/material-symbols/login-rounded';
import PersonIcon from '~icons/material-symbols/person-rounded';
import RefreshIcon from '~icons/material-symbols/refresh-rounded';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import { ChannelBloc, type ChannelState } from '../channel/bloc/ChannelBloc.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { Card } from '../ui/controls/Card.tsx';
import { Spinner } from '../ui/controls/Spinner.tsx';
import { TextField } from '../ui/controls/TextField.tsx';
import { CustomExpansionTile } from '../ui/elements/CustomExpansionTile.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { PageBackground } from '../ui/theme/PageBackground.tsx';
import { useValue } from '../ui/useValue.ts';
import { ChannelSelection } from './ChannelSelection.ts';
import styles from './ChannelSelectionPage.module.css';

/** Where somebody says by which name the channel will know them, and which channel it is. */
export function ChannelSelectionPage() {
  const navigate = useNavigate();
  // The initialiser keeps one instance over all renders. The selection below gets the same one, so
  // the list on screen and the choice come from one source.
  const [channels] = useState(() => getIt.get(ChannelBloc));
  const [selection] = useState(
    () =>
      new ChannelSelection({
        store: prefs(),
        channels,
        // Replacing the history entry means that going back from `/ptt` doesn't return to this
        // form.
        onChosen: () => navigate('/ptt', { replace: true }),
      }),
  );
  // Leaving the page ends more than the selection: its `close` closes `channels` too.
  useEffect(() => {
    selection.open();
    return () => selection.close();
  }, [selection]);
  const { name, channel } = useValue(selection.state);
  const list = useValue(channels.state);

  const join = (event: FormEvent<HTMLFormElement>) => {
    // Otherwise the browser would send the form itself and load a page anew.
    event.preventDefault();
    const field = event.currentTarget.elements.namedItem('name');
    // Only a missing name has a field to go to. `namedItem` may also give null or a list of
    // fields, hence the check before the focus.
    if (selection.join() === 'name' && field instanceof HTMLElement) field.focus();
  };

  // The button is disabled while no channel is chosen or the chosen one can't be joined, which
  // happens when the list offers nothing better. A blank name doesn't disable it: that is refused
  // on submitting, with a toast and the focus on the field.
  return (
    <PageBackground>
      <main className={styles.page}>
        <Card className={styles.card}>
          <form className={styles.form} onSubmit={join}>
            <div className={styles.title}>
              <ForumIcon className={styles.tile} aria-hidden="true" />
              <h1>{t('channel.title')}</h1>
              <p>{t('channel.subtitle')}</p>
            </div>
            <TextField
              name="name"
              label={t('channel.nameLabel')}
              value={name}
              onValueChange={(value) => selection.setName(value)}
              leading={<PersonIcon aria-hidden="true" />}
              autoComplete="name"
              enterKeyHint="done"
            />
            <ChannelPicker
              list={list}
              chosen={channel}
              onChoose={(one) => selection.choose(one)}
              onRetry={() => channels.loadChannels()}
            />
            <Button
              type="submit"
              big
              wide
              icon={<JoinIcon />}
              disabled={!channel || !ChannelEntity.canJoinForPtt(channel)}
            >
              {t('channel.join')}
            </Button>
          </form>
        </Card>
      </main>
    </PageBackground>
  );
}

interface ChannelPickerProps {
  list: ChannelState;
  /**
   * Null until a list with channels has been loaded.
   */
  chosen: ChannelEntity | null;
  onChoose: (channel: ChannelEntity) => void;
  onRetry: () => void;
}

function ChannelPicker({ list, chosen, onChoose, onRetry }: ChannelPickerProps) {
  switch (list.kind) {
    case 'ChannelInitial':
      // The first render comes before the effect that starts the loading, so there may be nothing
      // to tell yet.
      return null;
    case 'ChannelLoading':
      return (
        <div className={styles.waiting} role="status" aria-label={t('loading')}>
          <Spinner />
        </div>
      );
    case 'ChannelEmpty':
      return <p className={styles.message}>{t('channel.noChannels')}</p>;
    case 'ChannelError':
      // Retrying loads the list as `open` does. The selection still follows it, so a list that
      // arrives then also sets the choice.
      return (
        <>
          <p className={styles.message}>{list.message}</p>
          <Button kind="outlined" icon={<RefreshIcon />} onClick={onRetry}>
            {t('action.retry')}
          </Button>
        </>
      );
    case 'ChannelLoaded': {
      const { channels } = list;
      // Without a choice the title is the first channel's name, or an empty text if there is none.
      return (
        <CustomExpansionTile
          title={(chosen ?? channels[0])?.name ?? ''}
          options={channels.map((channel) => channel.name)}
          leading={<ChannelIcon className={styles.channel} aria-hidden="true" />}
          onSelected={(place) => {
            // The tile knows only names and answers with a place: 1 in `Harbour`, `Gate` means
            // `Gate`. Going by place also tells two channels of the same name apart, and a place
            // outside the list does nothing.
            const channel = channels[place];
            if (channel) onChoose(channel);
          }}
        />
      );
    }
  }
}
