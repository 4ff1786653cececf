import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const electronStandIn = fileURLToPath(new URL('./standins/electron/index.ts', import.meta.url));

/** Only a test that hangs meets these: a busy machine takes many times as long as an idle one. */
const patience = {
  testTimeout: 90_000,
  hookTimeout: 90_000,
  expect: { poll: { timeout: 30_000 } },
};

/**
 * Two projects: `unit` runs everything that sits beside its source, in parallel; `e2e` starts the
 * built application, so its files take turns: a window needs much of a machine.
 */
export default defineConfig({
  test: {
    silent: 'passed-only',
    globalSetup: './scripts/temporary-folder.mjs',
    projects: [
      {
        plugins: [react()],
        resolve: { alias: { electron: electronStandIn } },
        test: {
          name: 'unit',
          include: ['{main,bridge,renderer,standins,scripts}/**/*.test.{ts,tsx}'],
          environment: 'node',
          ...patience,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          fileParallelism: false,
          ...patience,
        },
      },
    ],
  },
});
