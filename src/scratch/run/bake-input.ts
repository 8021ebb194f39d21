/** Makes the input of a bake from a flow's record, and stores the result in the record. */
import { isOneOf, isWithin } from '#ai/create/field-rules.ts';
import { scenesWithGraphic } from '#editing/scratch/made/template-motion.ts';
import { lookOf, titleCardOf } from '#editing/scratch/made/title-card.ts';
import { withLine } from '#editing/scratch/plan/price-cards.ts';
import { titleFor } from '#editing/script/follow-words.ts';
import { isChurch } from '#shared/edition.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import {
  type BakeInput,
  type BakeResult,
  type BakeScene,
  CUT_SFX,
  type CutSummary,
  type ScratchBuild,
} from '#shared/scratch/bake.ts';
import { SCENE_ROLES } from '#shared/scratch/plan.ts';
import { saysPrice } from '#shared/scratch/prices.ts';
import type { Material, ScratchRun } from '#shared/scratch/run.ts';
import type { SwapTable } from '#shared/scratch/swap.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { mentionsOf, menuWordOf } from '../reel/shot-notes.ts';
import { cardFor, lineOnCard, wholeOnCard } from './materials/text-card.ts';
import { tempoOf } from './materials/voices.ts';
import { clipOf } from './record/new-run.ts';
import { stepSceneOf } from './record/run-steps.ts';
import { sceneMaterialOf, swapOf, voiceOf } from './scene-material.ts';

const BLANK_CARD: Material = { kind: 'card', card: { color: '', word: '' } };
const CUES_MAX = 8;

/**
 * Identifies the original photo, so that the cuts recognise two files with the same photo. Its name isn't enough: photos
 * from two memory cards may both be called DSC_0001.JPG.
 */
export const originOf = (path: string) => fnv1aKey(path);

/** Returns the nearest scene with a picture of the product that this scene's price is for. */
function menuSceneOf(
  { plan: { scenes } }: ScratchRun,
  materials: Material[],
  index: number,
): number | undefined {
  const word = menuWordOf(scenes[index]!.text);
  const named = scenes.flatMap(({ text, image }, at) =>
    word && ['photo', 'stock', 'image'].includes(materials[at]!.kind) && `${text} ${image}`.includes(word)
      ? at
      : [],
  );
  return named.sort((a, b) => Math.abs(a - index) - Math.abs(b - index))[0];
}

const wordsOf = (line: string): string[] => line.match(/[\p{L}\p{N}]+/gu) ?? [];

/** Whether a film's line says anything that the script's doesn't. Captions may also have been cut or hidden. */
const isRewritten = (text: string, line: string) => {
  const words = wordsOf(line);
  return wordsOf(text).some((word) => !words.includes(word));
};

/** Whether the film shows a text card in a scene, and no picture of another one. */
export const showsCard = ({ build }: ScratchRun, scene: number) => (build?.kinds[scene] ?? 'card') === 'card';

/**
 * `said` holds what the film's captions say in each scene since the user has corrected them. Only the words on cards follow
 * it, since all else is made for what the voice says.
 */
