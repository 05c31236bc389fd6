/*
 * Tests how a person's state becomes words and colours, and how pins gather, part and fan out. The
 * table sends JSON through MapPoint.fromJson and compares both the subtitle and pinLook. The other
 * tests drive PinsInView, mostly with a camera that pinsAt hands out, and read the outcome from
 * pins.spots after each move or show.
 */
import { expect, it, vi } from 'vitest';
import { CameraInTest } from '../CameraInTest.fixture.ts';
import { MapPoint } from '../MapPoint.ts';
import { MapPositions } from '../MapPositions.ts';
import { PinsInView } from './PinsInView.ts';
import { pinLook } from './pinLook.ts';

const person = (json: object) => MapPoint.fromJson(json) ?? expect.fail();
const [red, teal, violet, green, blue] = ['#e5484d', '#14b8a6', '#7c6bf0', '#30a46c', '#3b82f6'];

// The rows also fix which state wins: a hidden status over SOS, SOS over a call and over one's own
// blue, a call over talking. A group kind without in_call gives no pulse.
it.each<[object, string, string, object | null]>([
  [{ status_visible: false, sos: true, ptt: true }, 'Location shared', '#6b7280', null],
  [{ mine: true, sos: true, in_call: true }, 'SOS', red, { colour: red, rings: 1 }],
  [{ in_call: true, call_kind: 'group', ptt: true }, 'In a call', teal, { colour: teal, rings: 2 }],
  [{ in_call: true }, 'In a call', violet, { colour: violet, rings: 1 }],
  [{ mine: true, ptt: true }, 'On air', blue, { colour: green, rings: 1 }],
  [{ online: true, call_kind: 'group', place: 'Hut' }, 'Online · Hut', green, null],
  [{ online: true, ago: '5 h ago', place: 'Hut' }, 'Online · 5 h ago · Hut', green, null],
  [{ ago: '3 minutes ago' }, '3 minutes ago', '#8a8f98', null],
  [{}, 'Offline', '#8a8f98', null],
])('draws %j as "%s"', (json, words, dot, pulse) => {
  expect(MapPoint.subtitle(person(json))).toBe(words);
  expect(pinLook(person(json))).toMatchObject({ dot, pulse });
});

function pinsAt(...longitudes: number[]) {
  const camera = new CameraInTest();
  const pins = new PinsInView(camera);
  pins.follow();
  // Ids count from 1 in the order of the longitudes, so the second one given has the key pin-2.
  const show = (all: number[]) => pins.show(all.map((lng, index) => person({ user_id: index + 1, lng })));
  show(longitudes);
  const sizes = () => pins.spots.value.map(({ people }) => people.length).sort();
  return { camera, pins, show, sizes };
}

it('clusters within 44 pixels, and draws anew only what a move brings into view', () => {
  // At zoom 5 a degree is 22.8 pixels wide.
  const { camera, pins, sizes } = pinsAt(0, 1.9, 5, 100);
  // 1.9 degrees are 43 pixels here, just under 44, so the first two share a spot. The one at 5
  // degrees is 71 pixels further on, and the one at 100 is out of view.
  expect(sizes()).toEqual([1, 2]);
  const before = pins.spots.value;
  camera.move({ latitude: 0, longitude: 1 }, 5.1);
  // At zoom 5.1 the two would be 46 pixels apart, yet the very same array must stay: so small a
  // change regroups nobody.
  expect(pins.spots.value).toBe(before);
  camera.move({ latitude: 0, longitude: 1 }, 6);
  expect(sizes()).toEqual([1, 1, 1]);
  // 0.95 is midway between 0 and 1.9, where the bunch stood before it parted.
  expect(pins.spots.value.find(({ key }) => key === 'pin-2')?.cameFrom?.longitude).toBeCloseTo(0.95);
  // 260 degrees west is the same meridian as 100 east, so the pin must be found across the edge of
  // the world.
  camera.move({ latitude: 0, longitude: 100 - 360 });
  expect(pins.spots.value.map(({ key }) => key)).toEqual(['pin-4']);
});

it('has a pin for each vehicle, though a server gives them no ids, and the same one when a person leaves', () => {
  const { pins } = pinsAt();
  const keysOf = (...branch: object[]) => {
    pins.show(MapPositions.fromJson({ branch })?.branch ?? expect.fail());
    return pins.spots.value.map(({ key }) => key).sort();
  };
  // The truck has no id and the boat has 0. Without Kim both move up one place in the list, so a
  // key made from the place would change.
  const [kim, truck, boat] = [{ user_id: 7, lng: 0 }, { lng: 4 }, { user_id: 0, lng: 8 }];
  const all = keysOf(kim, truck, boat);
  expect(new Set(all).size).toBe(3);
  expect(keysOf(truck, boat)).toEqual(all.filter((key) => key !== 'pin-7'));
});

it('keeps what a bunch opens into clear of the talk button, but in a low window', () => {
  const { camera, pins } = pinsAt(0, 1.9);
  const fit = vi.spyOn(camera, 'fit');
  for (const innerHeight of [844, 360]) {
    vi.stubGlobal('innerHeight', innerHeight);
    pins.openUp(pins.spots.value[0] ?? expect.fail());
  }
  vi.unstubAllGlobals();
  expect(fit.mock.calls.map(([, how]) => how?.padding)).toEqual([
    [90, 88, 170, 88],
    [90, 88, 130, 88],
  ]);
});

it('fans out those whom no zoom parts, for as long as they stand together and the camera stays near', () => {
  const { camera, pins, show } = pinsAt(1, 1.0001);
  const offsets = () => pins.spots.value.flatMap(({ offset }) => (offset ? Math.round(offset[1]) : []));
  pins.openUp(pins.spots.value[0] ?? expect.fail());
  // At zoom 17 the two are still only some 9 pixels apart, so they are set 48 pixels to either
  // side instead.
  expect([camera.zoom, offsets()]).toEqual([17, [-48, 48]]);
  show([1, 1.002]);
  expect(offsets()).toEqual([]);
  // Whoever comes to them doesn't lie amid them, and whoever passes by stays where they are.
  show([1, 1, 1, 1.002]);
  // Three share a circle of 48 pixels, a third of a turn apart: -48, 24 and 24. The one at 1.002,
  // some 186 pixels off, gets no offset.
  expect(offsets()).toEqual([-48, 24, 24]);
  show([1, 1]);
  expect(offsets()).toEqual([-48, 48]);
  // Zooming out to 12 ends the fan, and coming back to 17 does not open it again.
  for (const zoom of [12, 17]) camera.move(camera.centre, zoom);
  expect(offsets()).toEqual([]);
});
