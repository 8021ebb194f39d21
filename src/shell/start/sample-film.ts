/** Makes the film for a start without a display: the clip that the editor would propose first. */
import { randomUUID } from 'node:crypto';
import { candidateCommands } from '#editing/proposals/candidate-cuts.ts';
import { projectFromSample } from '#editing/proposals/new-project.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { spokenSpans } from '#editing/proposals/text-session.ts';
import { speechKeeps } from '#editing/script/fillers.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { openSample } from '#projects/sample.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyTemplate, BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/** Returns null when the application was built without its samples. */
export async function sampleFilm(
  sampleDir: string,
  { sourceMediaInfo }: Pick<MediaProbe, 'sourceMediaInfo'>,
): Promise<RenderPayload | null> {
  const [sample] = SAMPLES;
  const opened = await openSample(sampleDir, sample!.id, async (path) => ({
    path,
    name: '',
    sizeBytes: 0,
    playbackUrl: '',
    sourceType: 'local-file',
    mediaInfo: await sourceMediaInfo(path),
  }));
  if (!opened.ok) return null;

  const contents = { transcript: opened.transcript, session: opened.session, fingerprint: '' };
  const project = projectFromSample(sample!, opened.file, contents, randomUUID, new Date().toISOString());
  const { transcript, source, recommendations } = project;
  const [candidate] = recommendations?.candidates ?? [];
  if (!transcript || !source || !candidate) return null;

  const { durationSeconds: sourceDuration } = source;
  const clip = { clipId: randomUUID(), firstCutId: randomUUID(), newId: randomUUID };
  const withoutPauses = (command: EditCommand): EditCommand => {
    if (command.type !== 'add-clip') return command;
    const segments = command.segments?.flatMap(({ sourceStart: start, sourceEnd: end }) =>
      speechKeeps(transcript.words, sourceDuration, 'fast', { start, end }, transcript).keeps.map((keep) => ({
        id: randomUUID(),
        sourceStart: keep.start,
        sourceEnd: keep.end,
      })),
    );
    return { ...command, segments };
  };
  const proposal = { ...candidate, title: sample!.title, hook: '' };
  const made = candidateCommands(proposal, {
    ...clip,
    sourceDuration,
    sentences: transcript.sentences,
    spans: spokenSpans(candidate, transcript),
  })
    .map(withoutPauses)
    .reduce(applyCommand, project);
  const clips = made.clips.map((each) => {
    const dressed = applyTemplate(each, BUILT_IN_TEMPLATES.find(({ tag }) => tag === 'info')!);
    // The end fade is switched off, because the last word is spoken at the very end.
    return { ...dressed, design: { ...dressed.design, endFade: false as const } };
  });
  return buildPayload({ ...made, clips }, clip.clipId);
}
