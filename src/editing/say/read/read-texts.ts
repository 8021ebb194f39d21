// Reads requests about the size of captions and title, where captions stand, and whether they show.
import type { SaySizeChange } from '#shared/say-types.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { LETTERS } from './targets.ts';
import { anyOf, verbs, words } from './word-list.ts';
import {
  ADD,
  BIG,
  GRIPE,
  GROW,
  has,
  knowsAll,
  LARGEST,
  LESSEN,
  LOOK,
  LOWER,
  RAISE,
  READ,
  REMOVE,
  SMALL,
  SMALLEST,
  SWITCH_OFF,
  SWITCH_ON,
  TOO_BIG,
  TOO_SMALL,
  UTMOST,
  without,
} from './words.ts';

const SIZE = words`(한 )?(크기|사이즈), size`;
/** Returns a pattern for verbs such as "raise" that mean size only after the word 크기. Elsewhere they mean place. */
const sized = (verbs: RegExp) => new RegExp(`(?<=(?:크기|사이즈|size)[^,고]{0,10})(?:${verbs.source})`, 'gi');
export const BIGGER = anyOf(BIG, GROW, sized(RAISE), words`확대, enlarge, huge, (scale|bump) up`);
export const SMALLER = anyOf(SMALL, LESSEN, sized(LOWER), words`축소, shrink, tiny, scale down`);
const HARD_TO_READ = words`
  잘 안 (보[여임입]|보이(?!게)|읽[혀히]), 눈에 (잘 )?안 (들어|띄), 못 읽, 안 읽[혀히]
  읽기가? (힘들|힘드|어려|어렵)
  hard to read, (can't|cannot|can barely) read
`;
const SIZE_AMOUNT = words`\d, [두세네] (단계|칸)`;
const NO_SIZE = words`
  (원래|기본|보통|중간|같은|적당한) (크기|사이즈), 똑같, 크기가? 같
  (same|normal|default|original) size
`;
const SIZE_WORDS = [LARGEST, SMALLEST, TOO_BIG, TOO_SMALL, BIGGER, SMALLER, HARD_TO_READ];

export function readSizeChange(text: string): SaySizeChange | 'amount' | 'unknown' | null {
  // A text such as 「최대한 올려줘」 is about the position, not about the size.
  if (has(text, UTMOST) && !has(text.replace(UTMOST, ''), ...SIZE_WORDS, SIZE)) return null;
  const wish = without(text, TOO_BIG, TOO_SMALL);
  const least = has(wish, SMALLEST);
  const most = has(without(wish, SMALLEST), LARGEST);
  const plain = without(wish, SMALLEST, LARGEST);
  const up = most || has(text, TOO_SMALL) || has(plain, BIGGER);
  const down = least || has(text, TOO_BIG) || has(plain, SMALLER);
  const unreadable = has(text, NO_SIZE);
  if (has(text, SIZE_AMOUNT) && (up || down || has(text, SIZE))) return 'amount';
  if (unreadable || (up && down)) return 'unknown';
  if (most || least) return most ? 'max' : 'min';
  return up ? 'up' : down ? 'down' : null;
}

/** Matches a look named together with a size or a place, as in 크고 노랗게. Such a look is noted separately. */
const LOOK_BESIDE = new RegExp(`(?:${LOOK.source})(?<!테두리|외곽선|그림자|밑줄|outline|shadow)`, 'gi');
const ABOUT_SHOWN = words`화면, 숨긴, 숨겼던, 껐던, 꺼진, 꺼져 있는, 보이게, 보이도록, 보여, 보이`;
const ABOUT_TEXT = [GRIPE, LETTERS, SIZE, ABOUT_SHOWN];
/** 「노란 자막 크게」 selects the yellow captions and doesn't ask for a colour. */
const PICKS_SOME = anyOf(
  new RegExp(String.raw`(?:${LOOK.source})\s*${READ}`),
  // 「자막 색 좀 낮춰줘」 is about the colour, not about size or place.
  /(?:색|컬러|글꼴|글씨체|서체)(?!.*(?:로|게|바꿔|바꾸|변경))/,
);

function sizeOf(clause: string): ReturnType<typeof readSizeChange> {
  const asksElse = has(clause, LOOK, PLACE_WORD, SWITCH_ON, REMOVE);
  return readSizeChange(clause) ?? (has(clause, HARD_TO_READ) && !asksElse ? 'up' : null);
}

function sizeStep(
  intent: 'title-size' | 'caption-size',
  size: NonNullable<ReturnType<typeof readSizeChange>>,
) {
  if (size === 'amount') return unknown('amount');
  return size === 'unknown' ? unknown() : reading(intent, { change: size });
}

export const isSizeWish = (text: string) =>
  readSizeChange(text) !== null && knowsAll(text, ...SIZE_WORDS, LETTERS, SIZE);

/** Returns null when the words ask for neither, or for both. */
function readShow(wish: string): 'on' | 'off' | null {
  const hides = has(wish, HIDE, REMOVE);
  const shows = has(without(wish, HIDE, REMOVE), SHOW);
  return shows === hides ? null : shows ? 'on' : 'off';
}

