/** Makes a plan from the facts about the photos and the user's choices. The same choices always give the same film. */
import { seededRandom, seedFrom } from '#layers/effects/seeded-random.ts';
import { HEADER, headerPlace } from '../builder/fixed-layer.ts';
import { largestSettle, overlapOf } from '../builder/transitions.ts';
import { boardOf, FULL_BOARD, framedWindow, r3, windowBox, withWindow } from '../kit/board.ts';
import { CAPTION_SHARE } from '../kit/media-scene.ts';
import { sizeOf } from '../kit/text-block.ts';
import { placeVerse } from '../kit/verse-block.ts';
import { plateRoom } from '../parts/name-plate.ts';
import { titleColumn } from '../parts/opening.ts';
import { MEDIA_PARTS } from '../parts/parts.ts';
import { captionKey, type PhotoContent, type PhotoTexts } from '../plan/photo-content.ts';
import {
  type ClipSpan,
  type Rect,
  STAGE_FPS,
  type StageAspect,
  type StageMedia,
  type StagePlan,
  type StageScene,
  type StageText,
  type ThemeTokens,
} from '../plan/stage-plan.ts';
import { arrangeMedia, type Look, type Shot } from './arrange.ts';
import { placeCaption } from './caption-place.ts';
import { cellRatio, cellsIn, printIn } from './cells.ts';
import { spanOf } from './clip-span.ts';
import { brokenBySense, linesOf } from './line-breaks.ts';
import { type Beats, endOf, schedule, type Wish } from './schedule.ts';
import { captionOf, readingSeconds, type Sketch, storyboard, written } from './storyboard.ts';
import { bigSizeFor, breakLongWords, captionLines, oneLine, shortened, titleSizeFor } from './text-fit.ts';
import { facesStayAbove, headsFit, ratioOf, seenShare, viewsOf } from './views.ts';

interface PlanInput {
  looks: readonly Look[];
  content: PhotoContent;
  theme: ThemeTokens;
  /** Null without music, and for a track whose tempo is unknown. */
  music: Beats | null;
}

/** Usual length of a scene and of a transition in seconds. */
const PACE = {
  calm: { scene: 5, transition: 1.2 },
  lively: { scene: 3.5, transition: 0.8 },
  snappy: { scene: 2, transition: 0.5 },
};
/** The last 2.4 seconds fade to black. */
const CLOSE_SECONDS = 5.5;
const OPENING_SECONDS = 3;
const CHAPTER_SECONDS = 2.4;
/** Seconds that a name plate needs to appear and be read, and to disappear. */
const [PLATE_SECONDS, PLATE_FADE] = [4, 0.8];
/** Seconds. One page of a verse has disappeared before the next begins to appear. */
const PAGE_TURN = 0.4;
const EVENING_HOUR = 18;
const TITLE_LINES: Record<StageAspect, number> = { '16:9': 3, '9:16': 4 };
/** Most lines of a caption that fit below the photo window. */
const CAPTION_LINES: Record<StageAspect, number> = { '16:9': 2, '9:16': 3 };
/** Pixels between the header and a verse's opening mark, which stands slightly above its place. */
const VERSE_GAP = 40;
/** When the window would show less than this share of a photo, it takes the photo's shape. */
const MIN_SEEN = 0.85;
/** A photo that fills the board is shown whole instead where less of it would be seen. With people, they decide. */
const MIN_SEEN_ON_BOARD = 0.5;
/** In a wide film, the photo window moves to the side to make room for a name plate. */
const BESIDE_PLATE = { x: 0.065, w: 0.555 };

interface Setting {
  theme: ThemeTokens;
  aspect: StageAspect;
  isFramed: boolean;
  seed: number;
}

/** A planned scene with its cells and its caption. */
interface Layout extends Sketch {
  rects: Rect[];
  /** True for a single photo in its own shape, which may be smaller than the window. */
  isPrint?: boolean;
  span?: ClipSpan;
}

