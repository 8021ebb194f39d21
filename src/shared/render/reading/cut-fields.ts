/** Reads the clip of a payload: its cuts with their caption lines. */
import { clamp, finiteNumber, looseNumber } from '../../numbers.ts';
import { cleanCutFrame } from '../../project/checks/design-normalize.ts';
import {
  between,
  type Clean,
  flag,
  integer,
  listOf,
  notEmpty,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from '../../project/checks/fields.ts';
import { cleanFaceSummary } from '../../project/checks/project-normalize.ts';
import { MAX_ANGLE_OFFSET_SECONDS } from '../../project/editor-limits.ts';
import * as types from '../../project/project-types.ts';
import { asRecord } from '../../record.ts';
import type { LineWord, StoredCue } from '../caption-types.ts';
import type { PayloadCandidate, PayloadCaption, RenderCut, SegmentAngle } from '../render-payload.ts';
import { readPersonBlur } from './picture-fields.ts';
import { looseAmount } from './values.ts';

// ---- Caption lines ----------------------------------------------------------------------------------------

const idText: Clean<string> = (value) => (value ? String(value) : null);

const isWord = (value: unknown): value is LineWord => {
  const { text: word, from, to } = asRecord(value) ?? {};
  return typeof word === 'string' && Number.isFinite(from) && Number.isFinite(to);
};
/** One invalid word makes the word times of the whole line useless. */
const words = passing(
  (value): value is LineWord[] => Array.isArray(value) && value.length > 0 && value.every(isWord),
);

const timedCue = recordOf<Exclude<StoredCue, string>>({
  text: text(),
  fromSeconds: looseAmount,
  toSeconds: looseAmount,
});

const readLine = recordOf<PayloadCaption>({
  startSeconds: looseAmount,
  endSeconds: looseAmount,
  text: text(),
  id: idText,
  hand: onlyTrue,
  hidden: onlyTrue,
  silent: onlyTrue,
  cues: notEmpty(listOf((value) => text(1)(value) ?? timedCue(value))),
  words,
  mergedCaptionIds: listOf(idText),
  continues: onlyTrue,
  sourceIndex: integer(0),
  excluded: onlyTrue,
  translation: (value) => {
    const { language, text: translated } = asRecord(value) ?? {};
    if (typeof translated !== 'string' || !translated.trim()) return null;
    return { language: String(language ?? ''), text: translated };
  },
});

/** Lines are excluded by their place in the list, so an invalid one must not move those after it. */
const lines: Clean<PayloadCaption[]> = (value) => {
  if (!Array.isArray(value)) return null;
  const all = value.map(readLine);
  if (!all.includes(null)) return all as PayloadCaption[];
  return all.flatMap((line, sourceIndex) => (line ? { sourceIndex, ...line } : []));
};

// ---- Cuts -------------------------------------------------------------------------------------------------

const seconds: Clean<number> = (value) => finiteNumber(value) ?? 0;

/** A speed from 0.5 to 2 in steps of 0.05. */
export const readSpeed: Clean<number> = (value) => {
  const speed = finiteNumber(value);
  if (speed === null || speed <= 0) return null;
  return Math.round(clamp(speed, types.MIN_SPEED, types.MAX_SPEED) * 20) / 20;
};

const isNumbers = (count: number) => (row: unknown) =>
  Array.isArray(row) && row.length >= count && row.slice(0, count).every(Number.isFinite);
const faceTrack = passing(
  (value): value is number[][] => Array.isArray(value) && value.length > 0 && value.every(isNumbers(4)),
);

const frame: Clean<types.CutFrame> = (value) => {
  const part = cleanCutFrame(value);
  return part && Object.keys(part).length > 0 ? part : null;
};

const cut = recordOf<RenderCut>({
  id: text(1),
  sourceStartSeconds: seconds,
  sourceEndSeconds: seconds,
  boundaryEditedByUser: (value) => (value ? true : null),
  coldOpen: onlyTrue,
  repeat: onlyTrue,
  layout: oneOf(types.LAYOUTS),
  face: cleanFaceSummary,
  frame,
  dualTop: frame,
  mirror: flag,
  // Anything but a valid look switches the clip's effect off for this cut.
  personBlur: (value) => (value === null ? null : (readPersonBlur(value) ?? false)),
  focus: oneOf(['top', 'bottom'] as const),
  faceTrack,
  faceTrackGaps: (value) => (Array.isArray(value) ? value.filter(isNumbers(2)) : null),
  speed: readSpeed,
  angle: recordOf<SegmentAngle>(
    { path: text(1), offset: between(-MAX_ANGLE_OFFSET_SECONDS, MAX_ANGLE_OFFSET_SECONDS) },
    { required: ['path', 'offset'] },
  ),
  faceInAngle: onlyTrue,
  transitionIn: oneOf(types.TRANSITIONS),
  transitionLength: oneOf(types.TRANSITION_LENGTHS),
  transitionSound: text(1),
  text: text(),
  purpose: text(),
  captions: lines,
  excludedCaptionIndexes: listOf((value) => integer(0)(looseNumber(value))),
});

/** An edit changes few of a clip's cuts, and the others arrive as the same objects again. */
const readCuts = new WeakMap<object, RenderCut>();

/** Cuts count by their place, so an invalid one stays as a cut without length. */
const readCut = (value: unknown): RenderCut => {
  const sent = asRecord(value);
  const known = sent && readCuts.get(sent);
  if (known) return known;
  const read = { sourceStartSeconds: 0, sourceEndSeconds: 0, ...cut(sent) };
  if (sent) readCuts.set(sent, read);
  return read;
};

export const readCandidate = recordOf<PayloadCandidate>({
  id: text(),
  title: text(),
  hook: text(),
  reason: text(),
  startSeconds: looseAmount,
  endSeconds: looseAmount,
  captions: lines,
  segments: (value) => (Array.isArray(value) ? value.map(readCut) : null),
});
