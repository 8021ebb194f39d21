import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { unlessMissing } from '#kit/file-facts.ts';
import { asRecord } from '#shared/record.ts';

/** Returns null for a damaged file. The browser ignores that, too, and begins with its own settings. */
function settingsIn(text: string): Record<string, unknown> | null {
  try {
    return asRecord(JSON.parse(text));
  } catch {
    return null;
  }
}

/**
 * Writes settings that switch off the browser's own use of typed text before it starts. Otherwise it would offer to
 * save passwords, check them with its maker, fill in forms, and mark spelling errors. Rejects when its settings can't be
 * read now, so that the others in the file aren't lost.
 */
export async function quietProfile(profileDir: string): Promise<void> {
  const file = join(profileDir, 'Default', 'Preferences');
  const stored = settingsIn((await readFile(file, 'utf8').catch(unlessMissing)) ?? '');
  const quiet = {
    ...stored,
    credentials_enable_service: false,
    autofill: { ...asRecord(stored?.autofill), profile_enabled: false, credit_card_enabled: false },
    profile: { ...asRecord(stored?.profile), password_manager_leak_detection: false },
    browser: { ...asRecord(stored?.browser), enable_spellchecking: false },
  };
  const text = JSON.stringify(quiet);
  if (text === JSON.stringify(stored)) return;
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, text);
}
