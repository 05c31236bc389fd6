/*
 * Draws a play or pause button that keeps no state of its own. While loading it is marked busy but
 * not disabled, so a press still reaches onPress.
 */
import Pause from '~icons/material-symbols/pause-rounded';
import Play from '~icons/material-symbols/play-arrow-rounded';
import { Spinner } from '../../ui/controls/Spinner.tsx';

interface PlayButtonProps {
  playing: boolean;
  loading: boolean;
  className: string | undefined;
  onPress: () => void;
}

export function PlayButton({ playing, loading, className, onPress }: PlayButtonProps) {
  // Capitalised, because JSX reads a lower-case name as an HTML tag.
  const Icon = playing ? Pause : Play;
  return (
    <button
      type="button"
      className={className}
      aria-label={playing ? 'Pause' : 'Play'}
      aria-busy={loading || undefined}
      onClick={onPress}
    >
      {loading ? <Spinner size={18} /> : <Icon aria-hidden="true" />}
    </button>
  );
}
