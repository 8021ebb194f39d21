// Turns a clip of the editor into the one record from which everything is drawn and rendered. A key is written only
// when its feature is on, so that a clip without the feature is drawn as if the feature didn't exist.

import type { SourceSeconds } from '../clocks.ts';
import { overlayLine } from '../letters.ts';
import type {
  PayloadCaption,
  PayloadTexts,
  PayloadTitle,
  RenderCut,
  RenderPayload,
} from '../render/render-payload.ts';
import { RTL_LANGUAGES, sizeBoostOf, translationFontOf } from '../translation.ts';
import { hasWords, textOfWords } from './captions/caption-builder.ts';
import { translatedTogether } from './captions/divided-translations.ts';
import { goesOnWith } from './captions/hand-captions.ts';
import { captionsOnCards } from './captions/scene-captions.ts';
import { isFramedByHand, shownFrame } from './cuts/shown-frame.ts';
import { shownTitle, titleRoomOf } from './looks/shown-title.ts';
import {
  type CameraAngle,
  type Caption,
  type Clip,
  type Cue,
  type Design,
  type EmphasisKeyword,
  type Layer,
  type Project,
  roundSeconds,
  type Segment,
  type TitleBlock,
  type Transcript,
} from './project-types.ts';

/** One of the functions below builds the film's form of the field. */
const BUILT = Symbol('built');
/** The film doesn't need the field. */
const EDITOR_ONLY = Symbol('editor only');

/** No field has this type. The compiler names it where a field of the design still lacks its namesake in the payload. */
interface FirstAddItTo<PartOfPayload> {
  readonly part: PartOfPayload;
}
/** Only the settings in `PayloadTexts` reach the captions. */
type PartFor<Key> = Key extends `caption${string}` ? PayloadTexts : RenderPayload;

/**
 * What becomes of each field in the payload. A field with the same name and meaning there has the value that counts as
 * switched off.
 */
const FIELDS = {
  aspect: '9:16',
  layout: undefined,
  renderQuality: BUILT,
  videoFidelity: BUILT,
  speed: 1,
  silenceTrimMode: 'off',
  pauseAuto: EDITOR_ONLY,
  endFade: BUILT,
  videoZoom: 1,
  videoAlignX: 50,
  videoAlignY: 50,
  videoPlace: undefined,
  videoCard: undefined,
  dualFrame: undefined,
  faceFollow: undefined,
  faceZoomMax: undefined,
  autoLayout: EDITOR_ONLY,
  personBlur: undefined,
  rotate: undefined,
  mirror: undefined,
  sourceCrop: undefined,
  keepSourceBars: EDITOR_ONLY,
  background: BUILT,
  captionStyle: 'outline',
  hiddenCaptionStyle: EDITOR_ONLY,
  captionFontPreset: undefined,
  captionFontFamily: undefined,
  translationFontFamily: BUILT,
  captionScale: 1,
  captionOffsetY: 0,
  maxLineChars: undefined,
  captionLineMode: 'auto',
  captionBackground: 'none',
  backgroundStrength: 'normal',
  captionLetterSpacing: 0,
  captionLineSpacing: 0,
  captionBold: undefined,
  captionItalic: undefined,
  captionUnderline: undefined,
  captionWordTint: undefined,
  captionAnimation: 'none',
  captionAnimationColor: undefined,
  captionColor: undefined,
  captionBoxColor: undefined,
  captionAlign: undefined,
  captionShadow: undefined,
  captionOutlines: BUILT,
  captionBilingual: BUILT,
  fillCaptionGaps: false,
  emphasis: BUILT,
  emphasisBold: undefined,
  emphasisEffect: undefined,
  title: BUILT,
  brand: BUILT,
  intro: BUILT,
  outro: BUILT,
  thumbnail: BUILT,
  layers: BUILT,
  subtitleCover: EDITOR_ONLY,
  sourceVolume: 1,
  removeMusic: undefined,
  musicLevel: undefined,
  voiceEnhance: BUILT,
  bgm: undefined,
  narration: BUILT,
  sfx: BUILT,
  audioWave: undefined,
  translation: EDITOR_ONLY,
} as const satisfies {
  [Key in keyof Required<Design>]:
    | (Key extends keyof PartFor<Key> ? Design[Key] : FirstAddItTo<PartFor<Key>>)
    | symbol;
};

