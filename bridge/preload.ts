import { contextBridge, ipcRenderer } from 'electron';
import { bridge } from '.';
import { buildApi } from './expose';

contextBridge.exposeInMainWorld('api', buildApi(bridge, ipcRenderer));
