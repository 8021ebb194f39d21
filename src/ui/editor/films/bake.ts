// Work before and after the export of a clip, single or in a batch. The project may be closed at any moment.

import type { QxDesktop } from '#bridge/contract.ts';
import { applyPauseRules } from '#editing/cuts/pause-batch.ts';
import { marksOf, OWN_MUSIC } from '#shared/ai-label.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { clipDigest } from '#shared/project/clip-digest.ts';
import { type Clip, newId, type Project } from '#shared/project/project-types.ts';
import type { BatchWishes } from '#ui/places/steps.ts';
import { MAKE_TEXTS } from '../controls/ko-editor.ts';
import { films } from '../project/activity.ts';
import { createProjectChanges } from '../project/change-project.ts';
import { applyEdits } from '../project/edit-rules.ts';
import type { Editor } from '../project/editor-store.ts';
import { type ReadyClips, runRenderSteps } from './clip-steps.ts';

/**
 * How long to wait for the loudness of a source, in milliseconds. Measuring a long source takes a while the first time.
 */
const LEVELS_MS = { least: 20_000, perSourceSecond: 50 } as const;

export interface BakeBridge {
  shorts: Pick<QxDesktop['shorts'], 'getAudioLevels'>;
  project: Pick<QxDesktop['project'], 'load' | 'save'>;
}

export function createBake(editor: Editor, bridge: () => BakeBridge | undefined, now: () => number) {
  const isOpen = (projectId: string) => editor.get().project.id === projectId;
  const latestOf = (project: Project) => (isOpen(project.id) ? editor.get().project : project);
  const changeProject = createProjectChanges(editor, () => bridge()!.project);

  /** Returns the project from the editor or else from the disk; null when it no longer exists. */
  const projectOf = async (id: string): Promise<Project | null> => {
    if (isOpen(id)) return editor.get().project;
    const answer = await bridge()!.project.load({ id });
    return answer.ok ? normalizeProject(answer.project) : null;
  };

  /**
   * Cuts the pauses that the clips' rules find, once for each rule. The open project gets the cuts, too, so that the
   * next export contains them.
   */
  const applyPauseAutoBeforeBake = async (project: Project, clipIds: readonly string[]): Promise<Project> => {
    const isDue = ({ id, design }: Clip) => clipIds.includes(id) && design.pauseAuto && !design.pauseAuto.ran;
    const isLocked = isOpen(project.id) && editor.get().cutsLocked;
    if (isLocked || !project.source || !project.clips.some(isDue)) return project;
    const { path, durationSeconds } = project.source;
    const limit = LEVELS_MS.least + LEVELS_MS.perSourceSecond * durationSeconds;
    const answer = await Promise.race([
      bridge()!
        .shorts.getAudioLevels({ videoPath: path })
        .catch(() => null),
      new Promise<null>((done) => setTimeout(done, limit, null)),
    ]);
    const latest = latestOf(project);
    if (!answer?.levels.length) {
      if (isOpen(project.id)) editor.say(MAKE_TEXTS.unmeasured);
      return latest;
    }
    const { commands, count } = applyPauseRules(latest, latest.clips.filter(isDue), answer.levels, newId);
    if (!isOpen(project.id)) return applyEdits(latest, commands);
    editor.dispatchAll(commands, `pause-batch:${clipIds.join()}:${now()}`);
    if (count > 0) editor.say(MAKE_TEXTS.pausesCut(count), { undo: true });
    return editor.get().project;
  };

  /** Applies the results of the steps to the open project as well. */
  const take = (projectId: string, steps: Pick<ReadyClips, 'measured' | 'commands'>) => {
    if (!isOpen(projectId)) return;
    for (const command of steps.measured) editor.amend(command);
    editor.dispatchAll(steps.commands);
  };

  return {
    projectOf,

    /** Returns the project to export. `held` maps clips that can't be exported to the reason. */
    async prepareClipsForBake(project: Project, clipIds: readonly string[], wishes?: BatchWishes) {
      const { project: stepped, held, ...steps } = await runRenderSteps(project, clipIds, wishes);
      take(project.id, steps);
      const ready = clipIds.filter((id) => !(id in held));
      const cut = await applyPauseAutoBeforeBake(latestOf(stepped), ready);
      const last = await runRenderSteps(cut, ready, wishes, 'after pauses');
      take(project.id, last);
      return { project: last.project, held: { ...held, ...last.held } };
    },

    /** Notes in the project that the clip was exported in the state that the record describes. Never throws. */
    noteExported({ projectId, clipId, digest }: ClipRecord): Promise<unknown> {
      films.set({ made: films.get().made + 1, last: { projectId, clipId } });
      const exportedAt = new Date(now()).toISOString();
      const command = {
        type: 'set-clip-exported',
        clipId,
        exportedAt,
        exportedDigest: digest ?? undefined,
      } as const;
      return changeProject(projectId, () => [command], 'fact');
    },
  };
}

type ClipRecord = ReturnType<typeof libraryRecord>;

/** The credit line required in every post that uses a Creative Commons source. */
function sourceCredit(source: Project['source']): string | undefined {
  const { license, channelName, originalTitle } = source?.credit ?? {};
  if (license !== 'cc-by') return undefined;
  return `출처: ${[originalTitle, channelName].filter(Boolean).join(' · ') || source?.name} (CC BY)`;
}

/** Animated emoji require a credit, unlike our own animated stickers (`qx-…`) in the same folder. */
export const isCreditedEmoji = (path: string) => /[/\\]anim-512[/\\]emoji_u(?!qx-)/.test(path);

export function libraryRecord(project: Project, clipId: string) {
  const { title, segments, design } = project.clips.find(({ id }) => id === clipId)!;
  const lines = segments.flatMap(({ captions }) =>
    captions.filter(({ hidden, excluded }) => !hidden && !excluded).map(({ text }) => text),
  );
  const scratchAi = project.source?.scratch?.ai === true;
  const marks = marksOf(design);
  return {
    projectId: project.id,
    projectName: project.name,
    clipId,
    title,
    text: lines.join('\n'),
    language: project.transcript?.language,
    credit: sourceCredit(project.source),
    digest: clipDigest(project, clipId),
    emojiCredit: marks.some(isCreditedEmoji) || undefined,
    stockPaths: marks.filter((mark) => !mark.startsWith(OWN_MUSIC)),
    aiVoice: Boolean(design.narration) || scratchAi,
    scratchAi,
    aiMarks: marks.filter((mark) => mark.startsWith(OWN_MUSIC)),
  } satisfies Partial<ExportMeta>;
}
