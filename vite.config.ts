import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import icons from 'unplugin-icons/vite';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react(), icons({ compiler: 'jsx', jsx: 'react' }), serviceWorker()],
  build: { target: 'chrome120' },
  // Otherwise all that a worker loads only when needed is built into it.
  worker: { format: 'es' },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{src,server,tools}/**/*.test.{ts,tsx}'],
          // Not threads: those share Web Locks and broadcast channels, so test files would meet as windows of one app.
          pool: 'forks',
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // Real browsers, real sound and a machine that does other things too: only what fails each time is a fault.
          retry: 2,
        },
      },
    ],
  },
});

/** Builds the service worker beside the app, and tells it which files there are to keep. */
function serviceWorker(): Plugin {
  let publicFiles: string[] = [];
  return {
    name: 'service-worker',
    apply: 'build',
    configResolved({ publicDir }) {
      publicFiles = publicDir ? readdirSync(publicDir) : [];
    },
    buildStart() {
      const id = join(import.meta.dirname, 'src/serviceWorker.ts');
      this.emitFile({ type: 'chunk', id, fileName: 'serviceWorker.js' });
    },
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const worker = bundle['serviceWorker.js'];
        const entry = Object.values(bundle).find(
          (file) => file.type === 'chunk' && file.isEntry && file !== worker,
        );
        if (worker?.type !== 'chunk' || !entry) throw new Error('The service worker needs a page to serve.');
        const files = Object.keys(bundle).filter((name) => name.startsWith('assets/'));
        const built = {
          entry: `/${entry.fileName}`,
          files: [...publicFiles, ...files].map((name) => `/${name}`),
        };
        worker.code = `const built=${JSON.stringify(built)};${worker.code}`;
      },
    },
  };
}
