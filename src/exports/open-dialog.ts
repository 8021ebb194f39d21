import type { OpenDialogOptions, Os } from '#platform/types.ts';

/** Asks the user for one file or folder; null when the dialog was closed. */
export async function askOpenPath(
  os: Pick<Os, 'openDialog'>,
  options: OpenDialogOptions,
): Promise<string | null> {
  const { canceled, filePaths } = await os.openDialog(options);
  return (!canceled && filePaths[0]) || null;
}
