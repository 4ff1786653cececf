import { request, sig } from './define';

export const skills = {
  list: request('skills:list', sig<() => unknown>()),
  create: request('skills:create', sig<(payload: unknown) => unknown>()),
  update: request('skills:update', sig<(payload: unknown) => unknown>()),
  delete: request('skills:delete', sig<(skillId: string) => unknown>()),
  run: request('skills:run', sig<(skillId: string) => unknown>()),
  export: request('skills:export', sig<(skillIds: string[]) => unknown>()),
  importSkills: request('skills:import', sig<(content: string) => unknown>(), (content) => [
    { content },
  ]),
  versions: request('skills:versions', sig<(skillId: string) => unknown>()),
  restore: request(
    'skills:restore',
    sig<(skillId: string, version: number) => unknown>(),
    (skillId, version) => [{ skillId, version }],
  ),
  generate: request('skills:generate', sig<(description: string) => unknown>()),
};

export const dialog = {
  openFile: request('dialog:open-file', sig<() => unknown>()),
  readFile: request('dialog:read-file', sig<(filePath: string) => unknown>()),
  saveFile: request(
    'dialog:save-file',
    sig<(content: string, defaultName: string, filters?: unknown) => unknown>(),
  ),
};
