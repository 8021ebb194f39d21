// The two ways by which files come in.
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';

/** None when the dialog was closed. */
export async function pickedPaths(): Promise<string[]> {
  const answer = await answered(church().photoPick({ clips: true }));
  return answer.ok ? answer.files : [];
}

/** What has no path, as a picture dragged out of another program, goes by its name, so that its refusal names it. */
export const droppedPaths = (files: readonly File[]) =>
  Promise.all(
    files.map(async (file) => (await qxDesktop!.shorts.getPathForFile(file).catch(() => '')) || file.name),
  );
