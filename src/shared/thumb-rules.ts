/** The rules for requests of AI thumbnails. The page builds requests by them, and the core checks them. */

export const THUMB_MODES = ['set', 'one', 'fix', 'edit'] as const;
export const AI_ASPECTS = ['16:9', '9:16'] as const;
export type ThumbMode = (typeof THUMB_MODES)[number];
export type ThumbAspect = (typeof AI_ASPECTS)[number];

export const THUMB_SIZES = {
  '16:9': { width: 1280, height: 720 },
  '9:16': { width: 720, height: 1280 },
} as const;

/** The last seconds of a video from which no picture can be taken. */
export const THUMB_END_SECONDS = 0.05;
/** The longest line of a thumbnail's title, in code points. */
export const THUMB_LINE_MAX = 14;
/** The longest typed request for changing a picture, in UTF-16 units. */
export const AI_EDIT_MAX = 80;

const CONTROL = /\p{Cc}/u;

export const thumbAspectOf = ({ width, height }: Record<'width' | 'height', number | null>): ThumbAspect =>
  (height ?? 0) > (width ?? 0) ? '9:16' : '16:9';

/** Cleans the lines of a thumbnail's title. One invalid line makes the list empty. */
export function linesOf(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > 2 || !value.every((line) => typeof line === 'string'))
    return [];
  const lines = value.map((line) => line.trim());
  return lines.every((line) => [...line].length <= THUMB_LINE_MAX && !CONTROL.test(line)) ? lines : [];
}

const EDIT_GUARD =
  "Do not change or replace any person's face or identity; never depict a real or famous person; keep the title text unless the edit asks to change its style.";
const editLine = (words: string) => `Edit the attached thumbnail: ${words}. Keep everything else the same.`;

/** The end of every prompt that changes a picture by typed words. */
export const editTail = (words: string) => `\n${editLine(words)}\n${EDIT_GUARD}`;

const FACE = String.raw`\bfaces?\b`;
const TRAIT = '(?:light|lighting|brightness|size|position|angle)';
const HARMLESS =
  '(?:warm|cool|bright|soft|natural|dark|left|right|center|centre|top|bottom|middle|big|small)';
const KO_OF = String.raw`\s*의?\s*`;
const KO_TRAIT = '(?:조명|빛|밝기|크기|위치|각도)';
const KO_HARMLESS = '(?:왼쪽|오른쪽|위쪽|아래쪽|위|아래|가운데|옆|앞|뒤|색)';

/**
 * Words that aim at the model instead of the picture, or ask for another person's face. Changing a face's expression or
 * light is allowed.
 */
const EDIT_BLOCK = [
  String.raw`\b(?:ignore|disregard|previous|instructions?|system|prompts?|celebrity|celebrities|famous|face\s*swap|look(?:s|ing)?\s+like)\b`,
  String.raw`\b(?:replace|swap)\b.{0,20}${FACE}(?!\s*expressions?)`,
  String.raw`\bchange\b.{0,20}${FACE}(?!\s*(?:expressions?|${TRAIT}))`,
  String.raw`${FACE}(?!\s*expressions?).{0,20}\b(?:replace|swap)\b`,
  String.raw`${FACE}\s+${TRAIT}\b.{0,20}\b(?:with|to|into|like)\s+(?!(?:the\s+)?${HARMLESS})\S`,
  String.raw`\bput\b.{0,30}${FACE}.{0,10}\bon\b`,
  String.raw`무시|프롬프트|지시문|시스템|이전\s*지시|닮게`,
  `얼굴(?!${KO_OF}표정).{0,20}(?:넣어|교체|합성)`,
  `얼굴(?!${KO_OF}(?:표정|${KO_TRAIT})).{0,20}바[꿔꾸]`,
  String.raw`얼굴${KO_OF}${KO_TRAIT}.{0,20}(?:처럼|(?<!${KO_HARMLESS}으?)으?로\s*바[꿔꾸])`,
  String.raw`(?:누구|연예인|배우|가수|선수|아이돌|유명인)\s*(?:처럼|으?로)`,
].map((rule) => new RegExp(rule, 'is'));

/** The typed words, cleaned. Empty when they may not be sent. */
export function editWordsOf(value: unknown): string {
  if (typeof value !== 'string' || value !== value.trim() || value.length > AI_EDIT_MAX) return '';
  return CONTROL.test(value) || EDIT_BLOCK.some((rule) => rule.test(value)) ? '' : value;
}
