/*
 * Declares the timeline's commands, with their names, groups and search words. Each `why` receives
 * the current facts and returns null when the command is available, or else the text that explains
 * why it isn't. The `run` functions fetch the facts again through `actions.facts()` when they are
 * called. The functions above the list find the caption to split, the place for a new cut and the
 * reason against adding one.
 */
import { gapsIn } from '#editing/cuts/cut-places.ts';
import { captionAt } from '#editing/script/caption-inline.ts';
import { cutKept } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { Control } from '#ui/places/feature.ts';
import { openAddCut } from './add-cut/add-cut-store.ts';
import { CUE_TEXTS } from './cues/ko-cues.ts';
import { HOOK_TEXTS } from './hook/ko-hook.ts';
import { addBookmark, bookmarks, bookmarkWhy } from './marks/bookmarks.ts';

/** Returns the selected caption, or else the one at the playhead. */
export const captionToSplit = ({ clip, playhead, cutId }: PaletteFacts): string | null =>
  pickedIn(editor.get(), 'caption') ?? (clip && captionAt(clip, playhead, cutId)?.captionId) ?? null;

/** Returns the next moment after the playhead that the clip doesn't contain. */
function nextUnused({ project, clip, playhead }: PaletteFacts): number {
  // Without a clip nothing is taken, so the whole source counts as one gap.
  const taken =
    clip?.segments.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })) ?? [];
  // Drops gaps that `cutKept` rejects, so that they aren't proposed as the start of a new cut.
  const gaps = gapsIn({ start: 0, end: project.source?.durationSeconds ?? 0 }, taken).filter(
    ({ start, end }) => cutKept(start, end),
  );
  // With gaps at 0–10 and 40–60, a playhead at 20 gives 40. At 45 it also gives 40, the start of
  // the gap around it, and at 70 the search returns to the first gap, 0. Without gaps, the
  // playhead itself is the answer.
  return (gaps.find(({ end }) => end > playhead) ?? gaps[0])?.start ?? playhead;
}

/**
 * The order decides which reason is shown when several apply. The source must be checked before
 * its duration is read; the last check asks whether even a cut of the whole source would be kept.
 */
function addCutWhy({ project: { source }, cutLocked }: PaletteFacts): string | null {
  if (cutLocked) return OFF_TEXTS.cutsLocked;
  if (!source) return OFF_TEXTS.noSource;
  return cutKept(0, source.durationSeconds) ? null : reasonText('source-end');
}

export const TIMELINE_CONTROLS: readonly Control[] = [
  {
    id: 'clockJump',
    order: 150,
    name: '시간으로 가기',
    group: 'play',
    aliases: ['이동', '점프', 'go to'],
    keys: ['G'],
    why: ({ canPlay }) => (canPlay ? null : OFF_TEXTS.noCuts),
  },
  {
    id: 'bookmarkAdd',
    order: 160,
    name: '책갈피 꽂기',
    group: 'play',
    aliases: ['북마크', '표시', '마커', 'marker'],
    keys: ['M'],
    tellsWhy: true,
    why: bookmarkWhy,
    reads: [bookmarks],
    // Reads the playhead when the command runs, because the list itself is created only once.
    run: () => addBookmark(actions.facts().playhead),
  },
  {
    id: 'addCut',
    order: 195,
    name: '컷 더하기',
    group: 'cut',
    aliases: ['컷 추가', '장면 넣기', 'add'],
    keys: ['A'],
    tellsWhy: true,
    why: addCutWhy,
    run: () => openAddCut(nextUnused(actions.facts())),
  },
  {
    id: 'hookLines',
    order: 240,
    name: HOOK_TEXTS.chip,
    group: 'cut',
    aliases: ['훅', '후킹', '도입', '첫 장면', 'hook'],
    // One cut with a cold open or a caption is enough. Without a clip the condition is undefined,
    // so the reason is returned.
    why: ({ clip }) =>
      clip?.segments.some((cut) => cut.coldOpen || cut.captions.length > 0) ? null : HOOK_TEXTS.noSpeech,
  },
  {
    id: 'editCues',
    order: 340,
    name: '자막 나누기·합치기',
    group: 'edit',
    aliases: ['자막 쪼개기', '자막 붙이기'],
    keys: ['C'],
    tellsWhy: true,
    // Uses the same search as `captionToSplit`, so a selected caption makes this available even
    // when the playhead is elsewhere.
    why: (facts) => (captionToSplit(facts) ? null : CUE_TEXTS.pick),
  },
];