export function readTitleLook(clause: string): Reading {
  const size = sizeOf(clause);
  if (size === 'amount') return unknown('amount');
  if (!size) {
    const show = readShow(clause);
    return show && knowsAll(clause, HIDE, REMOVE, SHOW, GRIPE, ABOUT_SHOWN)
      ? reading('title-show', { show })
      : unknown();
  }
  const isPlain = !has(clause, PICKS_SOME) && knowsAll(clause, ...SIZE_WORDS, ...ABOUT_TEXT, LOOK_BESIDE);
  return isPlain ? sizeStep('title-size', size) : unknown();
}

const TOO_HIGH = words`(너무|넘) (위(쪽)?|높[아이네은다]), too high( up)?`;
const TOO_LOW = words`(너무|넘) (아래(쪽)?|밑|낮[아네은다게]), too (low|far down)`;
const PLACES = {
  middle: words`
    (정|한)? ?(가운데|중앙), 센터, 중간(?=으로|쯤|에$|에 (놓|놔|둬|두|배치|오|위치|나오))
    middle, cent(er|re)(ed)?
  `,
  down: anyOf(words`아래, 아랫, 밑(?!줄), 하단, 바닥, bottom, downwards?`, LOWER),
  up: anyOf(words`위(?!치), 윗, 상단, 꼭대기, top, upwards?`, RAISE),
};
const PLACE_WORD = anyOf(...Object.values(PLACES));
export const MOVE = words`
  ${verbs`옮기 옮겨, 보내 보내`}, 밀어, 당겨, 이동, 배치, (?<![겨춰꺼켜])놔, 놓, (?<!나)오게, 가게, 왔으면, 갔으면
  move, shift, place, position, nudge, push
`;
const ABOUT_PLACE = words`
  위치, 자리, 쪽, 맨, 제일, 가장, 끝, 붙어, 치우쳐
  screen, frame, towards?, further, on(?= (the )?(top|bottom))
`;

export const HIDE = anyOf(
  words`
    안 (보이|나오|뜨)(게|도록), (보이|나오|뜨)지 않(게|도록), 안 (보였|나왔)으면
    ${verbs`숨기 숨겨, 감추 감춰, 날리 날려`}, 비활성화
    hide
  `,
  SWITCH_OFF,
);
export const SHOW = anyOf(
  words`
    (?<!잘 )(보이|나오|뜨)(게|도록), 보여(?= [주줘줄]), 표시, 박아, 생기게, 살려, 살리, 활성화
    show, display, unhide, back( on)?, visible
  `,
  SWITCH_ON,
  ADD,
);
/** Phrases that mean one caption or some of them, not all. */
const SOME = /(?:^|\s)(?:이|그|저|요|지금|현재|끝에?(?![가-힣]).*)\s*§|하나|§에(?:서|\s)/;

export function readCaption(clause: string): Reading[] {
  const size = sizeOf(clause);
  if (size === 'amount') return [unknown('amount')];
  const sizeless = without(clause, ...SIZE_WORDS);
  const wish = without(sizeless, TOO_HIGH, TOO_LOW, ABOUT_PLACE);
  const isPlain = knowsAll(wish, HIDE, LOOK_BESIDE, REMOVE, SHOW, PLACE_WORD, MOVE, ...ABOUT_TEXT);
  if (!isPlain || SOME.test(clause) || has(clause, PICKS_SOME)) return [unknown()];

  const up = has(sizeless, TOO_LOW) || has(wish, PLACES.up);
  const down = has(sizeless, TOO_HIGH) || has(wish, PLACES.down);
  const place = has(wish, PLACES.middle) ? 'middle' : up ? 'up' : down ? 'down' : null;
  if (up && down && place !== 'middle') return [unknown()];
  const hides = has(wish, HIDE);
  const removes = has(wish, REMOVE);
  if (!place && !size) {
    // 「자막 색 빼줘」 is about the colour and doesn't hide the captions.
    if (has(wish, LOOK, SIZE, MOVE)) return [unknown()];
    const show = readShow(wish);
    return [show ? reading('caption-show', { show }) : unknown()];
  }
  // In 「자막 아래 거 지워줘」 the place only says which caption is meant.
  if (!size && (hides || removes)) return [unknown()];

  const found: [at: number, Reading][] = [];
  if (place)
    found.push([clause.search(anyOf(PLACE_WORD, TOO_HIGH, TOO_LOW)), reading('caption-move', { place })]);
  if (size) found.push([clause.search(anyOf(...SIZE_WORDS)), sizeStep('caption-size', size)]);
  if (hides) found.push([clause.search(HIDE), reading('caption-show', { show: 'off' })]);
  else if (has(wish, SWITCH_ON))
    found.push([clause.search(SWITCH_ON), reading('caption-show', { show: 'on' })]);
  else if (removes) found.push([clause.search(REMOVE), unknown()]);
  return found.sort(([one], [other]) => one - other).map(([, step]) => step);
}
