import {
  autoCutPoints,
  type CutRule,
  cutAt,
  cutCandidates,
  cutRuleWhy,
  snapCutPoint,
  trimEdgeTo,
} from '#editing/cuts/cut-commands.ts';
import { PICK_RULES, type Picked, selectionTarget } from '#editing/picked.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { cutKept, newId, type Segment } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { actions, pauses } from '#ui/editor/controls/workspace-actions.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { editor, pickedIn } from '#ui/editor/project/editor-store.ts';
import { removeNarration } from '#ui/features/narration/remove-narration.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { Control } from '#ui/places/feature.ts';
import { CUT_TEXTS } from '../ko-timeline.ts';
import { removeBookmark } from '../marks/bookmarks.ts';

const whyBy =
  (rule: CutRule) =>
  ({ project, clip, cutLocked, playhead: time, cutId }: PaletteFacts) => {
    if (cutLocked) return OFF_TEXTS.cutsLocked;
    const sentences = project.transcript?.sentences ?? [];
    const why = cutRuleWhy(rule, clip, time, project.source?.durationSeconds ?? 0, sentences, cutId);
    return why && reasonText(why);
  };

function shown() {
  const { project, clip, playhead: time, cutId } = actions.facts();
  const cut = clip && cutAt(clip, time, cutId);
  return cut && { clip, project, cut, time };
}

function split(): void {
  const at = shown();
  if (!at) return;
  const { clip, project, cut, time } = at;
  const { words = [], sentences = [] } = project.transcript ?? {};
  // While paused, the user has chosen an exact frame. During playback, the cut snaps to a nearby gap in the speech.
  const near = playhead.get().playing ? snapCutPoint(cut, time, words, sentences) : time;
  const fits = cutKept(cut.sourceStart, near) && cutKept(near, cut.sourceEnd);
  editor.dispatch({
    type: 'split-segment',
    clipId: clip.id,
    segmentId: cut.id,
    atSourceSeconds: fits ? near : time,
    newSegmentId: newId(),
  });
}

/** Returns where the current cut can be split automatically: after sentences and in pauses. */
function speechParts({ project, clip, playhead: time, cutId }: PaletteFacts) {
  const cut = clip && cutAt(clip, time, cutId);
  const { words = [], sentences = [] } = project.transcript ?? {};
  return { cut, points: cut ? autoCutPoints(cut, cutCandidates(cut, words, sentences)) : [] };
}

function splitBySpeech(): void {
  const { cut, points } = speechParts(actions.facts());
  const clipId = editor.get().clip?.id;
  if (!cut || !clipId) return;
  // Splits from the end, because the part before each split keeps the cut's id.
  const splits = points.toReversed().map((atSourceSeconds): EditCommand => {
    return { type: 'split-segment', clipId, segmentId: cut.id, atSourceSeconds, newSegmentId: newId() };
  });
  if (editor.dispatchAll(splits)) editor.say(CUT_TEXTS.splitInto(points.length + 1), { undo: true });
}

const trim = (edge: 'start' | 'end') => () => {
  const at = shown();
  const range = at && trimEdgeTo(at.cut, edge, at.time, at.project.source?.durationSeconds);
  if (range) editor.dispatch({ type: 'trim-segment', clipId: at.clip.id, segmentId: at.cut.id, ...range });
};

function pickedTarget({ clip, playhead: time, cutId }: PaletteFacts): Picked | null {
  const { tab, picked } = editor.get();
  return selectionTarget(clip, picked, { playhead: time, cutId, tab });
}

function removeWhy(facts: PaletteFacts): string | null {
  const picked = pickedTarget(facts);
  if (!picked) return OFF_TEXTS.nothingPicked;
  const { lock } = PICK_RULES[picked.kind];
  if (lock && editor.get()[lock]) return OFF_TEXTS[lock];
  return picked.kind === 'cut' && facts.clip?.segments.length === 1 ? OFF_TEXTS.lastCut : null;
}

function remove(): void {
  const facts = actions.facts();
  const picked = pickedTarget(facts);
  if (!facts.clip || !picked) return;
  const { kind, id = '' } = picked;
  const command = PICK_RULES[kind].removal?.(facts.clip.id, id, facts.clip);
  if (kind === 'bookmark') removeBookmark(Number(id));
  else if (kind === 'narration') removeNarration();
  else if (command) editor.dispatch(command);
}

