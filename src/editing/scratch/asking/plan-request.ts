// Builds the request from which the server writes a script, and reads the questions that it may ask first.
import { isChurch } from '#shared/edition.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { FitSeconds, ScratchLanguage } from '#shared/scratch/plan.ts';
import { type OwnVideoClip, SCRATCH_PHOTOS_MAX, SCRATCH_VIDEOS_MAX } from '#shared/scratch/read-types.ts';
import { isIndexOf, oneLine } from '../text.ts';
import { isUsed, PRODUCT_NAME_MAX, type ProductFacts, type ReadLink, type ScratchInput } from './input.ts';
import { saidInText, snapSeconds } from './wishes.ts';

interface RequestPhoto {
  base64: string;
  product?: true;
  space?: true;
  /** Marks the user's own photos among those from a link. */
  own?: true;
}

export interface ScratchPlanRequest {
  template: string;
  seconds: FitSeconds;
  language: ScratchLanguage;
  input: {
    text?: string;
    link?: ReadLink;
    doc?: { name: string; pdf?: string; text?: string };
    photos?: RequestPhoto[];
    pages?: { base64: string }[];
    videos?: { seconds: number; clips: Pick<OwnVideoClip, 'start' | 'end' | 'words' | 'frame'>[] }[];
    product?: ProductFacts;
  };
  /** The user's answers to the question cards. */
  brief?: string[];
}

export interface PlanQuestion {
  q: string;
  options: string[];
  pick: number;
}

/** With at most this many frames, the largest input still fits into one request. */
const FRAMES_MAX = 16;
const QUESTIONS_MAX = 3;
const QUESTION_CHARS = 60;
const OPTIONS_MAX = 4;

function requestPhotos({ photos }: ScratchInput): RequestPhoto[] {
  const used = photos.filter(isUsed);
  const isMixed = used.some(({ from }) => from) && used.some(({ from }) => !from);
  return used.slice(0, SCRATCH_PHOTOS_MAX).map(({ base64, product, space, from }) => {
    const photo: RequestPhoto = { base64 };
    if (product) photo.product = true;
    if (space && !isChurch()) photo.space = true;
    if (isMixed && !from) photo.own = true;
    return photo;
  });
}

function requestVideos({ videos }: ScratchInput) {
  let frames = 0;
  return videos.slice(0, SCRATCH_VIDEOS_MAX).map(({ seconds, clips }) => ({
    seconds,
    clips: clips.map(({ start, end, words, frame }) => ({
      start,
      end,
      ...(words && { words }),
      ...(frame && frames++ < FRAMES_MAX && { frame }),
    })),
  }));
}

function cleanProduct({ name, price, sale, rating, reviews }: ProductFacts = {}): ProductFacts | null {
  const whole = (value?: number) => (Number.isSafeInteger(value) && value! > 0 ? value : undefined);
  const facts = {
    name: oneLine(name, PRODUCT_NAME_MAX),
    price: whole(price),
    sale: whole(sale),
    rating,
    reviews,
  };
  const told = Object.entries(facts).filter(([, value]) => value);
  return told.length > 0 ? Object.fromEntries(told) : null;
}

/** The language of the user's own words decides. A Korean wish about an English page asks for a Korean video. */
function languageOf({ text, link, doc, product }: ScratchPlanRequest['input']): ScratchLanguage {
  for (const words of [text?.replace(/https?:\S+/g, ''), link?.text, doc?.text, product?.name]) {
    const count = (letters: RegExp) => words?.match(letters)?.length ?? 0;
    const [korean, kana, latin] = [count(/[가-힣]/g), count(/[ぁ-ヿ]/g), count(/[a-z]/gi)];
    if (kana > korean && kana * 8 >= latin) return 'ja';
    if (korean > 0 && korean * 8 >= latin) return 'ko';
    // A single Latin word such as a model name doesn't make the text English.
    if (count(/[a-z]{2,}/gi) >= 4) return 'en';
  }
  return 'ko';
}

export function planRequest(
  template: string,
  seconds: FitSeconds,
  given: ScratchInput,
  answers: readonly string[] = [],
): ScratchPlanRequest {
  const { link, doc, pages } = given;
  const input: ScratchPlanRequest['input'] = {};
  const [text, photos, videos] = [given.text.trim(), requestPhotos(given), requestVideos(given)];
  const product = cleanProduct(given.product);
  if (text) input.text = text;
  if (link?.text.trim())
    input.link = { url: link.url, ...(link.title && { title: link.title }), text: link.text };
  if (doc?.pdf) input.doc = { name: doc.name, pdf: doc.pdf };
  else if (doc?.text?.trim()) input.doc = { name: doc.name, text: doc.text };
  if (photos.length > 0) input.photos = photos;
  if (pages?.length) input.pages = pages.map(({ base64 }) => ({ base64 }));
  if (videos.length > 0) input.videos = videos;
  if (product) input.product = product;

  const said = saidInText(text).seconds;
  return {
    template,
    seconds: said ? snapSeconds(said.value) : seconds,
    language: languageOf(input),
    input,
    ...(answers.length > 0 && { brief: answers.slice(0, QUESTIONS_MAX) }),
  };
}

export function cleanQuestions(cards: unknown): PlanQuestion[] {
  const cleaned = listOf(cards).flatMap((card) => {
    const { q: asked, options: offered, pick } = asRecord(card) ?? {};
    const q = oneLine(asked, QUESTION_CHARS);
    const distinct = new Set(listOf(offered).map((option) => oneLine(option, QUESTION_CHARS)));
    const options = [...distinct].filter(Boolean).slice(0, OPTIONS_MAX);
    return q && options.length >= 2 ? { q, options, pick: isIndexOf(pick, options.length) ? pick : 0 } : [];
  });
  return cleaned.slice(0, QUESTIONS_MAX);
}

export const answerLines = (cards: readonly PlanQuestion[]) =>
  cards.map(({ q, options, pick }) => `${q} ${options[pick]}`);
