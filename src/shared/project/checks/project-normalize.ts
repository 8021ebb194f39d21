// Checks and cleans the project record apart from its designs. A project from the disk goes through `normalizeProject`
// before anything uses it.

import { isMediaUrl } from '../../media-src.ts';
import { asRecord } from '../../record.ts';
import { cleanTrackGaps, cleanTrackRows } from '../cuts/face-rows.ts';
import * as limits from '../editor-limits.ts';
import type {
  CameraAngle,
  Caption,
  Clip,
  ClipPick,
  ClipPlan,
  Cue,
  DictionaryEntry,
  FaceSummary,
  LyricLine,
  Lyrics,
  PersonSeed,
  PlanChapter,
  PreciseSpeakers,
  Project,
  ProjectSource,
  ScratchScene,
  ScratchSource,
  Segment,
  SourceSpan,
  SpeakerRow,
  SungWord,
  Transcript,
} from '../project-types.ts';
import * as types from '../project-types.ts';
import {
  cappedText,
  cleanCutFrame,
  cleanDesign,
  cleanFrame,
  cleanPersonBlur,
  cleanTitleSpot,
} from './design-normalize.ts';
import {
  anyNumber,
  between,
  type Clean,
  type FieldTable,
  flag,
  integer,
  listOf,
  notEmpty,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from './fields.ts';
import { cleanSession } from './recommendation.ts';

/**
 * Tolerance for comparing seconds. Sums and differences of decimal fractions can miss their exact
 * value by a tiny amount, and a value right on a limit would then fail.
 */
const EDGE = 1e-9;
const MAX_SCENES = 12;
const MAX_HOOK_SECONDS = 30;

/**
 * Accepts any finite number from zero up and keeps its decimals, whereas `seconds` rounds to
 * thousandths.
 */
const atLeastZero = between(0, Number.MAX_VALUE);
const seconds = between(0, Number.MAX_VALUE, 3);
/**
 * Refuses numbers outside the range, so 1.2 gives null and isn't pulled back to 1.
 */
const share = between(0, 1);
/**
 * `between` includes its lower limit, so zero has to be refused separately.
 */
const shareAboveZero: Clean<number> = (value) => (value === 0 ? null : share(value));
/**
 * Trimming comes first, so outer spaces don't reach `cappedText`. A text with nothing but spaces
 * ends up as null, not as an empty text.
 */
const trimmed =
  (max: number): Clean<string> =>
  (value) =>
    (typeof value === 'string' && cappedText(max)(value.trim())) || null;

/** Accepts records whose end time comes after their start time. */
function span<Span extends object>(start: keyof Span, end: keyof Span): Clean<Span> {
  // Computed keys lose their names for the type checker, hence the cast. It holds because both
  // fields use the same cleaner.
  const fields = { [start]: seconds, [end]: seconds } as unknown as FieldTable<Span>;
  const clean = recordOf<Span>(fields, { required: [start, end] });
  return (value) => {
    const range = clean(value);
    // The ends are compared after rounding to thousandths, so a span from 1.0001 to 1.0004 has no
    // length left and is refused.
    return range && range[end] > range[start] ? range : null;
  };
}

// ── Source and transcript ───────────────────────────────────────────────────────────────────────────────

const webAddress: Clean<string> = (value) =>
  typeof value === 'string' && value.length <= 600 && /^https:\/\/\S+$/.test(value) ? value : null;

/**
 * The time range and `pick` decide whether the scene is valid. The other fields are left out when
 * they are wrong.
 */
const scene: Clean<ScratchScene> = (value) => {
  const range = span<SourceSpan>('start', 'end')(value);
  const { pick, image, motion, said, word } = asRecord(value) ?? {};
  if (!range || typeof pick !== 'string') return null;
  // The name may have 1 to 120 characters, without a slash and without a dot at the start, so a
  // path doesn't match.
  const isSwapped = typeof image === 'string' && /^[\w-][\w.-]{0,119}$/.test(image);
  // `motion` is stored just together with `image`, and an invalid one becomes 0. An empty `said`
  // is kept, but an empty `word` is left out.
  return {
    ...range,
    pick,
    ...(isSwapped && { image, motion: integer(0, 4)(motion) ?? 0 }),
    ...(typeof said === 'string' && { said }),
    ...(typeof word === 'string' && word && { word }),
  };
};

/** Accepts a list only when all of its items are valid. */
function everyOf<Item>(clean: Clean<Item>, max = Number.POSITIVE_INFINITY): Clean<Item[]> {
  return (value) => {
    const items = listOf(clean)(value);
    // `listOf` drops invalid items, so a shorter result reveals that there was one. A list above
    // `max` is refused, not shortened: 13 scenes give null. The cast holds because `items` is null
    // for anything but an array.
    return items && items.length > 0 && items.length <= max && items.length === (value as []).length
      ? items
      : null;
  };
}

/**
 * One invalid scene makes the whole record invalid. An invalid credit is dropped alone, and if
 * none is left the field is absent.
 */
const scratch = recordOf<ScratchSource>(
  {
    template: text(1),
    ai: flag,
    scenes: everyOf(scene, MAX_SCENES),
    credits: notEmpty(
      listOf(
        recordOf(
          { text: text(1, 120), url: webAddress, sourceUrl: webAddress },
          { required: ['text', 'url', 'sourceUrl'] },
        ),
        MAX_SCENES,
      ),
    ),
    cuts: onlyTrue,
  },
  { required: ['template', 'ai', 'scenes'] },
);

/**
 * Both source cleaners below share this table and differ in their rules alone. `credit`, `youtube`
 * and `upright` go through `asRecord`, so their inner fields have no rules here.
 */
const sourceFields: FieldTable<ProjectSource> = {
  path: text(1),
  name: text(),
  durationSeconds: anyNumber,
  width: anyNumber,
  height: anyNumber,
  fingerprint: text(),
  version: text(1),
  // The empty text has to pass, since `savedSource` writes it when the address is unknown.
  playbackUrl: (value) => (value === '' || isMediaUrl(value) ? value : null),
  channelName: text(),
  originalTitle: text(),
  credit: asRecord,
  youtube: asRecord,
  section: span('from', 'to'),
  sectionInFile: onlyTrue,
  sermon: recordOf(
    { id: text(1), title: text(), scripture: text() },
    { required: ['id', 'title', 'scripture'] },
  ),
  silent: onlyTrue,
  upright: asRecord,
  sizeBytes: atLeastZero,
  sourceUrl: text(1, 4096),
  scratch,
};
/**
 * These are demanded of a new source. A stored one needs just `path`, and `savedSource` fills in
 * the other six.
 */
const REQUIRED = [
  'path',
  'name',
  'durationSeconds',
  'width',
  'height',
  'fingerprint',
  'playbackUrl',
] as const;
/**
 * With `strict: 'all'` a known field with an invalid value rejects the source. Unknown fields are
 * still dropped silently.
 */
const strictSource = recordOf(sourceFields, { required: REQUIRED, strict: 'all' });
const storedSource = recordOf(sourceFields, { required: ['path'] });

/** A new source must be valid in every field, since the application itself has just made it. */
export const cleanSource: Clean<ProjectSource> = (value) => {
  const source = strictSource(value);
  // `sectionInFile` has no meaning without a section, so the pair is refused here. `savedSource`
  // removes the flag instead.
  return source?.sectionInFile && !source.section ? null : source;
};

/** The source of a stored project. An invalid credit is dropped, so that the project doesn't lose its video. */
const savedSource: Clean<ProjectSource> = (value) => {
  const source = storedSource(value);
  if (!source) return null;
  // `source` is a new object from `recordOf`, so deleting the flag doesn't touch the stored
  // record.
  if (!source.section) delete source.sectionInFile;
  const unknown = { name: '', durationSeconds: 0, width: 0, height: 0, fingerprint: '', playbackUrl: '' };
  // The defaults come first so that stored values win. A source without a fingerprint gets an
  // empty one and still opens.
  return { ...unknown, ...source };
};

/** A transcript is accepted as a whole or not at all, because other records refer to words by their index. */
export function isTranscript(value: unknown): value is Transcript {
  // Anything that isn't a record leaves both lists undefined, and the next line refuses it.
  const { words, sentences } = asRecord(value) ?? {};
  if (!Array.isArray(words) || !Array.isArray(sentences)) return false;
  // Checks that the times are finite numbers. It doesn't compare start with end.
  const timed = (item: unknown) => {
    const { text, start, end } = asRecord(item) ?? {};
    return typeof text === 'string' && Number.isFinite(start) && Number.isFinite(end);
  };
  // A word's `index` must equal its place in the list, so a list with its first word missing fails
  // at once. `wordEnd` is inclusive: with 5 words it can be 4 at most.
  return (
    words.every((word, index) => timed(word) && word.index === index) &&
    sentences.every(
      (sentence) =>
        timed(sentence) &&
        Number.isInteger(sentence.wordStart) &&
        Number.isInteger(sentence.wordEnd) &&
        sentence.wordStart >= 0 &&
        sentence.wordEnd >= sentence.wordStart &&
        sentence.wordEnd < words.length,
    )
  );
}

// ── Captions ────────────────────────────────────────────────────────────────────────────────────────────

/** The pieces of a line with this length: in order and without overlaps. One invalid piece makes the list invalid. */
export function cleanCues(value: unknown, length: number): Cue[] | null {
  // An empty list gives null too, so a caller can't mistake it for valid pieces.
  if (!Array.isArray(value) || value.length === 0) return null;
  const cues: Cue[] = [];
  // The end of the previous piece. It starts at 0, so the first piece can't begin before the line
  // does.
  let end = 0;
  for (const item of value) {
    const cue = recordOf<Cue>(
      { text: text(), from: anyNumber, to: anyNumber },
      { required: ['text', 'from', 'to'] },
    )(item);
    if (!cue) return null;
    // Rounding comes before the checks, so the stored values are the ones that were checked. For a
    // length of 2, an end of 2.0004 becomes 2 and passes.
    const from = types.roundSeconds(cue.from);
    const to = types.roundSeconds(cue.to);
    // After a piece that ends at 1, a start of 0.9 is an overlap and fails. A start of 1 or later
    // passes, so gaps are allowed.
    if (to <= from || from < end - EDGE || to > types.roundSeconds(length) + EDGE) return null;
    cues.push({ text: cue.text, from, to });
    end = to;
  }
  return cues;
}

/**
 * The three omitted fields can't be checked one by one: `wordEnd` depends on `wordStart`, and the
 * cues on the length of the caption. `cleanCaption` handles them.
 */
const captionFields: FieldTable<Omit<Caption, 'wordStart' | 'wordEnd' | 'cues'>> = {
  captionId: text(1),
  text: text(),
  fromSeconds: seconds,
  toSeconds: seconds,
  hand: span('from', 'to'),
  excluded: onlyTrue,
  hidden: onlyTrue,
  editedByUser: onlyTrue,
  lyric: onlyTrue,
  translation: recordOf(
    { language: text(1), text: text(), whole: text(1) },
    { required: ['language', 'text'] },
  ),
};
const captionOwn = recordOf(captionFields, { required: ['captionId', 'text', 'fromSeconds', 'toSeconds'] });

const cleanCaption: Clean<Caption> = (value) => {
  const caption = captionOwn(value);
  if (!caption || caption.toSeconds <= caption.fromSeconds) return null;
  // These come from the raw value because `captionOwn` drops fields that aren't in its table. The
  // cast proves nothing, so each of them is checked below.
  const { wordStart, wordEnd, cues } = value as Caption;
  // The two indexes are kept together or not at all. With a `wordStart` of 5 and a `wordEnd` of 3,
  // `integer(5)` refuses 3, and both are stored as null.
  const first = integer(0)(wordStart);
  const last = first === null ? null : integer(first)(wordEnd);
  // Cues count from the start of the caption, so they are measured against its length. Invalid
  // ones are left out, and the caption keeps its text.
  const pieces = cues && cleanCues(cues, caption.toSeconds - caption.fromSeconds);
  return {
    ...caption,
    ...(pieces && { cues: pieces }),
    wordStart: last === null ? null : first,
    wordEnd: last,
  };
};

// ── Cuts ────────────────────────────────────────────────────────────────────────────────────────────────

export const cleanFaceSummary = recordOf<FaceSummary>(
  {
    cx: share,
    cy: share,
    h: shareAboveZero,
    // `aspect` is required, so zero makes the whole summary invalid. For `look` and `blend` zero
    // merely drops the field.
    aspect: (value) => (value === 0 ? null : between(0, 10)(value)),
    look: (value) => (value === 0 ? null : between(-1, 1)(value)),
    shot: oneOf(['medium'] as const),
    move: onlyTrue,
    blend: (value) => (value === 0 ? null : between(0, 10)(value)),
    via: onlyTrue,
  },
  { required: ['cx', 'cy', 'h', 'aspect'] },
);

const cleanPersonSeed = recordOf<PersonSeed>(
  { cx: share, cy: share, h: shareAboveZero },
  { required: ['cx', 'cy', 'h'] },
);

const cleanFaceZoom = between(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM, 2);

/** The fields of a cut that stay valid when its range changes. */
export const segmentFields: FieldTable<Omit<Segment, 'captions' | keyof types.SegmentTracks>> = {
  id: text(1),
  sourceStart: seconds,
  sourceEnd: seconds,
  boundaryEditedByUser: flag,
  layout: oneOf(types.LAYOUTS),
  face: cleanFaceSummary,
  frame: cleanFrame,
  autoFrame: cleanCutFrame,
  mirror: flag,
  // False is kept as a stored value, distinct from an absent field. Other values go to
  // `cleanPersonBlur`.
  personBlur: (value) => (value === false ? value : cleanPersonBlur(value)),
  focus: oneOf(['top', 'bottom'] as const),
  focusAuto: onlyTrue,
  dualTop: cleanFrame,
  followPick: cleanPersonSeed,
  faceZoom: cleanFaceZoom,
  speed: passing(types.isSpeed),
  angle: text(1),
  faceAngle: text(1),
  coldOpen: onlyTrue,
  teaser: onlyTrue,
  repeat: onlyTrue,
  transitionIn: oneOf(types.TRANSITIONS),
  transitionLength: oneOf(types.TRANSITION_LENGTHS),
  transitionSound: text(1),
};
/**
 * Knows nothing of captions and tracks, which depend on the range of the cut. `cleanSegment` adds
 * them.
 */
const plainSegment = recordOf(segmentFields, { required: ['id', 'sourceStart', 'sourceEnd'] });

const cleanSegment: Clean<Segment> = (value) => {
  const segment = plainSegment(value);
  // A cut that `cutKept` refuses is dropped from its clip, such as one from 1 to 1.2.
  if (!segment || !types.cutKept(segment.sourceStart, segment.sourceEnd)) return null;
  const { sourceStart: start, sourceEnd: end } = segment;
  // The raw record is needed again, since `plainSegment` has dropped the captions, tracks and
  // shots.
  const stored = value as Segment;
  const people = stored.faceTrackPeople;
  // Tracks and shots are cleaned against the rounded start and end, not the stored ones. The gaps
  // of a track are stored just when the track itself is there. Captions that aren't a list become
  // an empty one.
  return {
    ...segment,
    boundaryEditedByUser: segment.boundaryEditedByUser === true,
    captions: listOf(cleanCaption)(stored.captions) ?? [],
    ...(stored.faceTrack && {
      faceTrack: cleanTrackRows(stored.faceTrack, start, end),
      faceTrackGaps: cleanTrackGaps(stored.faceTrackGaps, start, end),
    }),
    ...(people && {
      faceTrackPeople: cleanTrackRows(people, start, end, true),
      faceTrackPeopleGaps: cleanTrackGaps(stored.faceTrackPeopleGaps, start, end, true),
    }),
    ...(stored.shots && { shots: cleanShots(stored.shots, start, end) }),
  };
};

export function cleanShots(value: unknown, start: number, end: number): number[] {
  // A value that isn't a list gives no shots. Numbers outside the cut are dropped before they are
  // rounded.
  const shots = listOf(between(start, end, 3))(value) ?? [];
  // A shot on either end is dropped as well. Since rounding can move one there, this test has to
  // come after it: with a start of 1, a shot at 1.0002 becomes 1 and goes. The comparison function
  // is needed because plain `sort` orders numbers as text, with 10 before 9.
  return shots.filter((shot) => shot > start && shot < end).sort((one, other) => one - other);
}

// ── Clips ───────────────────────────────────────────────────────────────────────────────────────────────

const hookSpan: Clean<SourceSpan> = (value) => {
  const range = span<SourceSpan>('start', 'end')(value);
  // A hook of exactly 30 seconds passes, and one of 30.001 doesn't.
  return range && range.end - range.start <= MAX_HOOK_SECONDS + EDGE ? range : null;
};

/**
 * No field is required, so a record with nothing valid in it comes out empty. `cleanPick` turns
 * that into null.
 */
const pick = recordOf<ClipPick>({
  score: between(0, 100, 0),
  reason: trimmed(limits.MAX_PICK_REASON_CHARS),
  imageQueries: notEmpty(listOf(recordOf({ q: text(1), at: seconds }, { required: ['q'] }))),
  hookAt: hookSpan,
  guide: asRecord,
});

export const cleanPick: Clean<ClipPick> = (value) => {
  const kept = pick(value);
  return kept && Object.keys(kept).length > 0 ? kept : null;
};

const chapter: Clean<PlanChapter> = (value) => {
  const range = span<SourceSpan>('start', 'end')(value);
  // Reads the same value as the span above, and each cleaner ignores the other's fields. An
  // invalid reason or tone is dropped, but a chapter without a title is refused.
  const words = recordOf<Pick<PlanChapter, 'title' | 'reason' | 'tone'>>(
    {
      title: trimmed(limits.MAX_CHAPTER_TITLE_CHARS),
      reason: trimmed(limits.MAX_PLAN_CHARS),
      tone: text(1, 40),
    },
    { required: ['title'] },
  )(value);
  return range && words ? { ...words, ...range } : null;
};

/** The suggestions that the user has switched off. Nothing is stored while all are on. */
const suggest: Clean<NonNullable<ClipPlan['suggest']>> = (value) => {
  const switches = recordOf(
    { fillers: flag, numbers: flag, chapters: flag },
    { required: ['fillers', 'numbers', 'chapters'] },
  )(value);
  // All three switches must be present as booleans. Three times true gives null, so the plan has
  // no `suggest` field.
  return switches && Object.values(switches).includes(false) ? switches : null;
};

export const cleanPlan = recordOf<ClipPlan>(
  {
    sourceSeconds: seconds,
    keptSeconds: seconds,
    tempo: oneOf(['normal', 'fast'] as const),
    fillers: integer(0),
    pauses: integer(0),
    summary: trimmed(limits.MAX_PLAN_CHARS),
    chapters: notEmpty(listOf(chapter, limits.MAX_PLAN_CHAPTERS)),
    suggest,
  },
  { required: ['sourceSeconds', 'keptSeconds'] },
);

export const cleanKeys = listOf(text(1));

export const cleanPausePicks: Clean<Record<string, boolean>> = (value) => {
  // A key is a whole number in digits, with or without "<" in front. Other keys go, as do values
  // that aren't booleans, but a stored false is a choice and stays.
  const picks = Object.entries(asRecord(value) ?? {}).filter(
    (pick): pick is [string, boolean] => /^<?\d+$/.test(pick[0]) && typeof pick[1] === 'boolean',
  );
  return picks.length > 0 ? Object.fromEntries(picks) : null;
};

export const cleanBgmPick = recordOf({ by: text(1), id: text(1) }, { required: ['by', 'id'] });

/**
 * Lines and words of the lyrics share these fields. A line keeps its place without a valid `time`,
 * while a word needs its start and end.
 */
const sung = { text: text(1), unsure: onlyTrue, heard: text(1) };

export const cleanLyrics = recordOf<Lyrics>(
  {
    lines: listOf(
      recordOf<LyricLine>({ ...sung, id: text(1), time: span('start', 'end') }, { required: ['id', 'text'] }),
    ),
    words: listOf(
      recordOf<SungWord>({ ...sung, start: seconds, end: seconds }, { required: ['text', 'start', 'end'] }),
    ),
  },
  { required: ['lines'] },
);

/**
 * Just the id is required. A damaged design, plan or segment is dropped alone, and `savedClip`
 * fills in what a clip must have.
 */
const clip = recordOf<Clip>(
  {
    id: text(1),
    title: text(),
    firstTitle: text(),
    hook: text(),
    design: cleanDesign,
    autoTitle: cleanTitleSpot,
    captionsPlaced: onlyTrue,
    segments: listOf(cleanSegment),
    pick: cleanPick,
    plan: cleanPlan,
    exportedAt: text(1),
    exportedDigest: text(1),
    reviewSkip: cleanKeys,
    oldFigures: cleanKeys,
    pausePicks: cleanPausePicks,
    bgmPick: cleanBgmPick,
    lyrics: cleanLyrics,
  },
  { required: ['id'] },
);

const EMPTY_CLIP = { title: '', hook: '', design: {}, segments: [] };

const savedClip: Clean<Clip> = (value) => {
  const kept = clip(value);
  // The stored fields are spread last, so a default stands in only where a field was missing or
  // dropped.
  return kept && { ...EMPTY_CLIP, ...kept };
};

// ── The project ─────────────────────────────────────────────────────────────────────────────────────────

const angleFields = recordOf<CameraAngle>(
  {
    id: (value) => (typeof value === 'string' && /^[\w-]{1,64}$/.test(value) ? value : null),
    path: text(1, 4096),
    // A name that is empty after trimming gets the default one. This runs only if the field is
    // present, which `cleanCameraAngle` ensures.
    name: (value) => trimmed(200)(value) ?? '카메라',
    offset: between(-limits.MAX_ANGLE_OFFSET_SECONDS, limits.MAX_ANGLE_OFFSET_SECONDS, 3),
    // The duration is required, so an angle with a duration of zero is refused.
    durationSeconds: (value) => (value === 0 ? null : atLeastZero(value)),
    width: integer(1),
    height: integer(1),
    confidence: between(0, Number.MAX_VALUE, 1),
    // An address that fails either test is dropped, and the angle stays, because the field isn't
    // required.
    playbackUrl: (value) => (isMediaUrl(value) ? text(1, 8192)(value) : null),
  },
  { required: ['id', 'path', 'offset', 'durationSeconds', 'width', 'height'] },
);
export const cleanCameraAngle: Clean<CameraAngle> = (value) => {
  const angle = asRecord(value);
  // `recordOf` skips undefined fields and would never reach the default name. The empty text makes
  // the cleaner of `name` run.
  return angle && angleFields({ ...angle, name: angle.name ?? '' });
};

const speakerRow: Clean<SpeakerRow> = (value) => {
  // A value that isn't a list leaves all three undefined and fails the test below. The row is
  // rebuilt from its first three places, so further items are dropped.
  const [start, end, name] = Array.isArray(value) ? value : [];
  return Number.isFinite(start) && end > start && typeof name === 'string' ? [start, end, name] : null;
};
const rangePair: Clean<[number, number]> = (value) => {
  const [start, end] = Array.isArray(value) ? value : [];
  return Number.isFinite(start) && Number.isFinite(end) && end > start ? [start, end] : null;
};
/**
 * The lists must exist but may be empty. An invalid row is dropped without its neighbours.
 */
export const cleanPreciseSpeakers = recordOf<PreciseSpeakers>(
  { sourcePath: text(1), ranges: listOf(rangePair), speakers: listOf(speakerRow) },
  { required: ['sourcePath', 'ranges', 'speakers'] },
);

export const cleanDictionaryEntry = recordOf<DictionaryEntry>(
  { from: text(1), to: text(1), addedAt: text(1) },
  { required: ['from', 'to', 'addedAt'] },
);

/**
 * Without an id or with another version there is no project. Any other damaged field is dropped,
 * and `normalizeProject` puts the default in its place.
 */
const project = recordOf<Project>(
  {
    id: text(1),
    name: text(),
    version: oneOf([1] as const),
    createdAt: text(),
    updatedAt: text(),
    source: savedSource,
    transcript: passing(isTranscript),
    clips: listOf(savedClip),
    dictionary: listOf(cleanDictionaryEntry),
    recommendations: cleanSession,
    timeline: asRecord,
    angles: listOf(cleanCameraAngle),
    preciseSpeakers: cleanPreciseSpeakers,
  },
  { required: ['id', 'version'] },
);

/** Cleans a stored project for editing. Damaged parts are dropped, and the rest is complete. */
export function normalizeProject(value: unknown): Project | null {
  const kept = project(value);
  // The empty project supplies the defaults, and the kept fields override them. A dictionary
  // stored as a text gives null in `listOf`, is dropped, and so opens as an empty list.
  return kept && { ...types.emptyProject(kept.id, '', ''), ...kept };
}