/** Adapts the theme's font sizes to these texts, and returns the texts with their line breaks. */
function fitted(given: ThemeTokens, content: PhotoContent): { theme: ThemeTokens; texts: PhotoTexts } {
  const { aspect } = content;
  const [title, church, name] = [oneLine(content.title), oneLine(content.church), oneLine(content.name)];
  const window = framedWindow(given, aspect);
  const moved =
    window && name && aspect === '16:9' ? withWindow(given, aspect, { ...window, ...BESIDE_PLATE }) : given;

  const width = titleColumn({ aspect, ...boardOf(aspect) });
  const plate = plateRoom(moved, aspect);
  const largest = bigSizeFor(sizeOf(moved, 'big'), [
    { text: title, width, lines: 3 },
    { text: church, width, lines: 2 },
    { text: name, width: plate.w, lines: plate.w < plate.h ? 3 : 1 },
  ]);
  const big = titleSizeFor(largest, title, width, TITLE_LINES[aspect]);
  const column = { width, size: big };
  const small = { size: sizeOf(moved, 'small'), tracking: 0.04 };
  const texts = {
    title: brokenBySense(breakLongWords(title, column), column, TITLE_LINES[aspect]).text,
    church: brokenBySense(breakLongWords(church, column), column).text,
    name: breakLongWords(name, { width: plate.w, size: big }, plate.w < plate.h ? 3 : 2),
    years: breakLongWords(oneLine(content.years), { ...small, width: plate.w }),
    date: breakLongWords(oneLine(content.date), { ...small, width }),
    reference: oneLine(content.reference),
    verse: content.verse,
  };
  return { theme: { ...moved, sizes: { ...moved.sizes, big } }, texts };
}

function captionColumn({ theme, aspect, isFramed }: Setting, photos: Rect) {
  const share = isFramed ? CAPTION_SHARE.below : CAPTION_SHARE.onPhoto;
  return { width: share * photos.w * boardOf(aspect).width, size: sizeOf(theme, isFramed ? 'small' : 'mid') };
}

/** Whether a photo can fill a cell without cutting off a person or much of its content. */
function isFilledBy(look: Look, ratio: number): boolean {
  const { w, h } = seenShare(look, ratio);
  return headsFit(look, ratio) && w * h >= MIN_SEEN;
}

/** Whether most of what the photo shows would lie beyond the board. */
function isLostOn(ratio: number, look: Look): boolean {
  const { w, h } = seenShare(look, ratio);
  return look.faces.length === 0 && !look.person && w * h < MIN_SEEN_ON_BOARD;
}

function layOut(setting: Setting, sketch: Sketch): Layout {
  const { theme, aspect, isFramed } = setting;
  const { shots } = sketch;
  if (shots.length === 0) return { ...sketch, rects: [] };
  const board = boardOf(aspect);
  const window = framedWindow(theme, aspect) ?? FULL_BOARD;
  const [{ look, cell }] = shots as [Shot];
  const captioned = MEDIA_PARTS.includes(sketch.part) ? shots.find(captionOf) : undefined;
  const caption = captioned ? captionOf(captioned) : '';

  // A photo fills a fixed window unless this would cut off a person or much of the photo.
  const isWhole = theme.decor.tilt || !isFilledBy(look, cellRatio(window, board));
  const print = isFramed && shots.length === 1 && isWhole ? printIn(window, board, look) : null;
  // A caption is as wide as its print. If the print is too narrow, the caption would leave the board.
  const printColumn = print && captionColumn(setting, print);
  const usesPrint =
    printColumn && linesOf(breakLongWords(caption, printColumn), printColumn) <= CAPTION_LINES[aspect];
  const rects = usesPrint
    ? [print]
    : cellsIn(
        window,
        board,
        shots.map((shot) => shot.look),
      );

  const column = captionColumn(setting, usesPrint ? print : window);
  const text = captionLines(caption, column, CAPTION_LINES[aspect]);
  const texts = captioned
    ? written(captionKey(captioned.cell.id), isFramed ? 'small' : 'mid', text)
    : sketch.texts;
  const span = look.video && spanOf(look.video, cell.span);
  return { ...sketch, rects, texts, span, isPrint: rects[0] === print };
}

