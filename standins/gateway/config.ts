import { join } from 'node:path';
import { z } from 'zod';
import { readJson } from './json-file';

const texts = z.record(z.string(), z.string());

/** The parts of moltbot.json that this agent uses. The desktop application writes the file. */
const configFile = z.object({
  models: z
    .object({
      providers: z.record(
        z.string(),
        z.object({
          baseUrl: z.string(),
          headers: texts.optional(),
          models: z
            .array(z.object({ id: z.string(), maxTokens: z.number().optional() }))
            .optional(),
        }),
      ),
    })
    .optional(),
  agents: z
    .object({
      defaults: z
        .object({
          model: z
            .object({ primary: z.string(), fallbacks: z.array(z.string()).default([]) })
            .optional(),
          models: z
            .record(
              z.string(),
              z.object({ params: z.object({ cacheControlTtl: z.enum(['5m', '1h']).optional() }) }),
            )
            .optional(),
          timeoutSeconds: z.number().optional(),
          workspace: z.string().optional(),
        })
        .optional(),
    })
    .optional(),
  skills: z
    .object({ load: z.object({ extraDirs: z.array(z.string()).default([]) }).optional() })
    .optional(),
  env: z.record(z.string(), z.unknown()).optional(),
});

/** One model that may answer, with everything needed to call it. */
export interface ModelChoice {
  id: string;
  baseUrl: string;
  headers: Record<string, string>;
  /** The auth profile that holds the key. */
  profile: string;
  maxTokens: number;
  cacheTtl?: '5m' | '1h';
}

export interface AgentConfig {
  /** In the order in which they are tried. */
  models: ModelChoice[];
  timeoutMs: number;
  workspace: string;
  /** Skills that came with the application: their scripts may be run. */
  builtInSkillDirs: string[];
  userSkillsDir: string;
  /** What the skills' scripts find in their environment. */
  env: Record<string, string>;
}

export const configPath = (stateDir: string) => join(stateDir, 'moltbot.json');

/** Read anew for every turn: the application changes the file while the gateway runs. */
export function readConfig(stateDir: string): AgentConfig {
  const file = configFile.parse(readJson(configPath(stateDir)) ?? {});
  const defaults = file.agents?.defaults;
  const names = defaults?.model ? [defaults.model.primary, ...defaults.model.fallbacks] : [];
  return {
    models: names.flatMap((name) => {
      const [providerId = '', ...rest] = name.split('/');
      const provider = file.models?.providers[providerId];
      const id = rest.join('/');
      if (!provider || !id) return [];
      return {
        id,
        baseUrl: provider.baseUrl,
        headers: provider.headers ?? {},
        profile: `${providerId}:default`,
        maxTokens: provider.models?.find((model) => model.id === id)?.maxTokens ?? 8192,
        cacheTtl: defaults?.models?.[name]?.params.cacheControlTtl,
      };
    }),
    timeoutMs: (defaults?.timeoutSeconds ?? 600) * 1000,
    workspace: defaults?.workspace ?? join(stateDir, 'agents', 'main', 'agent'),
    builtInSkillDirs: file.skills?.load?.extraDirs ?? [],
    userSkillsDir: join(stateDir, 'skills'),
    // The user may have put other things there, too.
    env: Object.fromEntries(Object.entries(file.env ?? {}).filter(isText)),
  };
}

function isText(entry: [string, unknown]): entry is [string, string] {
  return typeof entry[1] === 'string';
}
