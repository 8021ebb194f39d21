// Saves the open clip as a small file, and tells in the notice line how that went.
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { showOutput } from '#ui/editor/show-output.ts';
import { makeJobs } from '#ui/editor/workspace-actions.ts';
import { errorText } from '#ui/kit/ko-reasons.ts';
import { SAVE_FILE_TEXTS as TEXTS } from './ko-edit-export.ts';

const sayFailed = (text: string) => editor.say(text, { tone: 'fail' });

/** From the press until the file is written: a second press would open a second dialog. */
let isSaving = false;

/** `save` gets the clip as its film would be made, and tells of its own success. */
export async function saveOpenClip(save: (payload: RenderPayload) => Promise<void>): Promise<void> {
  if (isSaving) return;
  isSaving = true;
  try {
    const payload = await makeJobs.readyPayload().catch((error: Error) => sayFailed(error.message));
    if (payload) await save(payload);
  } catch (error) {
    sayFailed(errorText(error) ?? TEXTS.failed);
  } finally {
    isSaving = false;
  }
}

export const saveTimeline = (method: 'exportXml' | 'exportFcpxml') =>
  saveOpenClip(async (payload) => {
    const answer = await qxDesktop!.shorts[method]({ payload });
    if (!answer.ok) return answer.canceled ? undefined : sayFailed(TEXTS.noCuts);
    const { cuts, captionsPath, readmePath, outputPath } = answer;
    editor.say(readmePath ? TEXTS.timeline(cuts, Boolean(captionsPath)) : TEXTS.timelineAlone(cuts), {
      action: { label: TEXTS.showFolder, onClick: () => void showOutput(outputPath) },
    });
  });
