import { hostLink } from '../HostLink.ts';

/** A phone's web view never learns that nobody looks, or Chromium would freeze it in the pocket. So the host tells the page. */
hostLink.events('corvane/in_front').subscribe((isInFront) => {
  const visibility = isInFront === true ? 'visible' : 'hidden';
  Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true });
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
});
