import type { PracticeServer } from '../../server/PracticeServer.ts';
import { tell } from '../../server/voice/Room.ts';

const everybodyReportsEvery = 5000;

/**
 * Tells those on a channel of many more people, and passes on their link reports until the returned function is
 * called. Every tenth report is news. The crowd has no connections or voices: they would measure the server.
 */
export function gatherCrowd(server: PracticeServer, channel: string, size: number): () => void {
  const room = server.signaling.rooms.get(channel);
  if (!room) throw new Error(`Nobody is on channel ${channel}.`);
  const who = (place: number) => ({ room: channel, socket_id: `crowd-${place}`, name: `Colleague ${place}` });
  for (let place = 0; place < size; place++) {
    const account_id = 10_000 + place;
    const avatar_url = `${server.origin}/api/customer/v1/profile/avatar/${account_id}?v=0`;
    const link = { link_quality: 'good', link_protocol: 'udp' };
    tell(room, 'new-participant-joined', { ...who(place), account_id, avatar_url, ...link });
  }
  let reports = 0;
  const reporting = setInterval(() => {
    const [round, place] = [Math.floor(reports / size), reports % size];
    reports += 1;
    const quality = place % 10 === 0 && round % 2 === 0 ? 'poor' : 'good';
    tell(room, 'ptt-link-quality', { ...who(place), quality, protocol: 'udp' });
  }, everybodyReportsEvery / size);
  return () => clearInterval(reporting);
}
