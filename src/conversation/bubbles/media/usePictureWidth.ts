/*
 * Gives pictures 62% of the current width, 280 at most.
 */
import { useResponsive } from '../../../ui/layout/useResponsive.ts';
import { pictureWidthIn } from './pictureBoxFor.ts';

export const usePictureWidth = (): number => pictureWidthIn(useResponsive().width);
