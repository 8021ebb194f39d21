// Random edits of every kind for tests. They use few ids, so that they often change the same records.
import fc, { type Arbitrary } from 'fast-check';
import type { CommandOf, CommandType, EditCommand } from '../project/edit-commands.ts';
import { DESIGN_DEFAULTS, type Template } from '../project/looks/templates.ts';
import type { Layer, RecommendSession } from '../project/project-types.ts';
import { SENTENCES, transcriptOf } from './sample-project.ts';

const { constant, constantFrom, integer, option, record } = fc;
const list = <Item>(item: Arbitrary<Item>) => fc.array(item, { maxLength: 4 });
const numbers = (min: number, max: number) =>
  integer({ min: min * 1000, max: max * 1000 }).map((ms) => ms / 1000);

const clipId = constantFrom('clip', 'clip', 'clip', 'other');
const segmentId = constantFrom('a', 'b', 'a', 'b', 'c', 'd');
const captionId = constantFrom('a-w0', 'a-w3', 'b-w5', 'b-w8', 'own', 'other-1-w0');
const id = constantFrom('one', 'two');
const seconds = fc.oneof(
  integer({ min: -1, max: 24 }).map((half) => half / 2),
  numbers(-1, 12),
);
const text = constantFrom('', ' ', '바다', '정말 좋네요', '가나다 라마바 사아자');
const color = constantFrom('yellow', '#ff0000', '#abc', 'pink') as Arbitrary<never>;
const share = numbers(-0.2, 1.2);
const frame = record(
  { zoom: numbers(0.5, 3.2), alignX: numbers(0, 100), alignY: numbers(0, 100) },
  { requiredKeys: [] },
);
const length = constantFrom(0.4, 0.5, 1.234, 3, 5);
const range = fc
  .tuple(seconds, length)
  .map(([sourceStart, length]) => ({ sourceStart, sourceEnd: sourceStart + length }));
const span = fc.tuple(seconds, length).map(([from, length]) => ({ from, to: from + length }));
const flag = fc.boolean();
const rows = (...more: Arbitrary<number>[]) => list(fc.tuple(seconds, share, share, share, ...more));
const face = record({ cx: share, cy: share, h: share, aspect: constant(1.5) });

const layer: Arbitrary<Layer> = fc
  .tuple(
    span,
    record({
      id,
      kind: constant('text' as const),
      text,
      x: share,
      y: share,
      pinned: option(constant(true as const), { nil: undefined }),
    }),
  )
  .map(([times, own]) => ({ ...own, ...times }));

const narration = record({ path: constantFrom('/n.mp3', '/o.mp3'), from: seconds, volume: share });

const template: Template = {
  id: 'builtin-test',
  name: '시험',
  builtIn: true,
  design: {
    ...DESIGN_DEFAULTS,
    captionColor: 'yellow',
    title: { mode: 'fixed', line1: '제목', line2Color: 'cyan' },
  },
  pinnedLayers: [{ id: 'pin', kind: 'text', text: '고정', from: 0, to: 1, x: 0, y: 0, pinned: true }],
  brandSpots: [{ key: 'captionColor' }, { key: 'title.line2Color' }],
};

const SESSION: RecommendSession = {
  id: 's',
  transcriptKey: '',
  candidates: [
    { id: 'one', title: '', hook: '', reason: '', startSeconds: 0, endSeconds: 3, emphasisKeywords: [] },
  ],
  clipIds: { one: 'other' },
};

type Fields = { [Type in CommandType]: Arbitrary<Omit<CommandOf<Type>, 'type'>> };

