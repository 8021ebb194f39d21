// Random but plausible clips. Every field of the project's record that can change a film has its values here, and the
// compiler asks for those of a new field.
import fc, { type Arbitrary } from 'fast-check';
import { MOTION_TEMPLATES } from '#motion/catalogue.ts';
import { CAPTION_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { BLEND_CHAINS, type BlendMode } from '#shared/project/layers/blend-modes.ts';
import { MOTION_THEME_IDS } from '#shared/project/layers/motion-fields.ts';
import { LAYER_EFFECTS } from '#shared/project/looks/effect-catalogue.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import * as types from '#shared/project/project-types.ts';
import { edited, transcriptOf } from '#shared/testing/sample-project.ts';

type Arbitraries<Record_> = { [Key in keyof Record_]-?: Arbitrary<Record_[Key]> };
/** These fields exist only while a project is edited, or tell how it was made. */
type UnseenClipField =
  | 'title'
  | 'firstTitle'
  | 'hook'
  | 'autoFrame'
  | 'pick'
  | 'exportedAt'
  | 'exportedDigest'
  | 'reviewSkip'
  | 'oldFigures'
  | 'pausePicks'
  | 'bgmPick'
  | 'lyrics';

/** The files that clips are made of. */
export interface ClipMedia {
  sources: types.ProjectSource[];
  camera: types.CameraAngle;
  /** Pictures for backgrounds, logos and layers. */
  pictures: string[];
  sticker: { path: string; animated: NonNullable<types.ImageLayer['animated']> };
  video: string;
  speech: string;
  music: string;
  sounds: string[];
  fonts: { presets: string[]; families: string[] };
}

const { constant, constantFrom, integer } = fc;
const on = constant(true as const);
const flag = fc.boolean();
const list = <Item>(item: Arbitrary<Item>, maxLength: number, minLength = 0) =>
  fc.array(item, { minLength, maxLength });
/** A field that most clips don't have. Features would hide each other if each clip had many. */
const rarely = <Value>(value: Arbitrary<Value>, weight = 1) =>
  fc.oneof({ weight: 8, arbitrary: constant(undefined) }, { weight, arbitrary: value });
const often = <Value>(value: Arbitrary<Value>) => rarely(value, 8);
const between = (from: number, to: number, step = 0.01) =>
  integer({ min: Math.round(from / step), max: Math.round(to / step) }).map(
    (steps) => Math.round(steps * step * 1000) / 1000,
  );

/** Leaves out the fields that are off, as stored records do. */
function recordOf<Record_>(fields: Arbitraries<Record_>): Arbitrary<Record_> {
  return fc
    .record(fields)
    .map(
      (made) =>
        Object.fromEntries(Object.entries(made).filter(([, value]) => value !== undefined)) as Record_,
    );
}

const SENTENCES = [
  '오늘은 12,900원짜리 김밥을 먹으러 왔어요',
  '줄이 2시간 30분이나 됐는데요',
  '맛은 정말 "최고"예요! 😋',
  '가게는 을지로3가역 4번 출구 앞이고',
  '다음 주에 또 올게요, 안녕히 계세요',
];
const TEXTS = [
  '김밥',
  '을지로 3대 맛집\n12,900원',
  'C:\\맛집 {가게}',
  '가나다라마바사아자차카타파하거너더러',
  '최고 😋',
];
const text = constantFrom(...TEXTS);
const color = fc.oneof(
  constantFrom(...types.CAPTION_PALETTE_COLORS),
  constantFrom('#d23c1e', '#ffffff', '#0a1a2f') as Arbitrary<types.HexColor>,
);
const stroke = recordOf<types.Stroke>({ color, width: between(1, 12, 1) });
const framePart = recordOf<types.FramePart>({
  zoom: between(1, 3),
  alignX: often(between(0, 100, 1)),
  alignY: often(between(0, 100, 1)),
});
const personBlur = recordOf<types.PersonBlur>({
  amount: between(10, 100, 1),
  mode: constantFrom(...types.PERSON_BLUR_MODES),
});
const share = between(0, 1);

const placeHidden = recordOf<types.PicturePlace>({
  start: between(0, 6),
  end: between(6, 12),
  x: between(0, 0.5),
  y: between(0, 0.5),
  w: between(0.05, 0.5),
  h: between(0.05, 0.5),
  strength: between(0.5, 3),
  dx: rarely(between(0, 0.2), 3),
  dy: rarely(between(0, 0.2), 3),
  angle: constant(undefined),
});

// ── Layers ──────────────────────────────────────────────────────────────────────────────────────────────

type LayerOf<Kind extends types.LayerKind> = Extract<types.Layer, { kind: Kind }>;

function layersOf(media: ClipMedia, seconds: number): Arbitrary<types.Layer> {
  const base = {
    id: fc.uuid(),
    from: between(0, seconds * 0.7),
    to: between(seconds * 0.3, seconds),
    x: between(0, 0.8),
    y: between(0, 0.8),
    pinned: rarely(on),
    brandRow: constant(undefined),
    scene: constant(undefined),
    found: constant(undefined),
  };
  const preset = rarely(constantFrom(...media.fonts.presets), 4);
  const family = rarely(constantFrom(...media.fonts.families));
  const opacity = rarely(between(0.1, 1), 3);
  const kinds: { [Kind in types.LayerKind]: Arbitraries<LayerOf<Kind>> } = {
    image: {
      ...base,
      kind: constant('image'),
      path: constantFrom(...media.pictures),
      w: between(0.1, 0.6),
      opacity,
      anim: rarely(constantFrom(...types.IMAGE_LAYER_ANIMS), 4),
      animated: constant(undefined),
      flip: rarely(on),
      fill: rarely(on),
      round: rarely(on),
    },
    video: {
      ...base,
      kind: constant('video'),
      path: constant(media.video),
      w: between(0.1, 0.6),
      opacity,
      start: rarely(between(0, 2)),
      fill: rarely(on),
    },
    text: {
      ...base,
      kind: constant('text'),
      text,
      size: rarely(between(24, 120, 1), 8),
      color: rarely(color, 8),
      fontPreset: preset,
      fontFamily: family,
      anim: rarely(constantFrom(...types.TEXT_LAYER_ANIMS), 4),
      box: rarely(color, 4),
      outline: rarely(stroke),
      shadow: rarely(recordOf({ color, depth: between(1, 12, 1) })),
      bold: rarely(on),
      italic: rarely(on),
      align: rarely(constant('center' as const), 4),
      opacity,
    },
    blur: {
      ...base,
      kind: constant('blur'),
      w: between(0.1, 0.9),
      h: between(0.05, 0.4),
      strength: rarely(between(0.5, 3), 4),
      hides: often(list(placeHidden, 3)),
      inPicture: constant(undefined),
    },
    effect: {
      ...base,
      kind: constant('effect'),
      effect: constantFrom(...LAYER_EFFECTS),
      color: rarely(color, 4),
      blend: rarely(constantFrom(...(Object.keys(BLEND_CHAINS) as BlendMode[])), 4),
      opacity,
      rate: rarely(between(0.5, 2)),
      loop: rarely(on),
    },
    rank: {
      ...base,
      kind: constant('rank'),
      items: list(recordOf({ label: text, value: often(between(0, 200, 1)) }), 5, 1),
      color: rarely(color, 4),
    },
    motion: {
      ...base,
      kind: constant('motion'),
      template: constantFrom(...MOTION_TEMPLATES),
      theme: rarely(constantFrom(...MOTION_THEME_IDS), 4),
      lines: list(constantFrom('김밥 12,900원', '서울 45', '3일', '2026 봄', '부산 30%'), 5, 1),
      masked: rarely(on),
      hide: rarely(constant(['date' as const])),
      tail: rarely(constant('down' as const)),
      kicker: rarely(text),
      look: rarely(constantFrom('instagram' as const, 'tiktok' as const)),
      still: rarely(on),
    },
  };
  const sticker = recordOf<types.ImageLayer>({
    ...kinds.image,
    path: constant(media.sticker.path),
    animated: constant(media.sticker.animated),
  });
  const of = Object.values(kinds) as unknown as Arbitraries<types.Layer>[];
  return fc
    .oneof(sticker, ...of.map((fields) => recordOf<types.Layer>(fields)))
    .filter(({ from, to }) => to - from > 0.3);
}

// ── The look and sound ──────────────────────────────────────────────────────────────────────────────────

function titlesOf({ fonts }: ClipMedia): Arbitrary<types.TitleBlock> {
  const preset = rarely(constantFrom(...fonts.presets));
  const size = rarely(constantFrom(...types.TITLE_SIZES));
  return recordOf<types.TitleBlock>({
    mode: constantFrom('fixed', 'fixed', 'intro', 'none'),
    line1: often(text),
    line2: often(text),
    line3: rarely(text),
    line1Color: rarely(color, 4),
    line2Color: rarely(color, 4),
    line3Color: rarely(color),
    boxColor: rarely(color),
    line2BoxColor: rarely(color),
    tagColor: rarely(color, 2),
    size,
    line1Size: size,
    line2Size: size,
    line3Size: size,
    fontPreset: preset,
    line1FontPreset: preset,
    line2FontPreset: preset,
    line3FontPreset: preset,
    fontFamily: rarely(constantFrom(...fonts.families)),
    boxOn: rarely(constantFrom(...types.TITLE_LINES)),
    shadowBlur: rarely(between(0, 10, 1)),
    letterSpacing: rarely(between(-5, 20, 1)),
    lineSpacing: rarely(between(-10, 40, 1)),
    scale: rarely(between(50, 200, 1)),
    fit: rarely(flag),
    bold: rarely(flag),
    italic: rarely(flag),
    underline: rarely(flag),
    positionPreset: often(constantFrom(...types.TEXT_POSITION_PRESETS)),
    align: rarely(constantFrom(...types.TITLE_ALIGNS)),
    background: rarely(constantFrom(...types.TITLE_BACKGROUNDS), 3),
    offsetX: rarely(between(-20, 20, 1)),
    offsetY: rarely(between(-50, 50, 1)),
    outline: rarely(stroke),
    outline2: rarely(stroke),
    outline3: rarely(stroke),
    glow: rarely(stroke),
    shadow: rarely(recordOf({ color, depth: between(1, 12, 1) })),
  });
}

function brandsOf({ pictures, fonts }: ClipMedia): Arbitrary<types.Brand> {
  return recordOf<types.Brand>({
    name: often(constantFrom('김밥\\천국', '을지로 맛집', 'A&B <채널>')),
    markPath: often(constantFrom(...pictures)),
    cta: rarely(constant('구독과 좋아요')),
    placement: rarely(constantFrom(...types.BRAND_PLACEMENTS), 6),
    size: rarely(constantFrom(...types.BRAND_SIZES)),
    color: rarely(constant<types.HexColor>('#d23c1e')),
    markPx: rarely(between(...types.BRAND_MARK_PX, 1)),
    namePx: rarely(between(...types.BRAND_NAME_PX, 1)),
    nameFont: rarely(constantFrom(...fonts.presets)),
    nameColor: rarely(color),
  });
}

function designsOf(media: ClipMedia, seconds: number): Arbitrary<types.Design> {
  const picture = constantFrom(...media.pictures);
  const canvas = constantFrom(...types.CANVAS_BACKGROUND_COLORS, '#d23c1e' as const);
  const onPicture = recordOf({
    kind: constant('image' as const),
    path: picture,
    dim: between(0, types.MAX_BACKGROUND_DIM),
  });
  const background: Arbitrary<types.Background> = fc.oneof(
    constant({ kind: 'blur' as const }),
    recordOf({ kind: constant('color' as const), color: canvas }),
    { weight: 3, arbitrary: onPicture },
  );
  const preset = constantFrom(...media.fonts.presets);
  const family = constantFrom(...media.fonts.families);
  return recordOf<types.Design>({
    aspect: rarely(constantFrom(...types.ASPECTS), 6),
    layout: often(constantFrom(...types.LAYOUTS)),
    renderQuality: rarely(constantFrom(...types.RENDER_QUALITIES)),
    videoFidelity: rarely(constantFrom(...types.VIDEO_FIDELITIES)),
    speed: rarely(constantFrom(...types.SPEED_CHIPS), 3),
    silenceTrimMode: rarely(constantFrom(...types.SILENCE_TRIM_MODES), 3),
    pauseAuto: constant(undefined),
    endFade: rarely(constant(false as const)),

    videoZoom: rarely(between(1, 3), 2),
    videoAlignX: rarely(between(0, 100, 1), 2),
    videoAlignY: rarely(between(0, 100, 1), 2),
    videoPlace: rarely(recordOf<types.VideoPlace>({ x: share, y: share, size: between(0.2, 1) }), 1),
    videoCard: rarely(
      recordOf<types.VideoCard>({
        round: rarely(on, 6),
        border: rarely(fc.oneof(constant('auto' as const), color), 4),
        frame: rarely(constantFrom(...types.CARD_FRAMES), 2),
        titleRoom: rarely(on),
        soft: rarely(on),
      }),
      2,
    ),
    dualFrame: rarely(
      recordOf<types.DualFrame>({ split: between(0.2, 0.8), top: framePart, bottom: framePart }),
      1,
    ),
    faceFollow: rarely(constantFrom(...types.FACE_FOLLOWS), 3),
    faceZoomMax: rarely(between(1, 3)),
    autoLayout: constant(undefined),
    personBlur: rarely(personBlur),
    rotate: rarely(constantFrom(90 as const, 180 as const, 270 as const)),
    mirror: rarely(on),
    sourceCrop: rarely(
      fc.tuple(between(0, 0.3), between(0, 0.3)).map(([x, y]) => ({ x, y, w: 0.95 - x, h: 1 - y })),
    ),
    keepSourceBars: rarely(on),
    background: often(background),

    captionStyle: rarely(constantFrom(...types.CAPTION_STYLES), 4),
    hiddenCaptionStyle: constant(undefined),
    captionFontPreset: rarely(preset, 4),
    captionFontFamily: rarely(family),
    translationFontFamily: rarely(family),
    captionScale: rarely(between(0.6, 1.8), 2),
    captionOffsetY: rarely(between(-400, 200, 10), 2),
    maxLineChars: rarely(between(8, 32, 1), 3),
    captionLineMode: rarely(constantFrom(...types.CAPTION_LINE_MODES)),
    captionBackground: rarely(constantFrom(...types.CAPTION_BACKGROUNDS), 3),
    backgroundStrength: rarely(fc.oneof(constantFrom(...types.BACKGROUND_STRENGTHS), between(0, 100, 1))),
    captionLetterSpacing: rarely(between(-10, 30, 1), 2),
    captionLineSpacing: rarely(between(-20, 80, 1)),
    captionBold: rarely(on),
    captionItalic: rarely(on),
    captionUnderline: rarely(on),
    captionWordTint: rarely(on),
    captionAnimation: rarely(constantFrom(...CAPTION_ANIMATIONS), 6),
    captionAnimationColor: rarely(color),
    captionColor: rarely(color, 3),
    captionBoxColor: rarely(color),
    captionAlign: rarely(constantFrom(...types.CAPTION_ALIGNS)),
    captionShadow: rarely(
      recordOf<types.CaptionShadow>({
        color,
        depth: between(0, 12, 1),
        blur: between(0, 10, 1),
        angle: between(0, 359, 1),
      }),
    ),
    captionOutlines: rarely(list(stroke, 3)),
    captionBilingual: rarely(constantFrom(...types.BILINGUAL_POSITIONS)),
    fillCaptionGaps: rarely(flag),
    emphasis: rarely(
      list(
        recordOf<types.EmphasisKeyword>({
          id: fc.uuid(),
          text: constantFrom('12,900원짜리', '최고', '김밥'),
          color,
          applyTo: rarely(constantFrom('caption', 'title')),
          style: rarely(constant('highlight')),
          scale: rarely(between(1, 2)),
          fontPreset: rarely(preset),
        }),
        2,
        1,
      ),
      3,
    ),
    emphasisBold: rarely(on),
    emphasisEffect: rarely(recordOf({ effect: constantFrom(...LAYER_EFFECTS), color })),

    title: often(titlesOf(media)),
    brand: rarely(brandsOf(media), 3),
    intro: rarely(constant({ videoPath: media.video })),
    outro: rarely(
      recordOf<types.Outro>({
        enabled: flag,
        message: often(text),
        contact: rarely(constant('02-123-4567')),
        videoPath: rarely(constant(media.video), 3),
        accentColor: rarely(color),
      }),
      2,
    ),
    thumbnail: constant(undefined),
    layers: rarely(list(layersOf(media, seconds), 4, 1), 6),
    subtitleCover: constant(undefined),

    sourceVolume: rarely(between(0, 2)),
    removeMusic: constant(undefined),
    musicLevel: constant(undefined),
    voiceEnhance: rarely(constantFrom(...types.VOICE_ENHANCEMENTS)),
    bgm: rarely(
      recordOf<types.Bgm>({
        id: constant(media.music),
        volume: between(types.MIN_BGM_VOLUME, types.MAX_BGM_VOLUME),
        fade: flag,
        ducking: flag,
        gain: rarely(between(1, types.MAX_BGM_GAIN)),
      }),
      3,
    ),
    narration: rarely(
      recordOf<types.Narration>({
        path: constant(media.speech),
        from: between(0, seconds / 2),
        volume: between(0.2, 1),
        lines: constant(undefined),
        seconds: constant(undefined),
        recording: constant(undefined),
      }),
      2,
    ),
    sfx: rarely(
      list(
        recordOf<types.SfxCue>({
          id: fc.uuid(),
          sound: constantFrom(...media.sounds),
          at: between(0, SOURCE_SECONDS),
          volume: rarely(between(0.1, 2)),
        }),
        3,
        1,
      ),
      2,
    ),
    audioWave: rarely(recordOf({ style: constantFrom(...types.AUDIO_WAVE_STYLES), color })),
    translation: constant(undefined),
  });
}

// ── Cuts ────────────────────────────────────────────────────────────────────────────────────────────────

/** The length of the sources. */
export const SOURCE_SECONDS = 24;

/** A face that walks through the picture. */
const walk = (start: number, end: number, from: number, to: number) =>
  Array.from({ length: Math.floor((end - start) * 4) + 1 }, (_, at) => {
    const second = start + at / 4;
    return [second, from + ((to - from) * (second - start)) / (end - start), 0.4, 0.2];
  });

type OwnSegment = Omit<
  types.Segment,
  'captions' | 'id' | 'sourceStart' | 'sourceEnd' | 'coldOpen' | 'teaser'
>;

function segmentsOf({ camera, sounds }: ClipMedia, start: number, end: number): Arbitrary<OwnSegment> {
  const tracks = fc.tuple(share, share).map(([from, to]) => walk(start, end, from, to));
  const face = recordOf<types.FaceSummary>({
    cx: share,
    cy: between(0.2, 0.6),
    h: between(0.1, 0.5),
    aspect: constant(16 / 9),
    look: rarely(constantFrom(-0.5, 0.5)),
    shot: rarely(constant('medium')),
    move: rarely(on),
    blend: rarely(between(0.1, 1)),
    via: rarely(on),
  });
  return recordOf<OwnSegment>({
    boundaryEditedByUser: flag,
    layout: rarely(constantFrom(...types.LAYOUTS)),
    face: rarely(face, 8),
    frame: rarely(framePart, 2),
    autoFrame: rarely(framePart),
    mirror: rarely(flag),
    personBlur: rarely(fc.oneof(constant(false as const), personBlur)),
    focus: rarely(constantFrom('top', 'bottom'), 3),
    focusAuto: constant(undefined),
    dualTop: rarely(framePart),
    followPick: constant(undefined),
    faceZoom: constant(undefined),
    speed: rarely(constantFrom(...types.SPEED_CHIPS), 2),
    angle: rarely(constant(camera.id)),
    faceAngle: rarely(constant(camera.id)),
    repeat: constant(undefined),
    transitionIn: rarely(constantFrom(...types.TRANSITIONS), 6),
    transitionLength: rarely(constantFrom(...types.TRANSITION_LENGTHS), 3),
    transitionSound: rarely(constantFrom(...sounds)),
    faceTrack: rarely(tracks, 8),
    faceTrackGaps: constant(undefined),
    faceTrackPeople: constant(undefined),
    faceTrackPeopleGaps: constant(undefined),
    shots: rarely(constant([Math.round(500 * (start + end)) / 1000])),
  });
}

const captionChange = recordOf<Pick<types.Caption, 'excluded' | 'hidden' | 'translation'>>({
  excluded: rarely(on),
  hidden: rarely(on),
  translation: often(constant({ language: 'en', text: 'Kimbap for 12,900 won' })),
});

const ranges = (shortest: number, longest: number) =>
  fc
    .tuple(between(0, SOURCE_SECONDS - shortest), between(shortest, longest))
    .map(([start, length]) => ({ sourceStart: start, sourceEnd: Math.min(SOURCE_SECONDS, start + length) }));
/** Many short cuts, or a short one and one that is long enough to be encoded in parts. */
const CUTS = {
  any: list(ranges(0.5, 9), 4, 1),
  long: fc.tuple(ranges(0.5, 1.5), ranges(8.5, 10)),
};

/** Everything of a clip that its own fields decide. */
type OwnClip = Omit<types.Clip, UnseenClipField | 'id' | 'segments' | 'design'>;
const ownClip = recordOf<OwnClip>({
  autoTitle: rarely(
    recordOf<Omit<types.TitleSpot, 'foundIn'>>({
      positionPreset: often(constantFrom(...types.TEXT_POSITION_PRESETS)),
      offsetY: rarely(between(-50, 50, 1)),
      room: rarely(between(20, types.WHOLE_TITLE_ROOM, 1)),
    }),
  ),
  captionsPlaced: often(on),
  plan: rarely(constant({ sourceSeconds: SOURCE_SECONDS, keptSeconds: 10 })),
});

export const CLIP_ID = 'clip';

/** A project with one clip. */
function anyClip(media: ClipMedia, length: keyof typeof CUTS): Arbitrary<types.Project> {
  return (CUTS[length] as typeof CUTS.any).chain((cuts) => {
    const seconds = cuts.reduce((sum, { sourceStart, sourceEnd }) => sum + sourceEnd - sourceStart, 0);
    return fc
      .record({
        source: constantFrom(...media.sources),
        look: rarely(constantFrom(...BUILT_IN_TEMPLATES), 16),
        design: designsOf(media, seconds),
        own: ownClip,
        opens: rarely(on),
        segments: fc.tuple(...cuts.map((cut) => segmentsOf(media, cut.sourceStart, cut.sourceEnd))),
        changes: list(captionChange, 9, 9),
      })
      .map(({ source, look, design, own, opens, segments, changes }) => {
        const project = edited(
          types.emptyProject('random', '김밥', '2026-01-01T00:00:00.000Z'),
          { type: 'set-source', source },
          { type: 'set-transcript', transcript: transcriptOf(...SENTENCES) },
          {
            type: 'add-clip',
            clipId: CLIP_ID,
            title: '김밥',
            segments: cuts.map((cut, index) => ({ id: `cut-${index}`, ...cut })),
          },
          ...(look ? [{ type: 'apply-template' as const, clipId: CLIP_ID, template: look }] : []),
        );
        const clip = project.clips[0]!;
        const made: types.Clip = {
          ...clip,
          ...own,
          design: {
            ...clip.design,
            ...design,
            title: { ...clip.design.title, mode: 'none', ...design.title },
          },
          segments: clip.segments.map((segment, index) => ({
            ...segment,
            ...segments[index],
            ...(opens && index === 0 && { coldOpen: true as const, teaser: true as const }),
            captions: segment.captions.map((caption, line) => {
              const { translation, ...change } = changes[line % 9]!;
              // The pause between two captions with the same words would look like a flash.
              const text = `${caption.wordStart}: ${translation?.text}`;
              return { ...caption, ...change, ...(translation && { translation: { ...translation, text } }) };
            }),
          })),
        };
        return normalizeProject({ ...project, angles: [media.camera], clips: [made] })!;
      });
  });
}

/** The clip with this number. The same number always gives the same clip. Every other one has extreme values. */
export function clipNumber(
  media: ClipMedia,
  number: number,
  length: keyof typeof CUTS = 'any',
): types.Project {
  const clips = anyClip(media, length);
  return fc.sample(number % 2 === 0 ? clips : fc.noBias(clips), { seed: number, numRuns: 1 })[0]!;
}

const GOLDEN_SHARE = 0.618034;

/** The moment of a clip that is compared, in shares of its length. They spread evenly over all clips. */
export const momentNumber = (number: number): number => (GOLDEN_SHARE * number) % 1;
