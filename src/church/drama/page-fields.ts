// Checks the page's requests and copies only the known fields.
import { between, type Clean, integer, recordOf, text } from '#shared/project/checks/fields.ts';
import { isMemberOf, type SourceSpan } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import {
  type DramaSegment,
  EPISODE_SECONDS,
  type EpisodeRequest,
  MAX_PICK_SENTENCES,
  MODELS,
  MODES,
  STORIES,
  STYLES,
} from './drama-types.ts';
import type { ServerSteps } from './server-steps.ts';

const inEpisode = between(0, 120);
const inRecording = between(0, 36_000);
const anyInteger = integer(Number.MIN_SAFE_INTEGER);
const cut = (value: unknown, max: number) => (typeof value === 'string' ? value.slice(0, max) : '');

/** One invalid entry makes the whole list invalid. */
function allOf<Item>(clean: Clean<Item>, max = Number.POSITIVE_INFINITY): Clean<Item[]> {
  return (value) => {
    if (!Array.isArray(value) || value.length === 0 || value.length > max) return null;
    const items = value.map(clean);
    return items.every((item) => item !== null) ? items : null;
  };
}

const whole = <Fields extends object>(fields: Parameters<typeof recordOf<Fields>>[0]) =>
  recordOf<Fields>(fields, { required: Object.keys(fields) as (keyof Fields)[] });

const spanOf = (time: Clean<number>) => whole<SourceSpan>({ start: time, end: time });

const forwardSpanOf = (time: Clean<number>) => (value: unknown) => {
  const span = spanOf(time)(value);
  return span && span.end > span.start ? span : null;
};

const cleanSegment = whole<DramaSegment>({
  words: allOf(
    whole<DramaSegment['words'][number]>({ text: text(0, 80), start: inEpisode, end: inEpisode }),
    900,
  ),
  sentences: allOf(
    whole<DramaSegment['sentences'][number]>({
      start: inEpisode,
      end: inEpisode,
      wordStart: anyInteger,
      wordEnd: anyInteger,
    }),
  ),
  seconds: between(EPISODE_SECONDS.min, EPISODE_SECONDS.max),
});
const cleanPieces = allOf(forwardSpanOf(between(0, 86_400)), 200);

export function itemOf(value: unknown): EpisodeRequest | null {
  const told = asRecord(value) ?? {};
  const { style, mode, model, story = null } = told;
  const segment = cleanSegment(told.segment);
  const pieces = cleanPieces(told.pieces);
  const source = text(1, 4096)(told.source);
  if (!segment || !pieces || !source || !isMemberOf(STYLES, style) || !isMemberOf(MODES, mode)) return null;
  if (story !== null && !isMemberOf(STORIES, story)) return null;
  return {
    projectId: text(0, 120)(told.projectId),
    clipId: text(0, 120)(told.clipId),
    title: cut(told.title, 40),
    scripture: cut(told.scripture, 120),
    story,
    style,
    mode,
    model: isMemberOf(MODELS, model) ? model : 'basic',
    veil: told.veil === true,
    midEnd: told.midEnd === true,
    caption: asRecord(told.caption),
    source,
    segment,
    pieces,
  };
}

const cleanSentences = allOf(
  whole<{ text: string } & SourceSpan>({
    text: (value) => (typeof value === 'string' ? cut(value, 600) : null),
    start: inRecording,
    end: inRecording,
  }),
  MAX_PICK_SENTENCES,
);

export function pickBodyOf(told: Record<string, unknown>): ServerSteps['pick']['body'] | null {
  const sentences = cleanSentences(told.sentences);
  if (!sentences) return null;
  const sermon = {
    sentences,
    range: spanOf(inRecording)(told.range) ?? undefined,
    title: cut(told.title, 120) || undefined,
    scripture: cut(told.scripture, 120) || undefined,
  };
  return { sermon, only: forwardSpanOf(inRecording)(told.only) ?? undefined };
}