function wishOf(
  { theme }: Setting,
  { part, shots, texts, span }: Layout,
  last: Layout | undefined,
  { ownFrame, carriesPlate }: { ownFrame: boolean; carriesPlate: boolean },
): Omit<Wish, 'enterSeconds'> {
  const { flow, chapter = flow, evening = flow } = theme.transitions;
  const isEvening =
    MEDIA_PARTS.includes(part) && Number(shots[0]?.look.takenAt?.slice(11, 13)) >= EVENING_HOUR;
  const wanted = part === 'chapter' ? chapter : isEvening ? evening : flow;
  // In transitions with passing light, both photos are half transparent. This only looks good inside a frame that they
  // share.
  const framesMeet = ownFrame && shots.length > 0 && last !== undefined && last.shots.length > 0;
  let enter = framesMeet && wanted === 'light-pass' ? 'soft-zoom' : wanted;
  // New words only begin to appear at a cut, so the board would be empty for a moment. Between two pages of a verse
  // there is too little time for a light effect.
  const turnsPage = part === 'quote' && last?.part === 'quote';
  if (turnsPage || (shots.length === 0 && enter === 'beat-cut')) enter = 'dissolve';
  const usual = PACE[theme.feel].scene;
  if (part === 'chapter') return { enter, seconds: 0.7 * usual, atLeast: CHAPTER_SECONDS };
  const reading = readingSeconds(texts);
  if (part === 'close') return { enter, seconds: CLOSE_SECONDS, atLeast: reading + 2.4 };
  if (part.startsWith('open-')) {
    // The small lines are read together with the title, which is visible from the first frame.
    const atLeast = readingSeconds(texts.slice(0, 1));
    return { enter, seconds: Math.max(usual, OPENING_SECONDS), atLeast };
  }
  const seconds = usual * (1 + 0.15 * Math.max(0, shots.length - 1));
  return {
    enter,
    seconds,
    atLeast: Math.max(reading, carriesPlate ? PLATE_SECONDS : 0),
    runsFor: span?.seconds,
  };
}

/** `seconds` is the time until the scene has left the board. */
function mediaOf(
  { theme, aspect, isFramed, seed }: Setting,
  { shots, rects, span }: Layout,
  seconds: number,
): StageMedia[] {
  // A shortened scene moves less, not faster.
  const zoom = 1 + (theme.zoom - 1) * Math.min(1, seconds / PACE[theme.feel].scene);
  const wholeFrames = Math.ceil(seconds * STAGE_FPS - 0.01) / STAGE_FPS;
  return shots.map(({ look }, index) => {
    const rect = rects[index]!;
    // The random seed depends on the file, so that a photo keeps its movement when others are added or removed.
    const move = { zoom, settle: largestSettle(theme), random: seededRandom(seed ^ seedFrom(look.file)) };
    const ratio = cellRatio(rect, boardOf(aspect));
    const isWhole = !isFramed && isLostOn(ratio, look);
    const views = isWhole ? ({ fit: 'contain' } as const) : viewsOf(look, ratio, move);
    const media: StageMedia = { id: look.file, kind: look.kind, rect, ratio: ratioOf(look), ...views };
    if (span)
      media.clip = {
        start: span.start,
        seconds: Math.min(span.seconds, Math.ceil(1000 * wholeFrames) / 1000),
      };
    return media;
  });
}

/** Returns ranges of scenes, by their first and last index, during which the name plate is visible. */
function plateRuns({ theme, aspect, isFramed }: Setting, layouts: Layout[]): [number, number][] {
  const isPhotos = (place: number) => MEDIA_PARTS.includes(layouts[place]?.part ?? 'close');
  const places = [...layouts.keys()].filter(isPhotos);
  if (isFramed) {
    const lasts = places.filter((place) => !isPhotos(place + 1));
    return places.filter((place) => !isPhotos(place - 1)).map((first, index) => [first, lasts[index]!]);
  }
  // When photos fill the board, the plate lies on one photo at a caption's place. A photo on which the person stays
  // visible is preferred.
  const board = boardOf(aspect);
  const top = plateRoom(theme, aspect).y / board.height;
  const lookAt = (place: number) => layouts[place]!.shots[0]!.look;
  const quiet = places.filter((place) => layouts[place]!.texts.length === 0 && !layouts[place]!.span);
  const clear = quiet.filter((place) => facesStayAbove(top, lookAt(place), cellRatio(FULL_BOARD, board)));
  const free = clear.find((place) => lookAt(place).faces.length > 0) ?? clear[0] ?? quiet[0] ?? places[0];
  return free === undefined ? [] : [[free, free]];
}

