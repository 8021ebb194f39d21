/** Lists the scenes of a film with their texts, before they have times and places. */
import { boardOf, framedWindow } from '../kit/board.ts';
import { safeBottom } from '../kit/scrims.ts';
import { lengthOf } from '../kit/split-text.ts';
import { leadingOf, sizeOf } from '../kit/text-block.ts';
import type { PhotoTexts } from '../plan/photo-content.ts';
import type { PartId, StageAspect, StageText, TextRole, ThemeTokens } from '../plan/stage-plan.ts';
import { BURST_MS, type Look, type Shot } from './arrange.ts';
import { haveRoom } from './cells.ts';
import { oneLine, versePages } from './text-fit.ts';
import { facesStayAbove, headsFit } from './views.ts';

export interface Sketch {
  part: PartId;
  shots: Shot[];
  texts: StageText[];
}

const GROUP_PARTS: PartId[] = ['single', 'pair', 'trio'];
/** Pixels from the board's bottom to the words on a photo. */
const WORDS_INSET = 110;
const WEEKDAYS = '일월화수목금토';

/** Returns nothing for a blank text. */
export function written(key: string, role: TextRole, text: string): StageText[] {
  return text.trim() === '' ? [] : [{ key, role, text, unit: role === 'mid' ? 'line' : 'word' }];
}

export const captionOf = ({ cell }: Shot) => oneLine(cell.caption);

export const readingSeconds = (texts: StageText[]) =>
  texts.length === 0 ? 0 : 1.3 + texts.reduce((sum, { text }) => sum + lengthOf(text), 0) / 9;

const isPhoto = ({ look }: Shot) => look.kind === 'photo';

/** A scene has only one caption, so a second captioned photo begins the next scene. */
function joins(group: Shot[], shot: Shot): boolean {
  const all = [...group, shot];
  if (all.length > GROUP_PARTS.length || !all.every(isPhoto) || all.filter(captionOf).length > 1)
    return false;
  const times = all.map(({ look }) => Date.parse(`${look.takenAt}Z`));
  return Math.max(...times) - Math.min(...times) <= BURST_MS && shot.look.taken === group[0]!.look.taken;
}

/** `shareScene` tells whether these photos fit into one scene. */
function groupsOf(shots: Shot[], shareScene: (looks: Look[]) => boolean): Shot[][] {
  const groups: Shot[][] = [];
  for (const shot of shots) {
    const last = groups.at(-1);
    if (last && joins(last, shot) && shareScene([...last, shot].map(({ look }) => look))) last.push(shot);
    else groups.push([shot]);
  }
  return groups;
}

/** `period` is a day, month or year, written as the beginning of YYYY-MM-DD. */
function chapterCard(period: string): Sketch {
  const [year, month, day] = period.split('-').map(Number);
  const weekday = WEEKDAYS[new Date(period).getUTCDay()];
  const name = day ? `${month}월 ${day}일` : `${year}년${month ? ` ${month}월` : ''}`;
  const texts = [
    ...written('chapter', 'big', name),
    ...written('chapter', 'micro', day ? `${year}년` : ''),
    ...written('chapter', 'small', day && weekday ? `${weekday}요일` : ''),
  ];
  return { part: 'chapter', shots: [], texts };
}

/**
 * Returns chapter cards for groups of photos at which the day changes. Photos of many years would get too many cards,
 * so cards then mark months or years, or are left out.
 */
function chapterCards(groups: Shot[][], firstDay: string | null | undefined): Map<Shot[], Sketch> {
  for (const letters of ['YYYY-MM-DD'.length, 'YYYY-MM'.length, 'YYYY'.length]) {
    const cards = new Map<Shot[], Sketch>();
    let current = firstDay?.slice(0, letters);
    for (const group of groups) {
      const period = group[0]!.look.taken?.slice(0, letters);
      if (period && current && period !== current) cards.set(group, chapterCard(period));
      current = period ?? current;
    }
    if (cards.size <= Math.max(4, groups.length / 3)) return cards;
  }
  return new Map();
}

/** Whether everybody stays visible when a title or closing words are put on a photo that fills the board. */
function bearsWords({ look }: Shot, words: StageText[], theme: ThemeTokens, aspect: StageAspect): boolean {
  const { width, height } = boardOf(aspect);
  const lines = words.map(
    ({ role, text }) => 18 + text.split('\n').length * sizeOf(theme, role) * leadingOf(role),
  );
  const top = lines.reduce((y, line) => y - line, safeBottom({ aspect, height }, height - WORDS_INSET));
  return headsFit(look, width / height) && facesStayAbove(top / height, look, width / height);
}

export function storyboard(
  shots: Shot[],
  texts: PhotoTexts,
  { theme, aspect, isFramed }: { theme: ThemeTokens; aspect: StageAspect; isFramed: boolean },
): Sketch[] {
  const text = (key: keyof PhotoTexts, role: TextRole) => written(key, role, texts[key]);
  const photos = shots.filter(isPhoto);
  const hasTitle = texts.title !== '';
  const heading = [...text('title', 'big'), ...text('date', 'small')];

  /**
   * Returns a photo that can fill the board behind the words. When the words would hide a person on every photo, they
   * are put on paper.
   */
  const photoUnder = (words: StageText[], candidates: Shot[]) =>
    words.length === 0
      ? candidates[0]
      : candidates.find((shot) => !isFramed && bearsWords(shot, words, theme, aspect));
  // Empty paper is no good opening, so without any words a framed film also opens with a photo.
  const cover = isFramed && texts.church ? undefined : photoUnder(heading, photos);
  const opening: Sketch = cover
    ? { part: 'open-photo', shots: [cover], texts: heading }
    : { part: 'open-title', shots: [], texts: [...heading, ...text('church', hasTitle ? 'micro' : 'big')] };
  const coverIsSpent = cover !== undefined && cover === shots[0] && !captionOf(cover) && shots.length > 1;
  const window = framedWindow(theme, aspect);
  const groups = groupsOf(
    shots.slice(coverIsSpent ? 1 : 0),
    (looks) => window !== null && haveRoom(window, boardOf(aspect), looks),
  );
  const cards = chapterCards(groups, coverIsSpent ? cover.look.taken : null);
  const body = groups.flatMap((group): Sketch[] => {
    const scene = { part: isFramed ? GROUP_PARTS[group.length - 1]! : 'bleed', shots: group, texts: [] };
    return cards.has(group) ? [cards.get(group)!, scene] : [scene];
  });

  const pages = versePages(texts.verse, theme, aspect, texts.reference !== '');
  const quotes = pages.map((page, index): Sketch => {
    const reference = index === pages.length - 1 ? text('reference', 'micro') : [];
    return { part: 'quote', shots: [], texts: [...written('verse', 'mid', page), ...reference] };
  });

  const signature = [...text(texts.church ? 'church' : 'title', 'big'), ...text('date', 'small')];
  const lastPhoto = photoUnder(signature, photos.toReversed());
  const close: Sketch = { part: 'close', shots: lastPhoto ? [lastPhoto] : [], texts: signature };
  const hasOpening = opening.shots.length + opening.texts.length > 0;
  return [...(hasOpening ? [opening] : []), ...body, ...quotes, close];
}
