/**
 * A preload script for tests: it gives the page a small `api` over IPC, and sets a global by which
 * the two worlds can be told apart.
 */
const { contextBridge, ipcRenderer } = require('electron');

globalThis.preloadOnly = true;
contextBridge.exposeInMainWorld('api', {
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  on(channel, callback) {
    // Drops the event, so the page gets the first value only. The wrapper is kept because removal
    // needs the very function that was added.
    const listener = (_event, value) => callback(value);
    ipcRenderer.on(channel, listener);
    return () => {
      ipcRenderer.removeListener(channel, listener);
    };
  },
});
