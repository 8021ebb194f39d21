import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { asRecord } from '#shared/record.ts';

/**
 * Switches off, before the browser starts, what it does of its own with words that the user types: it offers to keep a
 * password, asks its maker whether that is known to others, fills in forms as the last time, and marks the spelling.
 */
export async function quietProfile(profileDir: string): Promise<void> {
  const file = join(profileDir, 'Default', 'Preferences');
  const stored = await readFile(file, 'utf8').then(
    (text) => asRecord(JSON.parse(text)),
    () => null,
  );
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
