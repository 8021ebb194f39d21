import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';

/** Every clip that lacks one setting or one cut of this one. */
function simplerClips(clip: Clip): Clip[] {
  const { design, segments, ...own } = clip;
  const without = <Record_ extends object>(record: Record_, keep: readonly string[] = []) =>
    Object.keys(record)
      .filter((key) => !keep.includes(key))
      .map((key) => Object.fromEntries(Object.entries(record).filter(([name]) => name !== key)) as Record_);
  const listed = Object.entries(design).flatMap(([key, value]) => {
    if (!value || typeof value !== 'object') return [];
    const fewer = Array.isArray(value)
      ? value.length > 1
        ? value.map((_, at) => value.toSpliced(at, 1))
        : []
      : without(value, ['kind', 'mode']);
    return fewer.map((less) => ({ ...design, [key]: less }));
  });
  return [
    ...(segments.length > 1
      ? segments.map((_, at) => ({ ...clip, segments: segments.toSpliced(at, 1) }))
      : []),
    ...without(design).map((less) => ({ ...clip, design: less })),
    ...without(own, ['id', 'title', 'hook']).map((less) => ({ ...less, design, segments })),
    ...segments.flatMap((segment, at) =>
      without(segment, ['id', 'sourceStart', 'sourceEnd', 'captions', 'boundaryEditedByUser'])
        .concat(segment.captions.length > 0 ? [{ ...segment, captions: [] }] : [])
        .map((less) => ({ ...clip, segments: segments.with(at, less) })),
    ),
    ...listed.map((less) => ({ ...clip, design: less as Clip['design'] })),
  ];
}

/** Takes settings away from a project's clip for as long as the clip still differs. */
export async function fewestSettings(
  project: Project,
  differs: (project: Project) => Promise<boolean>,
): Promise<Project> {
  let found = project;
  for (let place = 0; ; ) {
    const simpler = simplerClips(found.clips[0]!)[place];
    if (!simpler) return found;
    const next = normalizeProject({ ...found, clips: [simpler] })!;
    // After a setting was removed, the next one has its place.
    if (await differs(next)) found = next;
    else place += 1;
  }
}

/** The source and all settings of a project's clip but the texts, for a report. */
export function clipSettings({ source, clips }: Project): string {
  const { design, segments } = clips[0]!;
  const cuts = segments.map(
    ({ captions, faceTrack, faceTrackGaps: _gaps, boundaryEditedByUser: _by, ...cut }) => ({
      ...cut,
      ...(captions.length > 0 && { captions: captions.length }),
      ...(faceTrack && { faceTrack: faceTrack.length }),
    }),
  );
  return `${source?.path.split('/').at(-1)} ${JSON.stringify(design)} ${JSON.stringify(cuts)}`;
}
