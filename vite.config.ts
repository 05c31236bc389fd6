import react from '@vitejs/plugin-react';
import icons from 'unplugin-icons/vite';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react(), icons({ compiler: 'jsx', jsx: 'react' })],
  build: { target: 'chrome120' },
  test: {
    projects: [
      { extends: true, test: { name: 'unit', include: ['{src,server,tools}/**/*.test.{ts,tsx}'] } },
      {
        extends: true,
        test: { name: 'browser', include: ['e2e/**/*.test.ts'], testTimeout: 60_000, hookTimeout: 120_000 },
      },
    ],
  },
});
