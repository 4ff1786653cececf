import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const electronStandIn = fileURLToPath(new URL('./standins/electron/index.ts', import.meta.url));

/**
 * Two projects: `unit` runs everything that sits beside its source, in parallel; `e2e` starts the
 * built application and owns fixed ports, so its files take turns.
 */
export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        plugins: [react()],
        resolve: { alias: { electron: electronStandIn } },
        test: {
          name: 'unit',
          include: ['{main,bridge,renderer,standins,scripts}/**/*.test.{ts,tsx}'],
          environment: 'node',
          testTimeout: 15_000,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          fileParallelism: false,
          testTimeout: 90_000,
          expect: { poll: { timeout: 15_000 } },
          hookTimeout: 90_000,
        },
      },
    ],
  },
});
