import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';

/** Loads the first settings file found beside the application. What is already set stays as it is. */
export function loadEnvFile(
  folder = app.isPackaged ? process.resourcesPath : app.getAppPath(),
): void {
  const mode = process.env.NODE_ENV || 'development';
  const file = ['.env.local', `.env.${mode}`, '.env']
    .map((name) => join(folder, name))
    .find((path) => existsSync(path));
  if (!file) {
    console.warn('No .env file found in:', folder);
    return;
  }
  process.loadEnvFile(file);
  console.log(`Loaded environment from: ${file}`);
}

export function getApiKey(): string | undefined {
  return process.env.ANTHROPIC_API_KEY || undefined;
}

export function hasApiKey(): boolean {
  return getApiKey() !== undefined;
}

export function getSupabaseConfig(): { url: string; anonKey: string } | null {
  const url = process.env.SUPABASE_URL;
  const anonKey = process.env.SUPABASE_ANON_KEY;
  return url && anonKey ? { url, anonKey } : null;
}

/** The backend's base address; paths follow it directly. */
export function getTindralApiUrl(): string {
  return process.env.TINDRAL_API_URL || 'http://localhost:8000/api/v1';
}

/** The web application's base address, for links to shared things. */
export function getTindralWebUrl(): string {
  return process.env.TINDRAL_WEB_URL || 'http://localhost:5173';
}

/** Where calls with the user's own model key go: scheme and host, no path. */
export function getAnthropicBaseUrl(): string {
  return process.env.ANTHROPIC_DIRECT_BASE_URL || 'https://api.anthropic.com';
}
