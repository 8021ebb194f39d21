// Decides between reading a request and running it: which trims would leave too little, what is sent to the server, and
// which of its steps are accepted.
import { clamp } from '#shared/numbers.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { MIN_SEGMENT_SECONDS } from '#shared/project/project-types.ts';
import {
  foldSayText,
  isSaySpeed,
  SAY_STEPS_MAX,
  SAY_TITLE_FACT,
  type SayNearTab,
  type SayRequest,
  type SaySizeFact,
  type SayStep,
} from '#shared/say-types.ts';
import { plainOf } from './read/clauses.ts';
import { clauseRefusal } from './read/read-clause.ts';
import { EDGE } from './read/read-clip.ts';
import { isElsewhere } from './read/read-image.ts';
import { ANY_TARGET } from './read/targets.ts';
import { anyOf, words } from './read/word-list.ts';
import { CUT, has, knowsAll, LOOK, without } from './read/words.ts';
import { nextSizeChange, type SayFacts } from './say-facts.ts';

/** A trim must cut at least this much from the clip. */
export const KEEP_MARGIN_SECONDS = 0.1;
const SLACK = 1e-9;

/** Returns the trims that would leave the clip too short. When one end of 「앞뒤 3초씩」 is refused, so is the other. */
export function trimsTooLong(
  steps: readonly SayStep[],
  { outputSeconds }: Pick<SayFacts, 'outputSeconds'>,
): Set<SayStep> {
  const held = new Set<SayStep>();
  let left = outputSeconds;
  for (let place = 0; place < steps.length; place += 1) {
    const [step, next] = [steps[place]!, steps[place + 1]];
    if (step.intent !== 'trim-edge' || step.ask) continue;
    if (step.args.mode) {
      if (step.args.seconds <= left - KEEP_MARGIN_SECONDS) left = step.args.seconds;
      continue;
    }
    const isPair =
      next?.intent === 'trim-edge' &&
      next.text === step.text &&
      next.args.edge !== step.args.edge &&
      !next.args.mode;
    const trims = isPair ? [step, next] : [step];
    place += trims.length - 1;
    const rest = trims.reduce((seconds, { args }) => seconds - args.seconds, left);
    if (rest >= MIN_SEGMENT_SECONDS - SLACK) left = rest;
    else for (const trim of trims) held.add(trim);
  }
  return held;
}

export function sayRequestFacts(facts: SayFacts, captionY: number): SayRequest['facts'] {
  const sizeFact = (target: 'title' | 'caption', isShown: boolean): SaySizeFact => {
    if (!isShown) return 'off';
    if (!nextSizeChange(target, facts, 'up', 'number')) return 'max';
    return nextSizeChange(target, facts, 'down', 'number') ? 'mid' : 'min';
  };
  return {
    titleLines: facts.titleLines
      .slice(0, SAY_TITLE_FACT.lines)
      .map((line) => line.slice(0, SAY_TITLE_FACT.length)),
    hasBgm: facts.hasBgm,
    speed: isSaySpeed(facts.speed) ? facts.speed : 1,
    captionY: Number.isFinite(captionY) ? clamp(Math.round(captionY), 0, 100) : null,
    captionShown: facts.captionShown,
    titleSize: sizeFact('title', facts.titleLines.length > 0),
    captionSize: sizeFact('caption', facts.captionShown),
    hasSfx: facts.sfxCount > 0,
  };
}

const CUTTING = anyOf(CUT, words`나눠, 나누, 쪼개, 분할, split`);
export const isTrimText = (plain: string) => has(plain, CUTTING) && !has(plain, ANY_TARGET, /화면|배경/g);
/** Words with which the server may be able to read a trim that the rules can't. */
const TRIM_ASK = anyOf(EDGE, words`말, 쉬, 조용, speech, quiet`);
const ASK_ALWAYS = words`
  소리, 음악, 속도, 배속, 잡음, 사진, 회전
  sound, music, speed, noise, picture, rotate
`;
/**
 * Requests about looks are not sent, because the server can't read them either. `asks` lists the words of a tab that it
 * does know.
 */
const LOOK_TABS: { tab: SayNearTab; pattern: RegExp; asks?: RegExp }[] = [
  {
    tab: 'caption',
    pattern: words`자막, 캡션, captions?, subtitles?`,
    asks: words`크, 작, 위, 아래, 가운데, 켜, 꺼, big, small, up, down`,
  },
  { tab: 'title', pattern: words`제목, 타이틀, title`, asks: words`크, 작, 문구, 내용, big, small, text` },
  { tab: 'layout', pattern: words`화면, 배경, 레이아웃, background, layout` },
  { tab: 'text', pattern: words`텍스트, 글 상자, text` },
];
const LOOK_FILLER = words`글씨, 글자, 넣어, 빼, 없애, 다른, 걸로, different`;

/** Whether a text that the rules couldn't read is worth sending to the server. If not, returns the tab to point at. */
export function sayAskPlan(text: string): { ask: true } | { ask: false; near: SayNearTab } {
  const plain = plainOf(text);
  if (isTrimText(plain) && !has(plain, TRIM_ASK)) return { ask: false, near: 'clip' };
  if (has(plain, ASK_ALWAYS) || !has(plain, LOOK)) return { ask: true };
  const tabs = LOOK_TABS.filter(({ pattern }) => has(plain, pattern)).sort(
    (one, other) => plain.search(one.pattern) - plain.search(other.pattern),
  );
  const rest = without(plain, LOOK, LOOK_FILLER, ...tabs.map(({ pattern }) => pattern));
  if (!tabs[0] || tabs.some(({ asks }) => asks && has(rest, asks)) || !knowsAll(rest)) return { ask: true };
  return { ask: false, near: tabs[0].tab };
}

/** The words of a text without their particles and punctuation. */
export const stemsOf = (text: string) => text.split(/\s+/).map((word) => splitParticle(bareWord(word)).stem);

const holds = (text: string, part: string) => foldSayText(text).includes(foldSayText(part));
export const overlaps = (one: SayStep, other: SayStep) =>
  holds(one.text, other.text) || holds(other.text, one.text);
export const isSameWish = (one: SayStep, other: SayStep) =>
  one.intent === other.intent && JSON.stringify(one.args) === JSON.stringify(other.args);

/** `parts` lists the texts that were sent, if they weren't the whole request. */
export function mergeServerSteps(
  request: string,
  local: readonly SayStep[],
  server: readonly SayStep[],
  parts?: readonly string[],
): SayStep[] {
  const partWith = (text: string) => parts?.find((part) => holds(part, text)) ?? request;
  const added = server
    .flatMap((step) => {
      if (step.intent !== 'image-add') return step;
      const { subject } = step.args;
      // In 「책상 위에 놓인 책 사진」 the place belongs to what the picture shows.
      return isElsewhere(partWith(step.text).replace(subject, '')) ? [] : { ...step, args: { subject } };
    })
    .filter((step) => !local.some((own) => isSameWish(own, step) && overlaps(own, step)))
    .filter(({ text }) => text.trim() && holds(request, text))
    .filter(({ text }) => !parts || parts.some((part) => holds(part, text) && !clauseRefusal(part)))
    .slice(0, Math.max(0, SAY_STEPS_MAX - local.length));
  const folded = foldSayText(request);
  const placeOf = ({ text }: SayStep) =>
    holds(folded, text) ? folded.indexOf(foldSayText(text)) : folded.length;
  return [...local, ...added].sort((one, other) => placeOf(one) - placeOf(other));
}
