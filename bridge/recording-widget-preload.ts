import { contextBridge, ipcRenderer } from 'electron';
import { buildApi } from './expose';
import { recordingWidget } from './recording-widget';

contextBridge.exposeInMainWorld('recordingWidget', buildApi(recordingWidget, ipcRenderer));
