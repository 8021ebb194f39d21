import { church } from '#ui/features/church-thumbs/core-calls.ts';
import { pressed } from '#ui/kit/popups/failed-press.ts';

/** Returns an empty list when the user closed the dialog. */
export async function pickedPaths(): Promise<string[]> {
  const answer = await pressed(church().photoPick({ clips: true }));
  return answer?.ok ? answer.files : [];
}

/**
 * A picture dragged from another program may have no path. Its name is used instead, so that the error message can name
 * it.
 */
export const droppedPaths = (files: readonly File[]) =>
  Promise.all(
    files.map(async (file) => (await qxDesktop!.shorts.getPathForFile(file).catch(() => '')) || file.name),
  );
