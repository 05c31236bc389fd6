/*
 * Draws a slider for a threshold in g that runs backwards: position 0 is the hardest shake and the
 * far right is the lightest. The g that comes in becomes a whole position, and a moved thumb is
 * turned into g again before onChange hears of it, so the parent holds the value.
 */
import { Slider } from '@base-ui/react/slider';
import { hardestShake, lightestShake } from '../../keys/shake/ShakeSettings.ts';
import styles from './ThresholdSlider.module.css';

interface ThresholdSliderProps {
  title: string;
  caption: string;
  g: number;
  onChange: (g: number) => void;
}

const stepsPerG = 10;
/**
 * Ten steps to one g: a threshold 0.5 g below the hardest is position 5, and thresholdAt(5) gives
 * that threshold back. A value between two steps is drawn at the nearer one.
 */
const positionOf = (g: number) => Math.round((hardestShake - g) * stepsPerG);
const thresholdAt = (position: number) => (hardestShake * stepsPerG - position) / stepsPerG;

/** From the hardest shake on the left to the lightest on the right. */
export function ThresholdSlider({ title, caption, g, onChange }: ThresholdSliderProps) {
  const inWords = `${g.toFixed(2)} g`;
  return (
    <Slider.Root
      className={styles.slider}
      max={positionOf(lightestShake)}
      value={positionOf(g)}
      onValueChange={(position) => onChange(thresholdAt(position))}
    >
      <span className={styles.title}>{`${title} (${inWords})`}</span>
      <Slider.Control className={styles.control}>
        <Slider.Track className={styles.track}>
          <Slider.Indicator className={styles.indicator} />
          <Slider.Thumb className={styles.thumb} aria-label={title} getAriaValueText={() => inWords} />
        </Slider.Track>
      </Slider.Control>
      <span className={styles.caption}>{caption}</span>
    </Slider.Root>
  );
}
