import axios from 'axios';
import { afterAll, vi } from 'vitest';

/**
 * The files of unit tests take turns in one process, for a new one costs more than most of them. Each gets its modules
 * anew, and finds nothing that the last one changed or has still running.
 */
vi.resetModules();

// Every browser has it, unless somebody has taken it away.
Object.assign(globalThis, { RTCPeerConnection: class {} });

const usual = { ...axios.defaults };
const globals = Object.getOwnPropertyDescriptors(globalThis);
const { setTimeout, setInterval } = globalThis;
const timers = new Set<unknown>();
const noted = (start: (...args: never[]) => unknown) =>
  Object.assign((...args: never[]) => {
    const timer = start(...args);
    timers.add(timer);
    return timer;
  }, start);
Object.assign(globalThis, { setTimeout: noted(setTimeout), setInterval: noted(setInterval) });

if (globalThis.document) {
  const { cleanup, configure } = await import('@testing-library/react');
  // Usually a second. What dialogs are made of is loaded first, which takes its time on a busy machine.
  configure({ asyncUtilTimeout: 20_000 });

  // Those of jsdom would end for good as soon as a file leaves one of them behind.
  Object.assign(globalThis, {
    requestAnimationFrame: (draw: FrameRequestCallback) =>
      globalThis.setTimeout(() => draw(performance.now()), 1_000 / 60),
    cancelAnimationFrame: clearTimeout,
  });

  const { addEventListener } = globalThis;
  const listeners: Parameters<typeof addEventListener>[] = [];
  const value = (...listener: Parameters<typeof addEventListener>) => {
    listeners.push(listener);
    addEventListener(...listener);
  };
  Object.defineProperty(globalThis, 'addEventListener', { value, configurable: true, writable: true });
  afterAll(() => {
    cleanup();
    document.body.replaceChildren();
    for (const listener of listeners) removeEventListener(...listener);
    history.replaceState(null, '', '/');
  });
}

afterAll(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  Object.assign(axios.defaults, usual);
  Object.defineProperties(globalThis, globals);
  for (const name of Object.getOwnPropertyNames(navigator)) Reflect.deleteProperty(navigator, name);
  for (const timer of timers) clearTimeout(timer as NodeJS.Timeout);
});