const SAME_FIELDS = (Object.entries(FIELDS) as [keyof Design, unknown][]).filter(
  ([, off]) => typeof off !== 'symbol',
);

/** Drops fields that are absent, false, or an empty text or list. */
function switchedOn<Fields extends object>(fields: Fields): Fields {
  const isOff = (value: unknown) =>
    value === undefined || value === false || value === '' || (Array.isArray(value) && value.length === 0);
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => !isOff(value))) as Fields;
}

/** Null when there is nothing to render: the clip doesn't exist, or the project has no video. */
export function buildPayload(project: Project, clipId: string): RenderPayload | null {
  const clip = project.clips.find(({ id }) => id === clipId);
  if (!clip || !project.source) return null;
  const { design } = clip;
  const own = SAME_FIELDS.filter(([key, off]) => design[key] !== off);
  return {
    videoPath: project.source.path,
    candidate: {
      id: clip.id,
      title: clip.title,
      hook: clip.hook,
      segments: clip.segments.map((segment, place) => renderCut(project, clip, segment, place)),
    },
    ...switchedOn(Object.fromEntries(own.map(([key]) => [key, design[key]]))),
    ...switchedOn({
      ...pictureFields(project, clip),
      ...textFields(design, shownTitle(clip), titleRoomOf(clip)),
      ...attachedFields(design),
      layers: filmedLayers(design, project),
      ...translationFields(clip),
      // Who reads a translation needs it also where the card says the original.
      ...(!design.captionBilingual && { captionsOnCards: captionsOnCards(project, clip) }),
    }),
  };
}

// ── Cuts and their lines ────────────────────────────────────────────────────────────────────────────────

/** Everything but the cut itself that its payload depends on. */
interface CutContext {
  angles: Project['angles'];
  transcript: Transcript | undefined;
  bilingual: Design['captionBilingual'];
  followsFaces: boolean;
  isFramed: boolean;
  keepsGaps: boolean;
  linesBefore: readonly Caption[] | undefined;
  linesAfter: readonly Caption[] | undefined;
}

/** Built cuts are cached, since a clip may have hundreds of them and an edit changes only one. */
const builtCuts = new WeakMap<Segment, { context: CutContext; cut: RenderCut }>();

function renderCut({ angles, transcript }: Project, clip: Clip, segment: Segment, place: number): RenderCut {
  const { captionBilingual: bilingual, faceFollow, silenceTrimMode = 'off' } = clip.design;
  const context: CutContext = {
    angles,
    transcript,
    bilingual,
    followsFaces: faceFollow !== undefined,
    isFramed: isFramedByHand(clip.design, segment),
    // Trimming silence would move the edges of a long clip's cuts, and bring back parts that were taken out.
    keepsGaps: silenceTrimMode !== 'off' && clip.plan !== undefined,
    linesBefore: clip.segments[place - 1]?.captions,
    linesAfter: clip.segments[place + 1]?.captions,
  };
  const built = builtCuts.get(segment);
  if (built && isSameContext(built.context, context)) return built.cut;
  const cut = buildCut(segment, context);
  builtCuts.set(segment, { context, cut });
  return cut;
}

const isSameContext = (one: CutContext, other: CutContext) =>
  (Object.keys(one) as (keyof CutContext)[]).every((key) => one[key] === other[key]);

function buildCut(segment: Segment, context: CutContext): RenderCut {
  const angle = context.angles?.find(({ id }) => id === segment.angle);
  const excluded = segment.captions.flatMap((caption, line) => (caption.excluded ? [line] : []));
  const { id, sourceStart, sourceEnd, mirror, personBlur } = segment;
  return {
    id,
    sourceStartSeconds: sourceStart,
    sourceEndSeconds: sourceEnd,
    captions: segment.captions.map((caption) => payloadCaption(caption, segment, context)),
    // False is kept here, because it switches the effect off for this cut alone.
    ...(mirror !== undefined && { mirror }),
    ...(personBlur !== undefined && { personBlur }),
    ...switchedOn({
      boundaryEditedByUser: segment.boundaryEditedByUser || context.keepsGaps,
      coldOpen: segment.coldOpen,
      repeat: segment.repeat,
      layout: segment.layout,
      // What the user has framed is the source's picture.
      frame: shownFrame(angle ? { autoFrame: segment.autoFrame } : segment, context.isFramed),
      dualTop: segment.dualTop,
      focus: segment.focus,
      speed: segment.speed,
      transitionIn: segment.transitionIn,
      transitionLength: segment.transitionLength,
      transitionSound: segment.transitionSound,
      excludedCaptionIndexes: excluded,
      ...(angle && cameraFields(angle, segment)),
      ...(context.followsFaces && {
        face: segment.face,
        faceTrack: segment.faceTrack,
        faceTrackGaps: segment.faceTrack && segment.faceTrackGaps,
      }),
    }),
  };
}

