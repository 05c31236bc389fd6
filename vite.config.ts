import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import icons from 'unplugin-icons/vite';
import { build, defaultClientConditions, type Plugin, type Rolldown } from 'vite';
import { defineConfig } from 'vitest/config';
import { buildSettings } from './src/network/buildSettings.ts';
import { oldestChromium } from './tools/browser/oldestChromium.ts';
import { licences } from './tools/licences/licences.ts';

const target = `chrome${oldestChromium}`;
/** How long a build takes is no warning. */
const checks = { bundlerTimings: false };

export default defineConfig({
  plugins: [
    react(),
    icons({ compiler: 'jsx', jsx: 'react' }),
    checkedSettings(),
    laterCode(),
    namedByItsCommit(),
    unseenPage(),
    serviceWorker(),
    licences,
  ],
  // RxJS as it is written for present browsers.
  resolve: { conditions: ['es2015', ...defaultClientConditions] },
  build: {
    target,
    modulePreload: {
      polyfill: false,
      // `filesAreHere` wants to know of each. By itself, Vite names none where there is only one.
      resolveDependencies: (file, files, { hostType }) =>
        hostType === 'js' && files.length === 0 ? [file] : files,
    },
    chunkSizeWarningLimit: 1_000,
    // What stands in `assets/` is kept on every device, and a device speaks one language.
    rolldownOptions: {
      checks,
      output: {
        chunkFileNames: ({ facadeModuleId }) =>
          `${facadeModuleId?.includes('/ui/texts/') ? 'languages' : 'assets'}/[name]-[hash].js`,
        // One script for each stage of a start. A slow phone pays for every script, and by itself the build makes one
        // of each icon that two pages share. What several stages need goes to the first of them.
        codeSplitting: {
          groups: [
            { name: 'first', tags: ['$initial'] },
            // The texts are in here, or the sign-in page would fetch them with all of the signed-in part.
            // What an entry only sometimes shows would bring the talk screen's code with it.
            {
              name: 'app',
              test: modules(
                'app/MyApp',
                'entry/(?!showTheLateWord|ChangePasswordScreen)[^/]+',
                'ui/texts/NoticeWords',
              ),
            },
            // Few ever have to see it there, and the settings show it too.
            { name: 'password', test: modules('entry/ChangePasswordScreen') },
            // By itself, for the pages before the sign-in.
            { name: 'modals', test: modules('ui/layout/DrawnModals') },
            {
              name: 'signedIn',
              test: modules(
                'app/shell/(SignedInPages|aroundTheAccount)',
                'calls/notices/IncomingCallWatch',
                'calls/screen/RingingPage',
                'conversation/help/goOnAskingForHelp',
                'diagnostics/LiveDebugIndicator',
                'headset/openTheCheck',
                'home/PttSessionGate',
                'people/DirectoryWatch',
                'talk/sos/(SosScreen|SosSpeakScreen)',
              ),
            },
            // The pages behind it. By itself, the first open chat alone would fetch forty scripts.
            { name: 'shared', test: /\/src\/|~icons/, minShareCount: 4 },
            { name: 'settings', test: /\/src\/settings\// },
            { name: 'chat', test: /\/src\/(conversation|inbox|people)\// },
          ],
        },
      },
    },
  },
  // Otherwise all that a worker loads only when needed is built into it.
  worker: { format: 'es', plugins: () => [licences], rolldownOptions: { checks } },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{src,server,tools}/**/*.test.{ts,tsx}'],
          // Not threads: those share Web Locks and broadcast channels, so test files would meet as windows of one app.
          pool: 'forks',
          isolate: false,
          setupFiles: ['tools/freshStart.ts'],
          // Whoever comes first onto a channel waits until the program for the sound has started.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['e2e/**/*.test.ts'],
          // The files of a worker share what they import, and its browser. Each makes its own server and windows.
          isolate: false,
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // Real browsers, real sound and a machine that does other things too: only what fails each time is a fault.
          retry: 2,
        },
      },
    ],
  },
});

function modules(...names: string[]): RegExp {
  return new RegExp(`/src/(${names.join('|')})\\.tsx?$`);
}

/**
 * A program that runs beside the app is built by itself, as one script. Built together, what they share would be cut
 * into further pieces, which every start of the app would have to fetch.
 */
