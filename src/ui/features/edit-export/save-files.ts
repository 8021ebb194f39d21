// Saves the open clip as a small file and shows the outcome in the notice line.
import { hidesPlaces, LEFT_OUT_LINES } from '#exports/timelines/left-out.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { showOutput } from '#ui/editor/films/show-output.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { errorText, reasonText, rejectionText } from '#ui/kit/words/ko-reasons.ts';
import type { BatchWishes } from '#ui/places/steps.ts';
import { SAVE_FILE_TEXTS as TEXTS } from './ko-edit-export.ts';

const sayFailed = (text: string) => editor.say(text, { tone: 'fail' });

/** True from the press until the file is written, because a second press would open a second dialog. */
let isSaving = false;

/** `save` receives the clip's export data and reports its own success. */
export async function saveOpenClip(
  save: (payload: RenderPayload) => Promise<void>,
  { signal, ...wishes }: Pick<BatchWishes, 'signal' | 'wordsOnly'> = {},
): Promise<void> {
  if (isSaving) return editor.say(reasonText('busy'));
  isSaving = true;
  try {
    const payload = await makeJobs
      .readyPayload(signal, wishes)
      .catch((error: Error) => sayFailed(rejectionText(error)));
    if (payload) await save(payload);
  } catch (error) {
    sayFailed(errorText(error) ?? TEXTS.failed);
  } finally {
    isSaving = false;
  }
}

export const saveTimeline = (method: 'exportXml' | 'exportFcpxml') =>
  saveOpenClip(async (payload) => {
    const answer = await qxDesktop!.shorts[method]({
      payload,
      sourceName: editor.get().project.source?.name,
    });
    if (!answer.ok) return answer.canceled ? undefined : sayFailed(TEXTS.noCuts);
    const { cuts, captionsPath, readmePath, outputPath } = answer;
    const saved = readmePath ? TEXTS.timeline(cuts, Boolean(captionsPath)) : TEXTS.timelineAlone(cuts);
    editor.say(hidesPlaces(payload) ? `${saved}. ${LEFT_OUT_LINES.mosaic}` : saved, {
      action: { label: TEXTS.showFolder, onClick: () => void showOutput(outputPath) },
    });
  });
