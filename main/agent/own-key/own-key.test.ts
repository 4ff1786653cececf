import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, safeStorage } from 'electron';
import { beforeAll, expect, test, vi } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import {
  clearByokConfig,
  getByokApiKey,
  getByokConfig,
  keepOwnKeyOnlyFor,
  setByokConfig,
} from './own-key';
import { OwnKeyReports } from './own-key-reports';

const folder = newFolder('own-key');
beforeAll(() => app.setPath('userData', folder));

test('the own key is kept encrypted until it is cleared', () => {
  const system = vi.spyOn(safeStorage, 'isEncryptionAvailable').mockReturnValue(true);
  setByokConfig({ enabled: true, apiKey: 'sk-ant-own' });
  setByokConfig({ enabled: false });
  expect(getByokConfig()).toEqual({ enabled: false, hasKey: true, usingSafeStorage: true });
  expect(getByokApiKey()).toBe('sk-ant-own');
  expect(readFileSync(join(folder, 'byok.json'), 'utf8')).not.toContain('sk-ant-own');

  system.mockReturnValue(false);
  expect(getByokApiKey()).toBeUndefined();
  system.mockReturnValue(true);

  clearByokConfig();
  expect(getByokConfig()).toEqual({ enabled: false, hasKey: false, usingSafeStorage: true });
  expect(existsSync(join(folder, 'byok.json'))).toBe(false);
});

test("another user's sign-in removes the own key", () => {
  vi.spyOn(safeStorage, 'isEncryptionAvailable').mockReturnValue(true);
  keepOwnKeyOnlyFor('ada');
  setByokConfig({ enabled: true, apiKey: 'sk-ant-own' });
  keepOwnKeyOnlyFor('ada');
  expect(getByokApiKey()).toBe('sk-ant-own');
  keepOwnKeyOnlyFor('ben');
  expect(getByokConfig()).toMatchObject({ enabled: false, hasKey: false });
});

test('only what was asked with the own key is reported, once, and never for the next user', async () => {
  let isOn = false;
  const post = vi.fn(async () => {});
  const reports = new OwnKeyReports(
    () => isOn,
    () => ({ post }),
  );
  reports.noteQuestion('main', 'By the proxy');
  isOn = true;
  await reports.reportAnswer('main', 'Yes');
  reports.noteQuestion('main', 'Ada’s customers?');
  reports.forget();
  await reports.reportAnswer('main', 'Good morning, Ben');
  expect(post).not.toHaveBeenCalled();

  reports.noteQuestion('main', 'Who is next?');
  await reports.reportAnswer('main', 'Cleo');
  await reports.reportAnswer('main', 'Cleo');
  expect(post).toHaveBeenCalledExactlyOnceWith('/chat/report-conversation', {
    session_key: 'main',
    user_message: 'Who is next?',
    assistant_message: 'Cleo',
  });
});
