import { PersonPictureStore } from './PersonPictureStore.ts';

const drawings = 'data:image/svg+xml,';
const store = PersonPictureStore.instance;
const fromTheServer = store.read.bind(store);

// The samples hold their pictures themselves, at addresses that the app would refuse to fetch.
store.read = async (address) =>
  address.startsWith(drawings) ? (await fetch(address)).blob() : fromTheServer(address);

/** For the developers' page: an address that gives a picture without a server. */
export function sampleFace(colour: string): string {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 90"><path fill="${colour}" d="M0 0h90v90H0z"/><circle cx="45" cy="36" r="17" fill="#10211a"/><path fill="#10211a" d="M13 90a32 32 0 0 1 64 0z"/></svg>`;
  return drawings + encodeURIComponent(drawing);
}
