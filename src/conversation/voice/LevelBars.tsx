import { useMemo } from 'react';
import { barsAcross, fitBars, readLevels } from '../../media/voice/levelBars.ts';
import styles from './VoiceMessageBubble.module.css';

const width = 182;
const height = 30;
const gap = 2;
const count = barsAcross(width);
const barWidth = (width - (count - 1) * gap) / count;

/** The shape of a note, coloured as far as it has played. A note that came without one is a flat row. */
export function LevelBars({ levels, through }: { levels: string; through: number }) {
  const bars = useMemo(() => fitBars(readLevels(levels || '4'), count), [levels]);
  return (
    <svg
      className={styles.bars}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      {bars.map((level, index) => {
        const left = index * (barWidth + gap);
        const tall = height * ((level / 9) * 0.82 + 0.18);
        return (
          <rect
            key={left}
            x={left}
            y={(height - tall) / 2}
            width={barWidth}
            height={tall}
            rx={barWidth / 2}
            data-played={width * through >= left + barWidth / 2 || undefined}
          />
        );
      })}
    </svg>
  );
}