function cameraFields({ id, path, offset }: CameraAngle, segment: Segment) {
  return { angle: { path, offset }, faceInAngle: segment.faceAngle === id };
}

function payloadCaption(
  caption: Caption,
  segment: Segment,
  { transcript, bilingual: shown, linesBefore, linesAfter }: CutContext,
): PayloadCaption {
  const { translation, hand } = caption;
  // Pieces and word times belong to the original text. A translation that is shown alone is laid out without them.
  const alone = shown === 'only' && translation?.text.trim();
  const goesOn = linesBefore?.some((line) => goesOnWith(caption, line));
  // The parts of a divided line are one caption in the film, so their translation isn't read twice.
  const areOne = (...parts: (Caption | undefined)[]) =>
    Boolean(alone) && parts.every((part) => part !== undefined) && translatedTogether(parts).length === 1;
  const translationGoesOn = areOne(linesBefore?.at(-1), caption);
  return {
    id: caption.captionId,
    text: alone || caption.text,
    startSeconds: translationGoesOn ? 0 : caption.fromSeconds,
    endSeconds: areOne(caption, linesAfter?.[0])
      ? roundSeconds(segment.sourceEnd - segment.sourceStart)
      : caption.toSeconds,
    ...switchedOn({
      hand: hand !== undefined,
      hidden: caption.hidden,
      excluded: caption.excluded,
      continues: goesOn || translationGoesOn,
      ...(!alone && {
        cues: caption.cues?.map(({ text, from, to }) => ({ text, fromSeconds: from, toSeconds: to })),
        words: cuesFromWords(transcript, segment.sourceStart, caption) ?? undefined,
      }),
      ...(shown &&
        shown !== 'only' &&
        translation && { translation: { language: translation.language, text: translation.text } }),
    }),
  };
}

/**
 * The words of a line with their times from its start, as long as the line still has the spoken text. Otherwise words
 * are highlighted by their length.
 */
function cuesFromWords(
  transcript: Transcript | undefined,
  segmentStart: SourceSeconds,
  caption: Caption,
): Cue[] | null {
  if (!transcript || !hasWords(caption)) return null;
  const { wordStart: from, wordEnd: to, text, fromSeconds } = caption;
  const words = transcript.words.slice(from, to + 1);
  const spoken = textOfWords(transcript.words, { from, to });
  if (words.length !== to - from + 1 || spoken !== text.replace(/\s+/g, ' ').trim()) return null;
  if (words.some((word) => /\s/.test(word.text))) return null;
  const lineStart = segmentStart + fromSeconds;
  return words.map((word) => ({
    text: word.text,
    from: roundSeconds(word.start - lineStart),
    to: roundSeconds(word.end - lineStart),
  }));
}

// ── The look ────────────────────────────────────────────────────────────────────────────────────────────

function pictureFields(project: Project, clip: Clip): Partial<RenderPayload> {
  const { background, layout, personBlur, renderQuality, videoFidelity } = clip.design;
  const blursPersons = personBlur || clip.segments.some((segment) => segment.personBlur);
  const { width = 0, height = 0 } = project.source ?? {};
  return {
    // Texts beside the picture use the source's aspect to know how much room they have.
    ...(width > 0 && height > 0 && { sourceAspectRatio: width / height }),
    ...(renderQuality === 'hd' && { renderQuality }),
    ...(videoFidelity === 'high' && { videoFidelity }),
    ...(blursPersons && { personMaskProject: project.id }),
    ...(background?.kind === 'color' &&
      background.color !== 'black' && { canvasBackground: background.color }),
    ...(background?.kind === 'image' && { backgroundImage: { path: background.path, dim: background.dim } }),
    // The payload stores the video over its own blurred copy as a layout, not as a background.
    ...(background?.kind === 'blur' && layout === 'original-fit' && { layout: 'blur-background' }),
  };
}

