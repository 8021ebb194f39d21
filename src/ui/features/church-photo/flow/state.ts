import type { PhotoFailure, PhotoProgress, Refusal } from '#church/photo/requests.ts';
import type { PageLook } from '#church/photo-stage/plan/photo-look.ts';
import { templateOf } from '#church/photo-stage/plan/templates.ts';
import { arrangeMedia } from '#church/photo-stage/planner/arrange.ts';
import { makePlan } from '#church/photo-stage/planner/make-plan.ts';
import type { Beats } from '#church/photo-stage/planner/schedule.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { NOTICES, REFUSALS } from '../ko-photo.ts';
import type { Recipe } from './recipe.ts';

export interface Job extends Omit<PhotoProgress, 'stage'> {
  stage: PhotoProgress['stage'] | 'project';
  /** Estimated end in milliseconds of the clock; null until the pace is known. */
  endsAt: number | null;
  isStopping: boolean;
}

export interface Notice {
  text: string;
  failed?: boolean;
  /** The affected files, by the path that the user picked. */
  files?: { file: string; text: string }[];
}

export interface WorkState extends Recipe {
  looks: readonly PageLook[];
  beats: Beats | null;
  /** The id of the cell whose settings are shown. */
  picked: string | null;
  job: Job | null;
  notice: Notice | null;
}

export const nameOf = (file: string) => file.split(/[\\/]/).at(-1)!;

/** Caches a derived value until one of the given fields changes. */
function derived<Value>(keys: readonly (keyof WorkState)[], make: (state: WorkState) => Value) {
  let last: { state: WorkState; value: Value } | null = null;
  return (state: WorkState): Value => {
    if (!last || keys.some((key) => state[key] !== last!.state[key])) last = { state, value: make(state) };
    return last.value;
  };
}

export const arrangementOf = derived(['looks', 'content'], ({ looks, content }) =>
  arrangeMedia(looks, content),
);

/** Null while there are no photos. */
export const planOf = derived(['looks', 'content', 'templateId', 'beats'], (state) => {
  const { looks, content, templateId, beats } = state;
  if (content.media.length === 0) return null;
  return makePlan({ looks, content, theme: templateOf(templateId).theme, music: beats });
});

/** All cells in the order of the video. Excluded cells keep their places, in case the user includes them again. */
export function orderedCells({ looks, content }: WorkState) {
  const media = content.media.map((cell) => ({ ...cell, kept: true }));
  const { shown, aside } = arrangeMedia(looks, { media, reordered: content.reordered });
  return [...shown, ...aside].map((shot) => content.media[media.indexOf(shot.cell as (typeof media)[0])]!);
}

/** The files of a recipe were readable before, so an unreadable one was probably moved or deleted. */
export function refusalNotice(refused: readonly Refusal[], isRecipe: boolean): Notice | null {
  if (refused.length === 0) return null;
  return {
    text: (isRecipe ? NOTICES.gone : NOTICES.refused)(refused.length),
    failed: true,
    files: refused.map(({ file, reason }) => ({
      file,
      text: REFUSALS[isRecipe && reason === 'unreadable' ? 'gone' : reason] ?? REFUSALS.unreadable,
    })),
  };
}

export function failureNotice(answer: PhotoFailure | FailedAnswer, of: 'look' | 'save'): Notice {
  if (answer.reason === 'canceled') return { text: NOTICES[`${of}Stopped`] };
  if ('missing' in answer) {
    const files = answer.missing.map((file) => ({ file, text: NOTICES.missingFile }));
    return { text: NOTICES.missing, failed: true, files };
  }
  const texts: Record<string, string> = {
    busy: reasonText('busy'),
    fonts: NOTICES.fonts,
    'disk-full': reasonText('space'),
    'window-gone': NOTICES.windowGone,
  };
  const word = ('cause' in answer && answer.cause) || answer.reason;
  return { text: texts[word ?? ''] ?? NOTICES[`${of}Failed`], failed: true };
}
