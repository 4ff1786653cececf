/*
 * Gives `window.api` its type wherever the page's code uses it.
 */
import type { BridgeApi } from '../../bridge';

/**
 * The import makes this a module, so the global `Window` is only reached from in here.
 */
declare global {
  interface Window {
    readonly api: BridgeApi;
  }
}
