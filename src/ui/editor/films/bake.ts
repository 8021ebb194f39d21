// Work before and after the export of a clip, single or in a batch. The project may be closed at any moment.

import type { QxDesktop } from '#bridge/contract.ts';
import { shownWords } from '#editing/copy/shown-words.ts';
import { applyPauseRules } from '#editing/cuts/pause-batch.ts';
import { commandsThatFit } from '#editing/merge/unchanged-since.ts';
import { marksOf, OWN_MUSIC } from '#shared/ai-label.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { clipState } from '#shared/project/clip-digest.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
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

export function createBake(editor: Editor, bridge: () => BakeBridge | undefined) {
  const isOpen = (projectId: string) => editor.get().project.id === projectId;
  const { changeProject, amendProject } = createProjectChanges(editor, () => bridge()!.project);

  /** Returns the project from the editor or else from the disk; null when it no longer exists. */
  const projectOf = async (id: string): Promise<Project | null> => {
    if (isOpen(id)) return editor.get().project;
    const answer = await bridge()!.project.load({ id });
    return answer.ok ? normalizeProject(answer.project) : null;
  };

  /** Returns the commands that cut the pauses which the clips' rules find, once for each rule. */
  const pauseCuts = async (project: Project, clipIds: readonly string[]) => {
    const none = { commands: [], facts: [], count: 0 };
    const isDue = ({ id, design }: Clip) => clipIds.includes(id) && design.pauseAuto && !design.pauseAuto.ran;
    const isLocked = isOpen(project.id) && editor.get().cutsLocked;
    if (isLocked || !project.source || !project.clips.some(isDue)) return none;
    const { path, durationSeconds } = project.source;
    const limit = LEVELS_MS.least + LEVELS_MS.perSourceSecond * durationSeconds;
    const answer = await Promise.race([
      bridge()!
        .shorts.getAudioLevels({ videoPath: path })
        .catch(() => null),
      new Promise<null>((done) => setTimeout(done, limit, null)),
    ]);
    if (answer?.levels.length)
      return applyPauseRules(project, project.clips.filter(isDue), answer.levels, newId);
    if (isOpen(project.id)) editor.say(MAKE_TEXTS.unmeasured);
    return none;
  };

  /**
   * Lays what was prepared for a film into its project, so that the next film needn't prepare it again. What the user
   * has changed meanwhile stays as it is. `base` is the project for which the commands were made.
   */
  const takeOver = async (base: Project, commands: readonly EditCommand[]) => {
    if (commands.length > 0)
      await changeProject(base.id, (project) => commandsThatFit(commands, base, project));
  };
  /** A rule whose cuts no longer fitted runs again before the next film. */
  const takePauseCuts = async (base: Project, { commands, facts }: Awaited<ReturnType<typeof pauseCuts>>) => {
    if (facts.length === 0) return;
    let refused: typeof commands = [];
    await changeProject(base.id, (project) => {
      const fitting = commandsThatFit(commands, base, project);
      refused = commands.filter((command) => !fitting.includes(command));
      return fitting;
    });
    const done = facts.filter(({ clipId }) => refused.every((command) => command.clipId !== clipId));
    await amendProject(base.id, () => done);
  };
  const takeSteps = async (base: Project, { measured, commands }: ReadyClips) => {
    if (measured.length > 0)
      await amendProject(base.id, (project) => commandsThatFit(measured, base, project));
    await takeOver(await applyEdits(base, measured), commands);
  };

  return {
    projectOf,

    /**
     * Returns the project with these clips as the user saw them when he asked for the film, and with everything that was
     * measured since. Clips that were deleted meanwhile are missing. Null when the project no longer exists.
     */
    async projectAsSeen(
      projectId: string,
      seen: ReadonlyMap<string, Project | null>,
    ): Promise<Project | null> {
      const project = await projectOf(projectId);
      const clipAsSeen = (clip: Clip) => {
        const state = seen.get(clip.id);
        return (state && editor.measured(state).clips.find(({ id }) => id === clip.id)) ?? clip;
      };
      return project && { ...project, clips: project.clips.map(clipAsSeen) };
    },

    /**
     * Returns the project to export. `held` maps clips that can't be exported to the reason. After a stop, the project
     * isn't ready.
     */
    async prepareClipsForBake(project: Project, clipIds: readonly string[], wishes?: BatchWishes) {
      const first = await runRenderSteps(project, clipIds, wishes);
      await takeSteps(project, first);
      if (wishes?.signal?.aborted) return first;
      const ready = clipIds.filter((id) => !(id in first.held));
      const pauses = await pauseCuts(first.project, ready);
      await takePauseCuts(first.project, pauses);
      if (pauses.count > 0 && isOpen(project.id))
        editor.say(MAKE_TEXTS.pausesCut(pauses.count), { undo: true });
      const cut = await applyEdits(first.project, [...pauses.commands, ...pauses.facts]);
      const last = await runRenderSteps(cut, ready, wishes, 'after pauses');
      await takeSteps(cut, last);
      return { project: last.project, held: { ...first.held, ...last.held } };
    },

    /** Notes in the project that the clip was exported in the state that the record describes. Never throws. */
    noteExported({ projectId, clipId, digest }: ClipRecord): Promise<unknown> {
      films.set({ made: films.get().made + 1, last: { projectId, clipId } });
      const exportedAt = new Date().toISOString();
      const command = {
        type: 'set-clip-exported',
        clipId,
        exportedAt,
        exportedDigest: digest ?? undefined,
      } as const;
      return amendProject(projectId, () => [command]);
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
  const clip = project.clips.find(({ id }) => id === clipId)!;
  const { title, design } = clip;
  const shown = shownWords(project, clip);
  const lines = shown.clip.segments.flatMap(({ captions }) =>
    captions.filter(({ hidden, excluded }) => !hidden && !excluded).map(({ text }) => text),
  );
  const scratchAi = project.source?.scratch?.ai === true;
  const marks = marksOf(design);
  return {
    projectId: project.id,
    projectName: project.name,
    clipId,
    title: shown.title ?? title,
    text: lines.join('\n'),
    language: shown.language,
    credit: sourceCredit(project.source),
    ...clipState(project, clipId),
    emojiCredit: marks.some(isCreditedEmoji) || undefined,
    stockPaths: marks.filter((mark) => !mark.startsWith(OWN_MUSIC)),
    aiVoice: Boolean(design.narration) || scratchAi,
    scratchAi,
    aiMarks: marks.filter((mark) => mark.startsWith(OWN_MUSIC)),
  } satisfies Partial<ExportMeta>;
}
