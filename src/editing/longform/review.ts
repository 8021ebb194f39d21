// Maps the keys of the review to actions, and applies the approved items to the clip.
import { type CutSpan, cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, MAX_LAYERS, type Project } from '#shared/project/project-types.ts';
import type { Levels } from '../cuts/quiet-levels.ts';
import { reviewLayerShifts, reviewPointLayer } from '../layers/review-layers.ts';
import type { TextLook } from '../layers/text-styles.ts';
import { shownChapters } from '../script/caption-lines.ts';
import { fillerDeletion } from '../script/filler-deletions.ts';
import { speechSafeDeletion } from '../script/safe-deletion.ts';
import { simulateDeleteWordRange } from '../script/script-cuts.ts';
import { isReviewEdit, type ReviewItem } from './review-items.ts';

export type ReviewAction = 'next' | 'prev' | 'approve' | 'reject' | 'play';

/** Letter keys are recognised by their position first, because a Korean keyboard layout types other letters. */
const BY_CODE: Partial<Record<string, ReviewAction>> = {
  KeyJ: 'next',
  KeyK: 'prev',
  KeyA: 'approve',
  KeyX: 'reject',
};
const BY_KEY: Partial<Record<string, ReviewAction>> = {
  j: 'next',
  k: 'prev',
  a: 'approve',
  x: 'reject',
  arrowdown: 'next',
  arrowup: 'prev',
  enter: 'play',
};

type Press = Partial<Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'altKey' | 'repeat'>>;

/** Holding a key down decides only one item. */
export function reviewKeyAction({
  key = '',
  code = '',
  metaKey,
  ctrlKey,
  altKey,
  repeat,
}: Press): ReviewAction | null {
  if (metaKey || ctrlKey || altKey) return null;
  const action = BY_CODE[code] ?? BY_KEY[key.toLowerCase()] ?? null;
  return repeat && (action === 'approve' || action === 'reject') ? null : action;
}

export const reviewSkipCommand = ({ id, reviewSkip = [] }: Clip, keys: readonly string[]): EditCommand => ({
  type: 'set-review-skip',
  clipId: id,
  skip: [...new Set([...reviewSkip, ...keys])],
});

/** The looks that the user saved for the texts of a review. */
export type ReviewLooks = Partial<Record<'point' | 'chapter', TextLook>>;

/** Returns as many entries as there is room for, spread evenly over the whole list. */
const spreadOver = <Entry>(entries: readonly Entry[], room: number): Entry[] =>
  entries.length <= room
    ? [...entries]
    : Array.from(
        { length: room },
        (_, place) => entries[Math.floor(((place + 0.5) * entries.length) / room)]!,
      );

/** Chapters divide the film, so they come before numbers. What doesn't fit is missing everywhere, not only at the end. */
function textsThatFit<Text extends { item: ReviewItem }>(texts: readonly Text[], room: number): Text[] {
  const inOrder = texts.toSorted((one, other) => one.item.at - other.item.at);
  const [chapters, points] = (['chapter', 'point'] as const).map((kind) =>
    inOrder.filter(({ item }) => item.kind === kind),
  );
  const laid = spreadOver(chapters!, Math.max(0, room));
  return [...laid, ...spreadOver(points!, Math.max(0, room - laid.length))];
}

/** The caller applies these commands as one step. */
export function reviewApproveCommands(
  items: readonly ReviewItem[],
  project: Project,
  clipId: string,
  newId: () => string,
  { looks = {}, levels = null }: { looks?: ReviewLooks; levels?: Levels | null } = {},
): { commands: EditCommand[]; done: string[]; failed: string[] } {
  const clipIn = ({ clips }: Project) => clips.find(({ id }) => id === clipId);
  const clip = clipIn(project);
  const keys = items.map(({ key }) => key);
  if (!clip) return { commands: [], done: [], failed: keys };

  const commands: EditCommand[] = [];
  const cut: string[] = [];
  let cuts: readonly CutSpan[] = cutSpans(clip).filter((_, place) => !clip.segments[place]!.coldOpen);
  const { transcript } = project;
  const withoutFiller = transcript && fillerDeletion(transcript, levels);
  for (const { key, kind, range } of items.filter(isReviewEdit)) {
    const deletion =
      kind === 'filler' && withoutFiller
        ? withoutFiller(clipId, cuts, range, newId)
        : speechSafeDeletion(clipId, cuts, range, transcript?.words ?? [], newId);
    if (!deletion) continue;
    commands.push(deletion);
    cut.push(key);
    cuts = simulateDeleteWordRange(cuts, deletion);
  }
  const edited = clipIn(commands.reduce(applyCommand, project))!;
  if (cut.length > 0) commands.push(...reviewLayerShifts(clip, edited));

  // A chapter may begin with a filler that was just cut out. Its title then comes with the next word.
  const starts = new Map(shownChapters(edited).map(({ key, start }) => [key, start]));
  const layers = items.flatMap((item) => {
    if (isReviewEdit(item)) return [];
    const at = starts.get(item.key) ?? item.at;
    const layer = reviewPointLayer({ ...item, at }, edited, newId, looks[item.kind]);
    return layer ? { item, layer } : [];
  });
  const laid = textsThatFit(layers, MAX_LAYERS - (edited.design.layers?.length ?? 0));
  commands.push(...laid.map(({ layer }) => layer));
  const laidKeys = laid.map(({ item }) => item.key);
  if (laid.length > 0) commands.push(reviewSkipCommand(clip, laidKeys));
  const done = [...cut, ...laidKeys];
  return { commands, done, failed: keys.filter((key) => !done.includes(key)) };
}
