// Summarises a run for the page.
import { positiveOr } from '#shared/numbers.ts';
import { text } from '#shared/project/checks/fields.ts';
import type { DramaItem, DramaRun } from '../drama-types.ts';
import { becomesClip, isUsedUp, mustRebuild, usable, usablePath, versionsOf } from './steps.ts';

const MAX_SAID = 80;
const MAX_SCRIPT_LINES = 40;

const titleOf = ({ plan, title }: DramaItem) => text(1)(plan?.title) ?? title ?? '';

function episodeSummary(item: DramaItem, index: number, dir: string, now: number) {
  const { plan, segment, mode, model, style, status, projectId, pieces } = item;
  const scenes = plan?.scenes ?? [];
  const saidIn = ({ wordStart, wordEnd }: { wordStart: number; wordEnd: number }) =>
    segment.words
      .slice(wordStart, wordEnd + 1)
      .map((word) => word.text)
      .join(' ')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, MAX_SAID);
  return {
    index,
    projectId,
    source: item.source,
    pieces,
    title: titleOf(item),
    mode,
    model,
    style,
    status,
    why: item.why ?? null,
    video: item.video ?? null,
    rebuild: mustRebuild(item, now),
    projectMade: item.projectMade ?? null,
    /** The project may have an earlier video. */
    isProjectOld: Boolean(item.projectMade) && item.projectVideo !== item.video,
    scenes: scenes.length,
    cast: (plan?.cast ?? []).map(({ name, label }, at) => ({
      name: text(1)(label) ?? name,
      file: usablePath(item, dir, 'cast', at),
    })),
    sceneFiles: scenes.map((_, at) => usablePath(item, dir, 'scene', at)),
    clipFiles: scenes.map((_, at) => usablePath(item, dir, 'clip', at)),
    fallbacks: Object.keys(item.fallbacks ?? {}).map(Number),
    sceneCast: scenes.map(({ cast }) => [...cast]),
    videoScenes: scenes.flatMap((scene, at) => (becomesClip(plan!, scene) ? at : [])),
    /** The scenes whose picture or clip can't be made anew any more. */
    usedUp: {
      scene: [...scenes.keys()].filter((at) => isUsedUp(item, 'scene', at)),
      clip: [...scenes.keys()].filter((at) => isUsedUp(item, 'clip', at)),
    },
    /** The scenes that can show an earlier version again. */
    earlier: [...scenes.keys()].filter((at) => versionsOf(item, at).length > 1),
    said: scenes.map(saidIn),
    lines: scenes.map(({ lineKo }) => text()(lineKo)?.trim() || null),
    motions: scenes.map(({ motion }) => motion ?? ''),
    script: plan ? [] : segment.sentences.slice(0, MAX_SCRIPT_LINES).map(saidIn).filter(Boolean),
    seconds: positiveOr(segment.seconds, positiveOr(plan?.seconds, 0)) || null,
    kind: plan?.kind ?? item.story ?? null,
  };
}

export function runSummary(run: DramaRun, dirOf: (index: number) => string, now: number) {
  const { id: runId, createdAt, status, stopReason } = run;
  const items = run.items.map((item, index) => episodeSummary(item, index, dirOf(index), now));
  return { runId, createdAt, status, stopReason: stopReason ?? null, items };
}

/** Returns the data for making a project. The episode must be finished. */
export function materialOf(item: DramaItem) {
  const { scenes, kind, style, mode, model } = item.plan!;
  return {
    title: titleOf(item),
    video: item.video!,
    ...item.segment,
    pieces: item.pieces,
    scenes: scenes.map(({ start, end }, at) => ({ start, end, video: Boolean(usable(item, 'clip', at)) })),
    story: kind,
    style,
    mode,
    model,
    caption: item.caption,
    projectId: item.projectId,
    clipId: item.clipId,
    scripture: item.scripture,
  };
}

/**
 * Returns the files of the source library that an episode still needs: the sermon until the episode has its own sound,
 * and a video that no project has yet. A later one can be joined again.
 */
export function sourcesOf(item: DramaItem, hasOwnSound: boolean): string[] {
  const { status, source, video = '', projectMade, projectVideo } = item;
  if (status === 'failed') return [];
  if (!hasOwnSound) return [source, video];
  return projectMade && projectVideo === video ? [] : [video];
}

export type EpisodeSummary = ReturnType<typeof episodeSummary>;
export type RunSummary = ReturnType<typeof runSummary>;
export type DramaMaterial = ReturnType<typeof materialOf>;
