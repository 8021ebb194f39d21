/*
 * Turns what the user does in the script into editor commands and playhead moves. Tokens are
 * numbered across all said parts, so a number is first mapped to its part and from there to words
 * of the transcript. A selection is merged into one word range for each cut before the cut
 * commands are planned. Cutting, bringing back and shortening first pass through openCuts, which
 * stops them while the cuts are locked. Hiding captions does not depend on that lock.
 */
import { bandCut, type PauseBand, planPauseCuts } from '#editing/cuts/pause-batch.ts';
import { bringBack, cutWords, type PickedWords } from '#editing/script/script-words.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { newId } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { MAKE_TEXTS, OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { CAPTION_SEEN_SECONDS } from '#ui/editor/lines/played-lines.ts';
import { pickedRange, type ScriptPick, script } from '#ui/editor/lines/script-store.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { PAUSE_TEXTS } from '#ui/features/timeline/ko-timeline.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import { type OutPart, type SaidPart, type ScriptRow, tokensOf } from './script-rows.ts';

/** Moves a time slightly after a border, so that it belongs to the following part even after rounding. */
const INSIDE_SECONDS = 0.002;

export const saidParts = (rows: readonly ScriptRow[]): SaidPart[] =>
  rows.flatMap((row) => (row.kind === 'line' ? row.parts.filter((part) => part.kind === 'said') : []));

/**
 * The parts must be in ascending order of first. With parts that start at 0, 4 and 9, token 5
 * finds index 2 as the first later start, so the part at index 1 is returned.
 */
export const partWith = (parts: readonly SaidPart[], token: number): SaidPart | undefined =>
  parts[firstIndex(parts, ({ first }) => first > token) - 1];

const wordsOf = (part: SaidPart, token: number) =>
  tokensOf(part, editor.get().project.transcript)[token - part.first]?.words;

export function goToToken(parts: readonly SaidPart[], token: number): void {
  const { clip, project } = editor.get();
  const part = partWith(parts, token);
  if (!clip || !part) return;
  const { cut, caption } = part;
  const word = wordsOf(part, token);
  // The first token of a part, and a token without transcript words, use the start of the caption
  // instead of a word time.
  const said = word && token > part.first && project.transcript?.words[word.from]?.start;
  const sourceSeconds = said
    ? said + INSIDE_SECONDS
    : cut.sourceStart + caption.fromSeconds + CAPTION_SEEN_SECONDS;
  editor.pick({ kind: 'caption', id: caption.captionId });
  playhead.seek(secondsOf(clip, { sourceSeconds, segmentId: cut.id }));
}

/** Returns the selected words, combined for each cut. */
function pickedWords(parts: readonly SaidPart[], pick: ScriptPick): PickedWords[] {
  const { from, to } = pickedRange(pick);
  const picked = new Map<string, PickedWords>();
  for (const part of parts) {
    // Both ends of the selection are inclusive. A part with first 4 and count 3 holds tokens 4 to
    // 6, so a selection from 7 skips it.
    if (part.first > to || part.first + part.count <= from) continue;
    const first = wordsOf(part, Math.max(from, part.first));
    const last = wordsOf(part, Math.min(to, part.first + part.count - 1));
    if (!first || !last) continue;
    // Several captions can lie in one cut. Their ranges grow into one: words 10 to 12 and 15 to 16
    // become 10 to 16, including what lies between.
    const before = picked.get(part.cut.id)?.words ?? { from: first.from, to: last.to };
    const words = { from: Math.min(before.from, first.from), to: Math.max(before.to, last.to) };
    picked.set(part.cut.id, { cut: part.cut, words });
  }
  return [...picked.values()];
}

/** Returns the clip if its cuts can be edited. Tells the user when they are locked. */
function openCuts() {
  const { clip, project, cutsLocked } = editor.get();
  if (cutsLocked) editor.say(OFF_TEXTS.cutsLocked);
  return clip && project.transcript && !cutsLocked ? { clip, words: project.transcript.words } : null;
}

export function cutPicked(parts: readonly SaidPart[]): void {
  const { pick } = script.get();
  // Without a selection openCuts is not called, so no message about the lock appears.
  const open = pick && openCuts();
  if (!open) return;
  const { commands, also, isAll } = cutWords(open.clip, open.words, pickedWords(parts, pick), newId);
  // When nothing would remain, no command is sent and the selection stays as it is.
  if (isAll) {
    editor.say(SCRIPT_TEXTS.cutAll);
    return;
  }
  script.set({ pick: null });
  if (editor.dispatchAll(commands) && also > 0) editor.say(SCRIPT_TEXTS.cutAlso(also), { undo: true });
}

export function bringPartBack({ gap, words }: OutPart): void {
  const open = openCuts();
  if (open) editor.dispatchAll(bringBack(open.clip, open.words, gap, words, newId));
}

/** Hides all captions of a row, or shows them again. */
export function toggleRow(parts: readonly SaidPart[]): void {
  const clipId = editor.get().clip!.id;
  // A row with both hidden and visible captions is hidden completely. It is shown again only when
  // all its captions are hidden.
  const hidden = !parts.every(({ caption }) => caption.hidden);
  editor.dispatchAll(
    parts.map(({ caption: { captionId } }): EditCommand => {
      return { type: 'set-caption-hidden', clipId, captionId, hidden };
    }),
  );
}

// ── Pauses ──────────────────────────────────────────────────────────────────────────────────────────────

export const pauseLock = (band: PauseBand): string | null =>
  editor.get().cutsLocked ? OFF_TEXTS.cutsLocked : bandCut(band) ? null : PAUSE_TEXTS.loud;

export function shortenPause(band: PauseBand): void {
  const open = openCuts();
  if (!open) return;
  const { clip, words } = open;
  const { commands } = planPauseCuts(clip.id, cutSpans(clip), [band], new Set(), newId, words);
  const changed = editor.dispatchAll(commands);
  // Undo is offered only if the commands changed something.
  editor.say(changed ? MAKE_TEXTS.pausesCut(1) : OFF_TEXTS.noPauses, { undo: changed });
}
