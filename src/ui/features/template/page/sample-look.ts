// A few seconds of sample video with a title and a caption, used to show and edit templates.
import { useEffect, useState } from 'react';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { type IntakeFile, projectFromSource } from '#editing/proposals/new-project.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Template, without } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Design, Project } from '#shared/project/project-types.ts';
import { followClip, playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { readPresent } from '../apply-template.ts';
import { MINE, PAGE } from '../ko-templates.ts';
import { type Present, withoutLost } from '../template-parts.ts';
import { sayFailure } from '../template-store.ts';

const clipId = 'look';
const [FROM, TO] = [2, 6];
/** The second used for a still of the clip, when the caption is fully visible. */
const SHOWN_SECONDS = 0.45;
const [line1, line2] = MINE.sampleTitle;

const SAMPLE_CLIP: EditCommand[] = [
  {
    type: 'add-clip',
    clipId,
    title: PAGE.stage,
    segments: [{ id: 'cut', sourceStart: FROM, sourceEnd: TO }],
  },
  {
    type: 'add-caption',
    clipId,
    segmentId: 'cut',
    captionId: 'line',
    text: MINE.sampleCaption,
    from: FROM,
    to: TO,
  },
];

export interface Sample {
  project: Project;
  present: Present;
}

/** The church edition uses a sermon as its sample. */
async function sampleFile(): Promise<IntakeFile | null> {
  const { church, sample } = qxDesktop!;
  const answer = await (church ? church.templateSample() : sample.open({}));
  if (!answer.ok) return null;
  if ('file' in answer) return answer.file;
  const { path, width, height, durationSeconds } = answer;
  const mediaInfo = { width, height, durationSeconds, codec: 'h264', hasAudio: true };
  return {
    path,
    name: PAGE.stage,
    sizeBytes: 0,
    mediaInfo,
    playbackUrl: createMediaProtocolUrl(path),
    sourceType: 'local-file',
  };
}

async function openSample(): Promise<Sample | null> {
  const [file, present] = await Promise.all([sampleFile(), readPresent()]);
  if (!file) return null;
  const project = projectFromSource(file, '', 'look-sample', '');
  return { project: SAMPLE_CLIP.reduce(applyCommand, project), present };
}

/** Opens the sample in the page's editor while the screen is shown. It is never saved. */
export function useSample(): Sample | 'opening' | 'failed' {
  const [sample, setSample] = useState<Sample | 'opening' | 'failed'>('opening');
  useEffect(() => {
    void openSample().then(
      (opened) => setSample(opened ?? 'failed'),
      () => setSample('failed'),
    );
    const unfollow = followClip(editor, playhead);
    return () => {
      unfollow();
      editor.close();
    };
  }, []);
  return sample;
}

/** Applies a template's look to the sample. The sample's words are used when the template has no title. */
function dressed({ project, present }: Sample, whole: Template): Project {
  const { template } = withoutLost(whole, present);
  const { title = { mode: 'fixed' } } = template.design;
  const needsWords = title.mode !== 'none' && !title.line1;
  const design = {
    ...template.design,
    title: needsWords ? { ...title, line1, line2: title.line2 || line2 } : title,
  };
  return applyCommand(project, { type: 'apply-template', clipId, template: { ...template, design } });
}

export function showLook(sample: Sample, template: Template): void {
  const { notice } = editor.get();
  editor.open(dressed(sample, template));
  playhead.seek(SHOWN_SECONDS);
  if (notice) editor.say(notice.text, { tone: notice.tone });
}

/** Returns the edited look without the sample's words. */
export function editedLook(): Design {
  const { design } = editor.get().clip!;
  const { title } = design;
  const borrowed = (['line1', 'line2'] as const).filter((line, at) => title?.[line] === MINE.sampleTitle[at]);
  return title ? { ...design, title: without(title, borrowed) as typeof title } : design;
}

/** Has the core draw a still of each template and copy the stills to the downloads folder. */
export async function saveShots(
  sample: Sample,
  shown: readonly Template[],
  signal: AbortSignal,
): Promise<void> {
  const { renderFrame, saveTemplateShots } = qxDesktop!.shorts;
  const shots: { path: string; name: string }[] = [];
  try {
    for (const template of shown) {
      editor.say(PAGE.drawing(shots.length, shown.length));
      const payload = buildPayload(dressed(sample, template), clipId)!;
      const { framePath } = await renderFrame(payload);
      if (signal.aborted) return;
      shots.push({ path: framePath, name: template.name });
    }
    editor.say(PAGE.shotsSaved((await saveTemplateShots({ shots })).saved.length));
  } catch (error) {
    sayFailure(errorText(error) ?? PAGE.shotsFailed);
  }
}
