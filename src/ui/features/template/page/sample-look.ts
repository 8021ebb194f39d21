// A few seconds of a sample video with a title and one caption: the clip on which the page shows and edits looks.
import { useEffect, useState } from 'react';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { type IntakeFile, projectFromSource } from '#editing/proposals/new-project.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Design, Project } from '#shared/project/project-types.ts';
import { type Template, without } from '#shared/project/templates.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { followClip, playhead } from '#ui/editor/playhead.ts';
import { errorText } from '#ui/kit/ko-reasons.ts';
import { readPresent } from '../apply-template.ts';
import { MINE, PAGE } from '../ko-templates.ts';
import { type Present, withoutLost } from '../template-parts.ts';
import { sayFailure } from '../template-store.ts';

const clipId = 'look';
const [FROM, TO] = [2, 6];
/** The moment that the core draws as a still of the clip: the caption has come in. */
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

/** The church edition shows its looks on a sermon. */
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

/** Lends the page's editor to the sample for as long as the screen is shown. Nothing of it is ever saved. */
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

/** The sample in a template's look; the sample's words stand in for a title that has none. */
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

/** The look as it was edited, without the sample's words. */
export function editedLook(): Design {
  const { design } = editor.get().clip!;
  const { title } = design;
  const borrowed = (['line1', 'line2'] as const).filter((line, at) => title?.[line] === MINE.sampleTitle[at]);
  return title ? { ...design, title: without(title, borrowed) as typeof title } : design;
}

/** Has the core draw each template as a film would show it, and copy those stills among the downloads. */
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
