/** Copies the script into a flow's record field by field, with length limits and without the user's own words. */
import { isOneOf } from '#ai/create/field-rules.ts';
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import {
  ASK_KINDS,
  type PlanAsk,
  type PlanScene,
  SCENE_ROLES,
  type ScratchPlan,
  type ShotNote,
} from '#shared/scratch/plan.ts';

export const cutOrNone = (value: unknown, max: number) =>
  typeof value === 'string' ? value.slice(0, max) : undefined;
const isSaid = (value: unknown) => typeof value === 'string' && value.trim() !== '';

function sceneOf(value: unknown): PlanScene {
  const { id, text, seconds, image, video, stock, photo, card, showsProduct, role, action } =
    asRecord(value) ?? {};
  const { kind, label, isTyped } = asRecord(card) ?? {};
  return {
    id: Number.isInteger(id) ? (id as number) : undefined,
    text: textUpTo(text, 120),
    seconds: Number.isFinite(seconds) ? (seconds as number) : 3,
    image: textUpTo(image, 600),
    video: cutOrNone(video, 600),
    stock: cutOrNone(stock, 60),
    photo: Number.isInteger(photo) ? (photo as number) : undefined,
    card:
      typeof kind === 'string'
        ? { kind: textUpTo(kind, 12), label: textUpTo(label, 40), isTyped: isTyped === true || undefined }
        : undefined,
    showsProduct: typeof showsProduct === 'boolean' ? showsProduct : undefined,
    role: isOneOf(SCENE_ROLES, role) ? role : undefined,
    action: isSaid(action) ? textUpTo(action, 160) : undefined,
  };
}

function askOf(value: unknown): PlanAsk[] {
  const { kind, said, kept } = asRecord(value) ?? {};
  return isOneOf(ASK_KINDS, kind) && textUpTo(said, 40) && typeof kept === 'boolean'
    ? [{ kind, said: textUpTo(said, 40), kept }]
    : [];
}

function shotNoteOf(value: unknown): ShotNote | undefined {
  const { light, lens, place, palette } = asRecord(value) ?? {};
  if (![light, lens, place, palette].every(isSaid)) return undefined;
  return {
    light: textUpTo(light, 40),
    lens: textUpTo(lens, 40),
    place: textUpTo(place, 40),
    palette: textUpTo(palette, 40),
  };
}

export function cleanPlan(value: unknown): ScratchPlan {
  const plan = asRecord(value) ?? {};
  const asks = listOf(plan.asks).flatMap(askOf).slice(0, 4);
  const tags = listOf(plan.hashtags).filter((tag) => typeof tag === 'string');
  return {
    template: textUpTo(plan.template, 40),
    title: textUpTo(plan.title, 60),
    hook: textUpTo(plan.hook, 80),
    hashtags: tags.slice(0, 5).map((tag) => textUpTo(tag, 40)),
    facts: [],
    scenes: listOf(plan.scenes).map(sceneOf),
    asks: asks.length > 0 ? asks : undefined,
    look: shotNoteOf(plan.look),
  };
}
