/*
 * Serves map tiles that are drawn on request, and tells the app the address pattern to fetch them
 * by. The path's three numbers arrive as text and are checked before drawTile sees them.
 */
import { Refusal } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { drawTile } from './drawTile.ts';

/** What the practice server tells the app about its map. */
export const practiceTiles = {
  mapTileUrl: '/tiles/{z}/{x}/{y}.png',
  mapCredit: 'Natural Earth · invented detail',
};

/** A map without the internet. */
export const tiles: Subject = {
  otherRoutes: [
    (app) => {
      app.get<{ Params: Record<'z' | 'x' | 'y', string> }>('/tiles/:z/:x/:y.png', ({ params }, reply) => {
        const [z, x, y] = [Number(params.z), Number(params.x), Number(params.y)];
        const isBelow = (limit: number, value: number) =>
          Number.isInteger(value) && value >= 0 && value < limit;
        // Zoom z has 2 ** z tiles each way, so zoom 3 takes 0 to 7. Text that is no number becomes
        // NaN and fails isInteger.
        if (!isBelow(20, z) || !isBelow(2 ** z, x) || !isBelow(2 ** z, y)) throw new Refusal('not_found');
        return reply.type('image/png').send(drawTile(z, x, y));
      });
    },
  ],
};
