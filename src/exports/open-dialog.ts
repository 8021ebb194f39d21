import type { OpenDialogOptions, Os, Win } from '#platform/types.ts';

/** Asks the user for one file or folder; null when the dialog was closed. */
export async function askOpenPath(
  os: Pick<Os, 'openDialog'>,
  window: Win | undefined,
  options: OpenDialogOptions,
): Promise<string | null> {
  const { canceled, filePaths } = await os.openDialog(window ?? null, options);
  return (!canceled && filePaths[0]) || null;
}