/** Things that lie over the film keep out the keys that cut it, since who presses such a key means the chosen thing. */
function keepsCutKeys(): boolean {
  const picked = pickedTarget(actions.facts());
  return picked !== null && !PICK_RULES[picked.kind].letsCut;
}

/** Moves a cut to another place, and the playhead to its start. */
export function moveCut({ id: segmentId, sourceStart }: Segment, toIndex: number): void {
  const { clip } = editor.get();
  if (!clip || toIndex < 0) return;
  editor.dispatch({ type: 'move-segment', clipId: clip.id, segmentId, toIndex });
  playhead.seek(secondsOf(editor.get().clip!, { sourceSeconds: sourceStart, segmentId }));
}

function moveControl(id: string, order: number, name: string, key: string, by: -1 | 1): Control {
  const pickedPlace = () => {
    const state = editor.get();
    return state.clip?.segments.findIndex((cut) => cut.id === pickedIn(state, 'cut')) ?? -1;
  };
  return {
    id,
    order,
    name,
    group: 'cut',
    aliases: ['컷 순서', '장면 순서', '장면 옮기기', 'move', 'order'],
    keys: [key],
    tellsWhy: true,
    why: ({ cutLocked }) =>
      cutLocked ? OFF_TEXTS.cutsLocked : pickedPlace() < 0 ? CUT_TEXTS.pickToMove : null,
    run: () => moveCut(editor.get().clip!.segments[pickedPlace()]!, pickedPlace() + by),
  };
}

const CUT_KEYS = { splitCut: ['S', '⌘B'], trimBefore: ['Q'], trimAfter: ['W'] } as const;

export const CUT_CONTROLS: readonly Control[] = [
  {
    id: 'keptCutKeys',
    order: 199,
    name: '나누기',
    keys: Object.values(CUT_KEYS).flat(),
    claimsKey: keepsCutKeys,
    tellsWhy: true,
    why: () => CUT_TEXTS.unpickToCut,
  },
  {
    id: 'splitCut',
    order: 200,
    name: '나누기',
    group: 'cut',
    aliases: ['자르기', '컷', '쪼개기', 'split', 'cut'],
    keys: CUT_KEYS.splitCut,
    tellsWhy: true,
    why: whyBy('split-cut'),
    run: split,
  },
  {
    id: 'splitBySpeech',
    order: 205,
    name: '말에 맞춰 여러 컷으로 나누기',
    group: 'cut',
    aliases: ['긴 컷 나누기', '자동으로 나누기', 'auto split'],
    why(facts) {
      if (facts.cutLocked) return OFF_TEXTS.cutsLocked;
      return speechParts(facts).points.length > 0 ? null : CUT_TEXTS.onePart;
    },
    run: splitBySpeech,
  },
  {
    id: 'trimBefore',
    order: 210,
    name: '앞 자르기',
    group: 'cut',
    aliases: ['앞부분 지우기', 'trim'],
    keys: CUT_KEYS.trimBefore,
    tellsWhy: true,
    why: whyBy('trim-before'),
    run: trim('start'),
  },
  {
    id: 'trimAfter',
    order: 211,
    name: '뒤 자르기',
    group: 'cut',
    aliases: ['뒷부분 지우기', 'trim'],
    keys: CUT_KEYS.trimAfter,
    tellsWhy: true,
    why: whyBy('trim-after'),
    run: trim('end'),
  },
  moveControl('moveCutBack', 215, '컷 앞으로 옮기기', '⌥←', -1),
  moveControl('moveCutOn', 216, '컷 뒤로 옮기기', '⌥→', 1),
  {
    id: 'transition',
    order: 218,
    name: '전환 고르기',
    group: 'cut',
    aliases: ['장면 전환', '화면 전환', '전환 효과', '컷 사이', '트랜지션', '디졸브', '페이드', 'transition'],
    why: ({ clip, cutLocked }) =>
      cutLocked ? OFF_TEXTS.cutsLocked : (clip?.segments.length ?? 0) > 1 ? null : CUT_TEXTS.oneCut,
  },
  {
    id: 'removePick',
    order: 220,
    name: '지우기',
    group: 'cut',
    aliases: ['삭제', 'delete'],
    keys: ['⌫', 'Del'],
    tellsWhy: true,
    why: removeWhy,
    run: remove,
  },
  {
    id: 'pauseBatchRun',
    order: 230,
    name: '쉬는 곳 줄이기',
    group: 'cut',
    aliases: ['무음', '침묵', '공백', 'silence'],
    why: pauses.why,
    reads: [pauses],
    run: pauses.runPauseBatch,
  },
];