function bakeScenesOf(run: ScratchRun, swaps?: SwapTable | null, said: readonly string[] = []): BakeScene[] {
  const notes = mentionsOf(run.plan.scenes, run.plan.template, run.picks[0]);
  const materials = run.plan.scenes.map((_, index) => sceneMaterialOf(run, index, swaps) ?? BLANK_CARD);
  const hasTitleCard = titleCardOf(run.plan) !== '';
  const told = scenesWithGraphic(run.plan);
  const rewritten = run.plan.scenes.map(({ text }, at) => {
    const line = said[at] ?? '';
    return isRewritten(line, text) ? line : '';
  });
  const title = titleFor(
    run.plan.title,
    run.plan.scenes.map(({ text: before }, at) => ({ before, text: rewritten[at] || before })),
  );
  return run.plan.scenes.map((planned, index) => {
    const { kind, file, card } = materials[index]!;
    const swap = swapOf(swaps, index);
    const chosen = swap ? undefined : run.scenes[index];
    const role = isOneOf(SCENE_ROLES, planned.role) ? planned.role : undefined;
    const line = rewritten[index] && showsCard(run, index) ? withLine(planned, rewritten[index]) : planned;
    // When a borrowed picture is replaced by a card, the card must show a word from this scene's own line.
    const isOwn = line === planned && stepSceneOf(run, index) === index;
    const shown = card && !isOwn ? cardFor(line, lookOf(run.plan)) : card;
    const isWordless = kind === 'card' && !told.has(index) && !shown?.word;
    const echo = isWordless ? lineOnCard(line.text) : '';
    // Who chose words for a scene wants no picture there.
    const wantsPicture = isWordless && run.picks[index] !== 'card';
    const clip = kind === 'own-video' ? clipOf(chosen?.clip) : undefined;
    const isPriceLine = role && kind === 'card' && saysPrice(planned.text);
    return {
      pick: kind,
      file,
      color: shown?.color,
      word: told.has(index) ? undefined : isWordless ? echo || wholeOnCard(title) : shown?.word,
      motion: (file && (swap ?? chosen)?.motion) || undefined,
      photoKind: kind === 'photo' ? (chosen?.photoKind ?? (chosen?.place && 'product')) : undefined,
      // The copied file begins where the clip does, so its times start at 0.
      clip: clip && { start: 0, end: roundTo(clip.end - clip.start, 3) },
      focus: clip?.focus,
      role,
      mention: notes[index]?.mention,
      lead: notes[index]?.lead,
      priced: isPriceLine || (role && planned.card?.kind === 'price') || undefined,
      titled: (wantsPicture && !echo) || undefined,
      echoes: (wantsPicture && echo !== '') || undefined,
      // Both sides of a comparison are on one card, which appears with the second side.
      carded: (planned.card ? planned.card.kind !== 'before' : index === 0 && hasTitleCard) || undefined,
      menuFrom: isPriceLine ? menuSceneOf(run, materials, index) : undefined,
      origin:
        role && (kind === 'photo' || kind === 'video') && chosen?.photo ? originOf(chosen.photo) : undefined,
      voice: voiceOf(run, index),
    };
  });
}

const voiceTempoOf = ({ steps, scenes }: ScratchRun) =>
  [
    ...steps.map(({ kind, status, tempo }) => (kind === 'scratch' && status === 'done' ? tempo : undefined)),
    ...scenes.map(({ voicePreview }) => voicePreview?.tempo),
  ]
    .map(tempoOf)
    .find(Boolean);

/**
 * Used for the first bake and for every later one, so that only the scenes differ that were swapped in the editor, and the
 * cards of corrected lines.
 */
export const bakeInputOf = (
  run: ScratchRun,
  swaps?: SwapTable | null,
  said?: readonly string[],
): BakeInput => ({
  flow: run.flow,
  mood: run.mood,
  title: run.plan.title,
  scenes: bakeScenesOf(run, swaps, said),
  spares: run.spareFiles,
  fit: isChurch() ? undefined : run.fit,
  voiceTempo: isChurch() ? undefined : voiceTempoOf(run),
});

function cutFactsOf(summary: CutSummary): ScratchBuild['cuts'] {
  const cues = summary.cues
    .filter(({ sound, at }) => CUT_SFX.includes(sound) && isWithin(at, 0, 120))
    .slice(0, CUES_MAX)
    .map(({ sound, at, volume }) => ({ sound, at: roundTo(at, 3), volume: clamp(volume || 0.3, 0.1, 2) }));
  return { cuts: summary.cuts, cues: cues.length > 0 ? cues : undefined };
}

export function buildOf(baked: BakeResult): ScratchBuild {
  const { projectId, file, fingerprint, reel, kinds, words, voiceSeconds, bgmId, loudBgm } = baked;
  const spots = baked.spots?.map((spot) => (isWithin(spot, 0, 1) ? spot : null));
  const cuts = baked.cuts?.cuts ? cutFactsOf(baked.cuts) : undefined;
  return { projectId, file, fingerprint, reel, kinds, words, voiceSeconds, bgmId, loudBgm, spots, cuts };
}
