/**
 * An error that nobody caught is written down, and the application goes on: a day's work is worth
 * more than a clean exit.
 */
export function captureErrors(): void {
  // Whoever read the output may have gone. Writing that down would fail again, and so without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) => console.error('Uncaught exception:', error));
  process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason));
}
