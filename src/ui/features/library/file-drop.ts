// Every dropped file is added to the library. Files dropped on the picture are also added to the clip.
import { type LibraryAddResult, MAX_DROP_FILES } from '#media/library/types.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { newId } from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { newLayerStart, openAdded, whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { assetUseCommands } from './asset-uses.ts';
import { DROP_TEXTS, failedFilesText, notAddedText, takenPart } from './ko-library.ts';
import { library, noteAdded } from './library-store.ts';

/**
 * Each added file raises exactly one of the counts, so their sum is the number of added files.
 */
interface DropPlan {
  commands: EditCommand[];
  counts: Record<'placed' | 'bgm' | 'fonts' | 'stored', number>;
  /** Why a picture or video was only added to the library. */
  refused: string | null;
}

/**
 * Fixed when the files are dropped, so that copying them doesn't change where they go.
 */
interface DropTarget {
  clipId: string;
  at: JoinedSeconds;
  /** In shares of the frame; null outside the picture. */
  point: Point | null;
}

/**
 * Includes the opening words and the separators. The parts that are always kept may exceed it.
 */
const MAX_SUMMARY_LENGTH = 80;
const SEPARATOR = ' · ';

/**
 * Changes nothing itself; the caller dispatches the commands in the order in which they were
 * planned.
 */
export function planDrop(added: LibraryAddResult['added'], state: EditorState, target: DropTarget): DropPlan {
  const { clipId, at, point } = target;
  const plan: DropPlan = { commands: [], counts: { placed: 0, bgm: 0, fonts: 0, stored: 0 }, refused: null };
  // A running copy that receives the commands planned so far. Without it, each picture would be
  // checked against the clip as it was before the drop, and several could claim the last free
  // layer.
  let { project } = state;
  for (const item of added) {
    // Looked up again in each round because the project has been replaced. If the clip is gone,
    // all files except fonts count as stored.
    const clip = project.clips.find(({ id }) => id === clipId);
    const use = item.kind === 'music' ? 'bgm' : 'layer';
    // A clip takes one background track, so the first music file wins and the others are only
    // stored.
    const isWanted = point && clip && item.kind !== 'fonts' && !(use === 'bgm' && plan.counts.bgm > 0);
    const why = isWanted && use === 'layer' ? whyNoLayer({ ...state, clip }) : null;
    // Keeps the first reason; later ones don't replace it.
    plan.refused ??= why;
    if (!isWanted || why) {
      plan.counts[item.kind === 'fonts' ? 'fonts' : 'stored'] += 1;
      continue;
    }
    const commands = assetUseCommands(use, item, { clip, at, point });
    project = commands.reduce(applyCommand, project);
    plan.commands.push(...commands);
    plan.counts[use === 'bgm' ? 'bgm' : 'placed'] += 1;
  }
  return plan;
}

/** The first count and all failures are always included, other parts only if there is room. */
export function dropSummary(
  { counts, refused }: DropPlan,
  result: LibraryAddResult,
  tooMany: boolean,
): string {
  // The keys keep the order in which `planDrop` wrote them: placed, music, fonts, stored. The
  // first count above zero opens the summary.
  const [first, ...others] = (Object.keys(counts) as (keyof typeof counts)[])
    .filter((name) => counts[name] > 0)
    .map((name) => DROP_TEXTS[name](counts[name]));
  // No count means that nothing was added, so the first failure is the whole message.
  if (!first) return notAddedText(result.failed[0]?.reason ?? 'failed');
  const failed = failedFilesText(result);
  // The order of the array decides who gets room first, and `place` decides where a part stands in
  // the text. A refusal is thus considered before the other counts but stands after them, because
  // 8 is more than their highest place of 3.
  const items = [
    { text: first, place: 0, kept: true },
    { text: failed, place: 20, kept: true },
    { text: refused ?? '', place: 8 },
    { text: failed ? '' : takenPart(result.added), place: 10 },
    { text: tooMany ? DROP_TEXTS.tooMany : '', place: 30 },
    ...others.map((text, index) => ({ text, place: index + 1, kept: false })),
  ];
  let length = DROP_TEXTS.done.length;
  // Relies on running from front to back, as each accepted part adds to the length. A part that is
  // too long is skipped, and a shorter one after it may still fit.
  const taken = items.filter(({ text, kept }) => {
    const longer = length + SEPARATOR.length + text.length;
    if (!text || (!kept && longer > MAX_SUMMARY_LENGTH)) return false;
    length = longer;
    return true;
  });
  const texts = taken.sort((one, other) => one.place - other.place).map(({ text }) => text);
  return [DROP_TEXTS.done, ...texts].join(SEPARATOR);
}

async function takeIn(files: readonly File[]): Promise<LibraryAddResult> {
  const { getPathForFile, assets } = qxDesktop!.shorts;
  // Files without a path on the disk are left out. If none remains, the drop counts as unreadable.
  const paths = (await Promise.all(files.map((file) => getPathForFile(file)))).filter(Boolean);
  const refused = (reason: string) => ({ added: [], failed: [{ name: '', reason }] });
  if (paths.length === 0) return refused('unreadable');
  const answer = await assets.addPaths({ paths });
  // An answer without a list of added files becomes a failure, so the callers handle a single
  // shape.
  return 'added' in answer ? answer : refused('unavailable');
}

export async function dropFilesOnEditor(files: readonly File[], point: Point | null): Promise<void> {
  const { clip, project } = editor.get();
  if (!clip) return;
  const isAwaited = notePress();
  // The start is taken before the copying begins, so moving the playhead meanwhile doesn't shift
  // the new layers.
  const target = { clipId: clip.id, at: newLayerStart(clip), point };
  const stopHearing = qxDesktop!.shorts.assets.onProgress((progress) => library.set({ progress }));
  library.set({ adding: library.get().adding + 1 });
  // A rejection becomes an empty result, so the lines below still stop the listener and lower the
  // count. Otherwise the progress note would stay.
  const result = await takeIn(files.slice(0, MAX_DROP_FILES)).catch(() => ({ added: [], failed: [] }));
  stopHearing();
  await noteAdded(result);
  library.set({ adding: library.get().adding - 1, progress: null });

  // Read again after the wait, because edits made meanwhile must count for the plan.
  const state = editor.get();
  // With another project open, the files stay in the library and nothing is placed or announced.
  if (state.project.id !== project.id) return;
  const plan = planDrop(result.added, state, target);
  const isOpen = state.clip?.id === clip.id;
  // The commands are dispatched even if another clip is selected now, as they name their clip. In
  // that case no undo is offered. The new id gives each drop a label of its own.
  const undo = editor.dispatchAll(plan.commands, `file-drop:${newId()}`) && isOpen;
  const placed = plan.commands.find((command) => command.type === 'add-layer');
  // The first placed picture is opened. The library tab opens instead if files were added without
  // any change to the clip and `isAwaited` agrees.
  if (placed && isOpen) openAdded(placed.layer, isAwaited);
  else if (result.added.length > 0 && plan.commands.length === 0 && isAwaited()) editor.openTab('assets');
  const text = dropSummary(plan, result, files.length > MAX_DROP_FILES);
  editor.say(text, {
    undo,
    ...((result.failed.length > 0 || result.added.length === 0) && { tone: 'fail' }),
  });
}