function textFields(
  { emphasis = [], captionOutlines }: Design,
  title: TitleBlock | undefined,
  room: number | undefined,
): Partial<RenderPayload> {
  const keywords = (other: EmphasisKeyword['applyTo']) =>
    emphasis.filter(({ applyTo }) => applyTo !== other).map(({ id, ...keyword }) => keyword);
  return {
    captionOutlines,
    emphasisKeywords: keywords('title'),
    textPositionPreset: title?.positionPreset,
    titleFontPreset: title?.fontPreset,
    ...(title?.background !== 'none' && { titleBackground: title?.background }),
    ...(title && { title: payloadTitle(title, keywords('caption'), room) }),
  };
}

type InPayloadTitle = {
  [Key in keyof TitleBlock]?: Key extends keyof PayloadTitle ? unknown : FirstAddItTo<PayloadTitle>;
};

function payloadTitle(
  title: TitleBlock,
  emphasisKeywords: PayloadTitle['emphasisKeywords'],
  room: number | undefined,
): PayloadTitle | undefined {
  const { mode, fontPreset, background, ...look } = title;
  if (mode === 'none' || ![title.line1, title.line2].some((line = '') => overlayLine(line))) return undefined;
  return { mode, ...switchedOn({ ...(look satisfies InPayloadTitle), emphasisKeywords, room }) };
}

/** The cards, logos and sounds that belong to a clip. */
function attachedFields({
  brand,
  outro,
  intro,
  thumbnail,
  endFade,
  voiceEnhance,
  narration,
  sfx,
}: Design): Partial<RenderPayload> {
  const { name, color, ...placed } = brand ?? {};
  const hasBrand = (name || brand?.markPath || brand?.cta) && brand?.placement !== 'off';
  const { message, contact, accentColor, videoPath, enabled } = outro ?? {};
  const card = { brandName: name, message, contact, accentColor, markPath: brand?.markPath };
  return {
    ...(hasBrand && { brandOverlay: switchedOn({ brandName: name, ...placed }) }),
    ...(enabled && (name || message || contact) && { ending: { mode: 'brand-info', ...switchedOn(card) } }),
    ...(enabled && videoPath && { endingVideo: { path: videoPath } }),
    ...(intro && { introVideo: { path: intro.videoPath } }),
    ...(thumbnail?.enabled && { thumbnailImage: thumbnail.imagePath }),
    ...(endFade === false && { effects: { fadeOut: false } }),
    ...(voiceEnhance && voiceEnhance !== 'standard' && { audio: { voiceEnhancement: voiceEnhance } }),
    ...(narration && { narration: { path: narration.path, from: narration.from, volume: narration.volume } }),
    sfx,
  };
}

/** The film knows second cameras by their files. */
function filmedLayers({ layers }: Design, { angles = [] }: Project): Layer[] | undefined {
  if (angles.length === 0) return layers;
  const pathOf = (angle: string) => angles.find(({ id }) => id === angle)?.path ?? angle;
  return layers?.map((layer) => {
    if (layer.kind !== 'blur' || !layer.hides?.some(({ angle }) => angle)) return layer;
    const hides = layer.hides.map((place) =>
      place.angle ? { ...place, angle: pathOf(place.angle) } : place,
    );
    return { ...layer, hides };
  });
}

/** A translation that is shown alone is drawn as the caption, so it needs a font that has its letters. */
function translationFields({ design, segments }: Clip): Partial<RenderPayload> {
  const { captionBilingual: shown, translationFontFamily } = design;
  if (!shown) return {};
  if (shown !== 'only') return { captionBilingual: shown, translationFontFamily };
  const lines = segments.flatMap((segment) => segment.captions);
  const language = lines.find(({ translation }) => translation)?.translation?.language;
  if (!language) return {};
  const family = translationFontFamily ?? translationFontOf(language)?.family;
  const boost = sizeBoostOf(family);
  return {
    ...(family && { captionFontFamily: family }),
    ...(boost !== 1 && { captionScale: (design.captionScale ?? 1) * boost }),
    captionRtl: RTL_LANGUAGES.includes(language),
  };
}
