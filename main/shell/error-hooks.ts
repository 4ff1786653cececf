/**
 * An error that nobody caught is written down, and the application goes on: a day's work is worth
 * more than a clean exit.
 */
export function captureErrors(): void {
  process.on('uncaughtException', (error) => console.error('Uncaught exception:', error));
  process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason));
}