async function buildApart(input: string, output: Rolldown.OutputOptions) {
  const root = import.meta.dirname;
  const built = await build({
    root,
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      target,
      write: false,
      modulePreload: false,
      rolldownOptions: {
        checks,
        input: join(root, input),
        output: { ...output, codeSplitting: false },
      },
    },
  });
  if (!('output' in built)) throw new Error(`${input} was not built.`);
  const [script] = built.output;
  const screen = script.moduleIds.find((id) => id.endsWith('.tsx'));
  if (screen) throw new Error(`${input} runs without screens, but reaches ${screen}.`);
  return built.output;
}

/** A comma too many in an operator's settings would leave everybody with an empty page, and a misspelt name does nothing. */
function checkedSettings(): Plugin {
  return {
    name: 'checked-settings',
    apply: 'build',
    buildStart() {
      for (const page of ['index.html', 'unseen.html']) {
        const html = readFileSync(join(import.meta.dirname, page), 'utf8');
        const settings = /id="build-settings">([^<]*)/.exec(html)?.[1] ?? '';
        try {
          const unknown = Object.keys(JSON.parse(settings)).filter((name) => !(name in buildSettings));
          if (unknown.length) throw new Error(`there is no ${unknown.join(', ')}`);
        } catch (error) {
          this.error(`The build settings in ${page} can't be read: ${error}`);
        }
      }
    },
  };
}

/** Puts `filesAreHere` before Vite's own helper for each `import()`, which loads styles and scripts side by side. */
function laterCode(): Plugin {
  const own = 'export const __vitePreload =';
  let isThere = false;
  return {
    name: 'later-code',
    apply: 'build',
    transform: {
      filter: { id: /vite\/preload-helper\.js$/ },
      handler(code) {
        isThere = code.includes(own);
        return `import { filesAreHere } from '/src/ui/filesAreHere.ts';
          ${code.replace(own, 'const load =')};
          export const __vitePreload = (part, files, from) => filesAreHere(files).then(() => load(part, files, from));`;
      },
    },
    buildEnd(error) {
      if (!error && !isThere) this.error('Vite loads later code in another way now: see filesAreHere.ts.');
    },
  };
}

/** In the page and not in a script, whose name would change with every commit. Without a repository it has none. */
function namedByItsCommit(): Plugin {
  return {
    name: 'named-by-its-commit',
    apply: 'build',
    transformIndexHtml() {
      const asked = spawnSync('git', ['rev-parse', '--short', 'HEAD'], {
        cwd: import.meta.dirname,
        encoding: 'utf8',
      });
      const content = asked.stdout?.trim();
      return content ? [{ tag: 'meta', attrs: { name: 'commit', content }, injectTo: 'head' }] : [];
    },
  };
}

/** Builds the page that the Android host runs while the app is away or closed. */
function unseenPage(): Plugin {
  return {
    name: 'unseen-page',
    apply: 'build',
    async generateBundle() {
      const files = await buildApart('unseen.html', {
        entryFileNames: 'unseen/[hash].js',
        assetFileNames: 'unseen/[hash][extname]',
      });
      for (const file of files) {
        const source = file.type === 'chunk' ? file.code : file.source;
        this.emitFile({ type: 'asset', fileName: file.fileName, source });
      }
    },
  };
}

/** Builds the service worker beside the app, and tells it which files there are to keep, each by its digest. */
function serviceWorker(): Plugin {
  const digest = (content: string | Uint8Array) =>
    `sha256-${createHash('sha256').update(content).digest('base64')}`;
  let publicFolder = '';
  return {
    name: 'service-worker',
    apply: 'build',
    configResolved({ publicDir }) {
      publicFolder = publicDir;
    },
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const entry = Object.values(bundle).find((file) => file.type === 'chunk' && file.isEntry);
        if (!entry) throw new Error('The service worker needs a page to serve.');
        const files: Record<string, string | null> = {};
        for (const name of readdirSync(publicFolder)) {
          // An operator may put their own logo there.
          const isLogo = name === 'icon.svg';
          files[`/${name}`] = isLogo ? null : digest(readFileSync(join(publicFolder, name)));
        }
        for (const file of Object.values(bundle)) {
          if (!file.fileName.startsWith('assets/')) continue;
          files[`/${file.fileName}`] = digest(file.type === 'chunk' ? file.code : file.source);
        }
        const built = { entry: `/${entry.fileName}`, files };
        const [worker] = await buildApart('src/serviceWorker.ts', { format: 'iife' });
        const source = `const built=${JSON.stringify(built)};${worker.code}`;
        this.emitFile({ type: 'asset', fileName: 'serviceWorker.js', source });
      },
    },
  };
}