function headerTexts({ theme, aspect }: Setting, texts: PhotoTexts): StageText[] {
  const { w } = windowBox(theme, aspect);
  const line = (key: keyof PhotoTexts, share: number) => {
    const column = { width: share * w, size: sizeOf(theme, 'micro'), tracking: HEADER.tracking };
    return { text: shortened(oneLine(texts[key]), column), key };
  };
  const left = line(texts.title ? 'title' : 'church', HEADER.leftShare - 0.04);
  const right = line('date', 1 - HEADER.leftShare);
  // An incomplete date is left out, because it would be meaningless.
  const sides = right.text === oneLine(texts.date) ? [left, right] : [left];
  return sides.flatMap(({ key, text }) => written(key, 'micro', text));
}

/** The header stays during verses, and a tall verse would reach it. */
function clearsHeader({ theme, aspect }: Setting, { part, texts: [verse, reference] }: Layout): boolean {
  const free = headerPlace(theme, aspect, false).y + HEADER.height + VERSE_GAP;
  return part !== 'quote' || placeVerse(verse!.text, theme, aspect, reference !== undefined).y >= free;
}

export function makePlan({ looks, content, theme: given, music }: PlanInput): StagePlan {
  const { aspect, seed } = content;
  const { theme, texts } = fitted(given, content);
  const setting = { theme, aspect, seed, isFramed: framedWindow(theme, aspect) !== null };
  const layouts = storyboard(arrangeMedia(looks, content).shown, texts, setting).map((each) =>
    layOut(setting, each),
  );
  const ownFrame = theme.decor.ownFrame || layouts.some(({ isPrint }) => isPrint);
  const runs = texts.name ? plateRuns(setting, layouts) : [];
  const wishes = layouts.map((layout, place) => ({
    ...wishOf(setting, layout, layouts[place - 1], { ownFrame, carriesPlate: place === runs[0]?.[0] }),
    enterSeconds:
      layout.part === 'quote' && layouts[place - 1]?.part === 'quote'
        ? PAGE_TURN
        : PACE[theme.feel].transition,
  }));
  const slots = schedule(wishes, music);

  const scenes = layouts.map((layout, index): StageScene => {
    const [slot, next] = [slots[index]!, slots[index + 1]];
    const shownFor = slot.seconds + (next ? overlapOf(wishes[index + 1]!.enter, next.enterSeconds) : 0);
    const media = mediaOf(setting, layout, shownFor);
    const scene = {
      index,
      part: layout.part,
      enter: wishes[index]!.enter,
      ...slot,
      media,
      texts: layout.texts,
    };
    const [shot, caption] = [layout.shots[0], layout.texts[0]];
    if (layout.part !== 'bleed' || !shot || !caption) return scene;
    const wish = { caption: captionOf(shot), isLowTaken: index === runs[0]?.[0] };
    const { text, capTop } = placeCaption(setting, shot.look, media[0]!, wish);
    return { ...scene, texts: [{ ...caption, text }], ...(capTop && { capTop }) };
  });

  const plateTexts = [...written('name', 'big', texts.name), ...written('years', 'small', texts.years)];
  const plates = runs.map(([first, last], index): StageScene => {
    const { start, enterSeconds } = slots[first]!;
    const seconds = r3(Math.max(0.1, endOf(slots[last]!) - start - PLATE_FADE));
    const place = { index: scenes.length + index, start, seconds, enterSeconds };
    return { ...place, part: 'name-plate', enter: 'dissolve', media: [], texts: plateTexts };
  });

  const sound = scenes.flatMap(({ media: [cell], start }, index) => {
    const shot = layouts[index]!.shots[0];
    const isHeard = cell?.clip && shot?.look.video?.hasAudio && shot.cell.sound !== false;
    return isHeard ? [{ id: cell.id, at: start, ...cell.clip! }] : [];
  });

  // On a photo, the header has no dark background and couldn't be read. Beside a photo window, a name plate takes its
  // place.
  const hasHeader =
    setting.isFramed && plates.length === 0 && layouts.every((layout) => clearsHeader(setting, layout));
  return {
    v: 1,
    aspect,
    ...boardOf(aspect),
    seed,
    theme: { ...theme, decor: { ...theme.decor, ownFrame } },
    palette: theme.palettes[content.palette] ?? theme.palettes[0],
    total: endOf(slots.at(-1)!),
    scenes: [...scenes, ...plates],
    fixed: hasHeader ? headerTexts(setting, texts) : [],
    sound,
  };
}
