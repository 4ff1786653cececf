/**
 * Restarts into a downloaded update after a moment, and says so when that doesn't happen: at once
 * when the call fails, else after a minute and a half. Returns the function that calls it off.
 */
export function restartForUpdate(
  quitAndInstall: () => Promise<void>,
  onStuck: () => void,
): () => void {
  let cancelled = false;
  const stuck = () => {
    if (!cancelled) onStuck();
  };
  const restart = setTimeout(async () => {
    try {
      await quitAndInstall();
    } catch (error) {
      console.error('[LoadingScreen] quitAndInstall failed:', error);
      stuck();
    }
  }, 1500);
  const patience = setTimeout(stuck, 90_000);

  return () => {
    cancelled = true;
    clearTimeout(restart);
    clearTimeout(patience);
  };
}