const fields: Fields = {
  'set-source': record({
    source: record({
      path: constantFrom('/sea.mp4', ''),
      name: constant('sea.mp4'),
      durationSeconds: constantFrom(0, 10, 20),
      width: constant(1920),
      height: constant(1080),
      fingerprint: constant(''),
      playbackUrl: constant(''),
    }),
  }),
  'set-source-upright': record({
    sourcePath: constantFrom('/sea.mp4', '/other.mp4'),
    upright: constantFrom({ total: 0 }, { total: 6, dismissed: true }),
  }),
  'set-transcript': record({
    transcript: list(constantFrom(...SENTENCES)).map((more) => transcriptOf(...SENTENCES, ...more)),
    entries: list(record({ from: text, to: text })),
  }),
  'improve-transcript': record({
    first: constantFrom(transcriptOf(...SENTENCES), transcriptOf('바다')),
    transcript: constant(transcriptOf('바다에 왔어요', '정말 좋네요')),
    entries: constant([]),
  }),
  'set-recommendations': record({ session: constant(SESSION) }),
  'set-scene-clips': record({ session: constant(SESSION), clipIds: constant({ one: 'clip' }) }),
  'set-word-text': record({ index: integer({ min: -1, max: 12 }), text }),
  'set-sentence-text': record({ index: integer({ min: -1, max: 4 }), text }),
  'add-dictionary-entry': record({ from: text, to: text, addedAt: constant('2026-01-01T00:00:00.000Z') }),
  'set-precise-speakers': record({
    sourcePath: constantFrom('/sea.mp4', '/other.mp4'),
    ranges: list(fc.tuple(seconds, seconds)),
    speakers: list(fc.tuple(seconds, seconds, constantFrom('A', 'B'))),
  }),
  'precision-transcript': record({
    words: list(
      record({
        index: integer({ min: 0, max: 9 }),
        text: constantFrom('오늘은', '바다에', '정말'),
        start: seconds,
        end: seconds,
        confidence: constant(0.9),
        unknownChars: constant(''),
      }),
    ),
    ranges: constant([{ from: 0, to: 9 }]),
    wordCount: constantFrom(3, 5, 10),
  }),
  'retime-transcript': record({
    timings: fc.option(
      seconds.map((late) =>
        Array.from({ length: 10 }, (_, index) => ({ index, start: index + late, end: index + late + 0.4 })),
      ),
    ),
    wordCount: constantFrom(3, 10),
    ahead: constantFrom(undefined, [{ from: 2, to: 5 }]),
    widenOnly: constantFrom(undefined, true),
  }),
  'set-camera-angles': record({
    angles: list(
      record({
        id,
        path: constant('/two.mp4'),
        name: text,
        offset: seconds,
        durationSeconds: constant(9),
        width: constant(1),
        height: constant(1),
      }),
    ),
  }),

  'add-clip': record({
    clipId,
    title: text,
    segments: list(fc.tuple(segmentId, range).map(([id, cut]) => ({ id, ...cut }))),
  }),
  'duplicate-clip': record({ clipId, newClipId: clipId, title: text }),
  'rename-clip': record({ clipId, title: text }),
  'remove-clip': record({ clipId }),
  'set-clip-exported': record({ clipId, exportedAt: text }),
  'set-clip-bgm-pick': record({ clipId, pick: option(record({ by: constant('ai'), id })) }),
  'set-review-skip': record({ clipId, skip: list(text) }),
  'set-old-figures': record({ clipId, figures: list(text) }),
  'name-chapters': record({ clipId, titles: list(text) }),
  'set-pause-pick': record({ clipId, key: constantFrom('0', '<3', ''), cut: flag }),
  'set-pause-rule-ran': record({
    clipId,
    rule: constant({ overSeconds: 0.7, keepSeconds: 0.2 }),
    cut: constant(2),
  }),

  'settle-narration': record({ clipId, before: narration, narration }),
  'set-design': record({
    clipId,
    design: record(
      {
        speed: constantFrom(null, 0.75, 1.5, 3),
        videoZoom: numbers(0.5, 3.5),
        videoAlignX: numbers(-5, 105),
        aspect: constantFrom('16:9', '9:16', undefined),
        narration,
        captionOutlines: list(record({ color, width: numbers(0, 9) })),
      },
      { requiredKeys: [] },
    ),
  }),
  'set-title': record({
    clipId,
    title: record({ line1: text, line2: option(text), line1Color: color }, { requiredKeys: [] }),
  }),
  'set-auto-title': record({
    clipId,
    spot: constantFrom(
      {},
      { room: 30 },
      { positionPreset: 'title-middle-caption-bottom' as const, offsetY: 15 },
    ),
  }),
  'set-brand': record({
    clipId,
    brand: record(
      { name: text, color: constantFrom('#AA0011' as const, '#fff' as const, null) },
      { requiredKeys: [] },
    ),
  }),
  'set-background': record({
    clipId,
    background: constantFrom(
      null,
      { kind: 'blur' } as const,
      { kind: 'color', color: 'navy' } as const,
      { kind: 'image', path: '/i.png', dim: 0.3333 } as const,
    ),
  }),
  'set-thumbnail': record(
    { clipId, enabled: flag, imagePath: option(text) },
    { requiredKeys: ['clipId', 'enabled'] },
  ),
  'set-intro': record({ clipId, videoPath: option(text) }),
  'set-outro': record({
    clipId,
    outro: record({ enabled: flag, message: option(text) }, { requiredKeys: [] }),
  }),
  'apply-template': record({ clipId, template: constant(template) }),
  'set-mirror': record({ clipId, segmentId: option(segmentId, { nil: undefined }), mirror: flag }),
  'set-rotate': record({ clipId, rotate: constantFrom(0, 90, 180, 270) }),
  'toggle-emphasis': record({ clipId, keywordId: id, text, color }),
  'color-title-text': record({ clipId, keywordId: id, text, color }),
  'set-emphasis': record({ clipId, keywordId: id, color, scale: option(numbers(1, 2)) }),
  'add-layer': record({ clipId, layer }),
  'settle-layer': record({
    clipId,
    layerId: id,
    inserted: layer,
    patch: record({ x: share, y: share }),
  }),
  'update-layer': record({
    clipId,
    layerId: id,
    patch: record({ from: seconds, to: seconds, text, pinned: constant(null) }, { requiredKeys: [] }),
  }),
  'move-layer': record({ clipId, layerId: id, toIndex: integer({ min: -1, max: 4 }) }),
  'remove-layer': record({ clipId, layerId: id }),

  'add-segment': fc
    .tuple(record({ clipId, segmentId, like: option(segmentId, { nil: undefined }), repeat: flag }), range)
    .map(([own, cut]) => ({ ...own, ...cut })),
  'split-segment': record({ clipId, segmentId, atSourceSeconds: seconds, newSegmentId: segmentId }),
  'move-segment': record({ clipId, segmentId, toIndex: integer({ min: -1, max: 4 }) }),
  'trim-segment': fc.tuple(record({ clipId, segmentId }), range).map(([own, cut]) => ({ ...own, ...cut })),
  'remove-segment': record({ clipId, segmentId }),
  'delete-word-range': fc
    .tuple(record({ clipId, segmentId, newSegmentId: segmentId }), span)
    .map(([own, { from, to }]) => ({ ...own, fromSourceSeconds: from, toSourceSeconds: to })),
  'set-cold-open': record({ clipId, segmentId, teaser: flag }),
  'set-segment-speed': record({ clipId, segmentId, speed: constantFrom(null, 0.5, 1.25, 9) }),
  'set-segment-layout': record({
    clipId,
    segmentId,
    layout: constantFrom(null, 'original-fit', 'top-gradient'),
  }),
  'set-segment-frame': record({ clipId, segmentId, frame: option(frame) }),
  'set-segment-dual-top': record({ clipId, segmentId, top: option(frame) }),
  'set-segment-focus': record({ clipId, segmentId, focus: constantFrom(null, 'top', 'bottom'), auto: flag }),
  'set-segment-person-blur': record({
    clipId,
    segmentId,
    personBlur: constantFrom(null, false as const, { amount: 40, mode: 'dim' as const }),
  }),
  'set-segment-angles': record({ clipId, angles: fc.dictionary(segmentId, option(id)) }),
  'set-segment-auto-frames': record({ clipId, frames: fc.dictionary(segmentId, option(frame)) }),
  'set-segment-faces': record({ clipId, faces: fc.dictionary(segmentId, option(face)) }),
  'set-segment-track': record(
    {
      clipId,
      segmentId,
      faceTrack: rows(),
      faceTrackGaps: list(fc.tuple(seconds, seconds)),
      faceTrackPeople: rows(constantFrom(0, 1, 2)),
      faceTrackPeopleGaps: list(fc.tuple(seconds, seconds, constantFrom(0, 1))),
      shots: list(seconds),
      range: fc.tuple(seconds, seconds),
      followPick: option(face),
      faceZoom: option(numbers(0, 4)),
      faceAngle: option(id),
    },
    { requiredKeys: ['clipId', 'segmentId'] },
  ),
  'set-follow-person': record({ clipId, seed: option(face) }),
  'set-segment-transition': record({ clipId, segmentId, transition: constantFrom(null, 'fade', 'flip') }),
  'set-segment-transition-style': record({ clipId, segmentId, length: constantFrom(null, 'short') }),
  'set-segment-transition-sound': record({ clipId, segmentId, sound: option(id) }),

  'add-caption': fc
    .tuple(record({ clipId, segmentId, captionId, text }), span)
    .map(([own, times]) => ({ ...own, ...times })),
  'edit-caption-text': record({ clipId, captionId, text }),
  'set-caption-hidden': record({ clipId, captionId, hidden: flag }),
  'set-caption-times': record({ clipId, captionId, times: option(span) }),
  'set-caption-cues': record({
    clipId,
    captionId,
    cues: constantFrom(
      null,
      [{ text: '정말 좋네요', from: 0, to: 1 }],
      [
        { text: '정말', from: 0, to: 0.5 },
        { text: '좋네요', from: 0.6, to: 1.5 },
      ],
    ),
  }),
  'set-caption-lyrics': record({
    clipId,
    anew: flag,
    lyrics: record({
      lines: list(record({ id, text, time: span.map(({ from, to }) => ({ start: from, end: to })) })),
    }),
  }),
  'set-caption-translations': record({
    clipId,
    entries: list(record({ captionId, language: constant('en'), text })),
  }),
};

export const COMMAND_TYPES = Object.keys(fields) as CommandType[];

/** Commands that remove much. They come rarely, so that enough remains for the other commands. */
const RARE: readonly CommandType[] = [
  'remove-clip',
  'remove-segment',
  'remove-layer',
  'set-transcript',
  'set-source',
];

export const anyCommand: Arbitrary<EditCommand> = fc.oneof(
  ...COMMAND_TYPES.map((type) => ({
    weight: RARE.includes(type) ? 1 : 8,
    arbitrary: fields[type].map((own) => ({ type, ...own }) as EditCommand),
  })),
);
