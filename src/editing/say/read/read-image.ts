// Reads requests for a new picture, such as 「고양이 사진 넣어줘」, and what it should show.

import { bareWord, splitParticle } from '#shared/particles.ts';
import { SAY_IMAGE_SUBJECT_MAX } from '#shared/say-types.ts';
import { SECONDS } from './amounts.ts';
import { plainOf } from './clauses.ts';
import { readSizeChange } from './read-texts.ts';
import { type Reading, reading, unknown } from './reading.ts';
import { findTargets } from './targets.ts';
import { anyOf, phrase, words } from './word-list.ts';
import { ADD, has, knowsAll } from './words.ts';

const PICTURE = words`
  사진, 이미지, 그림(?!자), 일러스트, 짤(?!라)
  pictures?, images?, photos?, pics?, illustration
`;
const ADD_PICTURE = anyOf(ADD, words`보여 [주줘], 찾아, 그려, 만들어, 생성, show, find, generate`);
/** Nobody draws a photo that already exists. */
const TO_DRAW = words`(ai|에이아이|인공지능)(으로|로), 그려(?![진졌]), 생성, generate`;
const BESIDE_TEXT = words`(자막|제목) (내용)?(에 (맞는|어울리는)|에다가?|에)`;
const AT = words`에다가?, 에서, 에, 으로, 쯤에?`;
const HERE = phrase`(여기|영상|화면|(이|지금)\s*(장면|부분))${AT}(?!\S)`;
const ELSEWHERE = phrase`(?<!\S)(배경|중간|처음|앞|뒤|끝|위|아래|마지막|부분|장면|가운데|\S+쪽)${AT}(?!\S)`;
/** Words before the picture's name that don't say what it should show. */
const STOP_WORD = words`
  이, 그, 저, 내, 제, 요, 좀, 더, 또, 그리고, 여기, 거기, 이거, 아무, 무슨, 어떤, 다른, 새, 하나, 관련, 관련된
  어울리는, 맞는, 적당한, 알아서, 그냥, 혹시, (ai|에이아이|인공지능)(으로|로), 장면
  please, can, could, you, add, insert, put, show, find, generate, in, me, an?, the, some, my, this, here
`;
const ONLY_STOP_WORD = phrase`^${STOP_WORD}$`;
const JOINING = /^\s*(?:이랑|랑|하고|과|와|그리고|,|and\b)\s*/;

/** Whether a picture is wanted at another moment or place than at the playhead, where each new one is put. */
export const isElsewhere = (text: string) =>
  has(plainOf(text), SECONDS) || has(text.replace(HERE, ''), ELSEWHERE);

export const asksForPicture = (clause: string) => has(clause, PICTURE) && has(clause, ADD_PICTURE);

function imageSubjectOf(clause: string): string {
  const english = /\b(?:picture|image|photo|pic|illustration)s? of (.+)/i.exec(clause)?.[1];
  const named = (english ?? clause.slice(0, clause.search(PICTURE)))
    .replace(anyOf(BESIDE_TEXT, HERE), ' ')
    .split(/\s+/)
    .map(bareWord)
    .filter((word) => word && !has(word, ONLY_STOP_WORD));
  // Only particles that never end a noun are removed, so that 고양이 and 사과 stay whole.
  const { stem, particle } = splitParticle(named.at(-1) ?? '');
  if (/^[의을를]$/.test(particle) && stem.length > 1) named.splice(-1, 1, stem);
  while (named.join(' ').length > SAY_IMAGE_SUBJECT_MAX) named.shift();
  return named.join(' ');
}

/** `clause` is the text as the user typed it. */
export function readImageAdd(clause: string): Reading[] | null {
  if (!asksForPicture(clause)) return null;
  const named = findTargets(clause).targets.length > 0;
  if (named && (findTargets(clause.replace(BESIDE_TEXT, '')).targets.length > 0 || readSizeChange(clause)))
    return null;
  const [first, second] = clause.matchAll(PICTURE);
  const afterFirst = first!.index + first![0].length;
  const hasSubjectBehind = /^\s*of\b/.test(clause.slice(afterFirst));
  const end = second && !hasSubjectBehind ? afterFirst : clause.length;
  const text = clause.slice(0, end);
  const subject = imageSubjectOf(text);
  if (!subject || /썸네일|섬네일|표지|커버|thumbnail|cover/i.test(clause)) return [unknown()];
  const isWhole =
    hasSubjectBehind || knowsAll(plainOf(text.slice(afterFirst)), ADD_PICTURE, TO_DRAW, HERE, /^도|한\s*장/g);
  if (!isWhole || isElsewhere(text)) return [unknown()];
  const args = has(text, TO_DRAW) ? { subject, via: 'ai' as const } : { subject };
  if (!second) return [reading('image-add', args)];
  const rest = clause.slice(end).replace(JOINING, '').trim() || clause;
  return [
    { intent: 'image-add', args, text },
    { intent: 'unknown', args: { reason: 'more' }, near: 'layer', text: rest },
  ];
}
