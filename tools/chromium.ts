import { findProgram } from './commands.ts';
import { needDebianPackages } from './debianPackages.ts';

const isRoot = process.getuid?.() === 0;

/** The machine's own Chromium; `CHROMIUM_BIN` names another one. */
export async function chromiumPath(): Promise<string> {
  const path = process.env.CHROMIUM_BIN || findChromium();
  if (path) return path;
  await needDebianPackages('Chromium', ['chromium'], 'install it, or set CHROMIUM_BIN to where it is');
  return findChromium() ?? 'chromium';
}

/**
 * The same without all that stands around a page, where the system has it: it does a sixth less for each window, but
 * shows no notifications.
 */
export async function bareChromiumPath(): Promise<string> {
  return process.env.CHROMIUM_BIN || (findProgram('chromium-headless-shell') ?? chromiumPath());
}

function findChromium(): string | undefined {
  return findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');
}

/** A browser started with these opens the practice server without a warning, and looks for no other address. */
export function practiceFlags(certificateKeyHash: string): string[] {
  return [
    `--ignore-certificate-errors-spki-list=${certificateKeyHash}`,
    '--allow-loopback-in-peer-connection',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    // Chromium refuses to start as root with its sandbox on.
    ...(isRoot ? ['--no-sandbox'] : []),
  ];
}

/** For a browser nobody sits at: a made-up microphone that needs no consent, and sound that plays by itself. */
export const headlessVoiceFlags = [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
];

const disabledFeatures = [
  // It would break the connections of a frozen page. Older phones leave it those, and that is harder for the app.
  'DisconnectWebSocketOnBFCache',
  // Every window would start two processes for an address bar that nobody sees.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // Chromium takes one such list, so this one replaces Playwright's and repeats what matters of it.
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'AimEnabled',
  'PreconnectToSearch',
];

/** Playwright's settings for such a browser. */
export async function headlessChromium(certificateKeyHash: string) {
  return {
    executablePath: await chromiumPath(),
    args: [
      ...practiceFlags(certificateKeyHash),
      ...headlessVoiceFlags,
      // Where there is none, it would be imitated, at a fifth of all the work.
      '--disable-gpu',
      `--disable-features=${disabledFeatures.join(',')}`,
    ],
    chromiumSandbox: !isRoot,
  };
}
