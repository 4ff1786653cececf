import { contextBridge, ipcRenderer } from 'electron';
import { detectionOverlay } from './detection-overlay';
import { buildApi } from './expose';

contextBridge.exposeInMainWorld('detectionOverlay', buildApi(detectionOverlay, ipcRenderer));
