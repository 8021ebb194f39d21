// Reads wishes about length, style and captions from the user's text, and checks whether the script meets them.
import { asRecord, listOf } from '#shared/record.ts';
import {
  FIT_SECONDS,
  type FitSeconds,
  type PlanAsk,
  type ScratchLook,
  type ScratchPlan,
} from '#shared/scratch/plan.ts';
import { LOOK_NAMES, templateOf } from '../ko-templates.ts';
import { oneLine, plannedSeconds } from '../text.ts';
import type { ScratchPlanRequest } from './plan-request.ts';

export interface ShownAsk extends PlanAsk {
  why?: string;
}

interface Said<Value> {
  value: Value;
  said: string;
}

/** Times in phrases such as "30초 동안 데워요" and "10초 만에" are about the subject, not about the video's length. */
const LENGTH =
  /(?<![\d.,:]|분\s?)(\d{1,3})\s?초(?!\s?(?:동안|만에|간|마다|씩|뒤|후|면|컷|대|반|과|등|월|보))/;
const SAID_SECONDS = { min: 15, max: 180 };
const LENGTH_TOLERANCE = 0.2;
const WHY_MAX = 80;

const NO_CAPTIONS =
  /자막\s?[은는을도]?\s?(?:없이|없게|없는|빼고|빼\s?줘|빼|넣지\s?마|넣지\s?말고|끄고|꺼\s?줘|필요\s?없)|(?:no|without) (?:captions|subtitles)/i;
const WITH_CAPTIONS =
  /자막\s?[은는을도]?\s?(?:꼭\s?)?(?:넣어|넣고|달아|있게|있는|포함|켜)|with (?:captions|subtitles)/i;

/** Clay is tested first, because "클레이 애니메이션" is no cartoon. A style word alone is the subject, as in "만화 추천". */
const STYLE = '\\s?(?:으?로|처럼|풍|체|느낌|스타일)';
const LOOK_PATTERNS: readonly (readonly [ScratchLook, RegExp])[] = [
  ['clay', new RegExp(`(?:클레이|점토|찰흙)(?:\\s?애니(?:메이션)?|${STYLE})|claymation`, 'i')],
  ['cartoon', new RegExp(`(?:만화|웹툰|카툰|애니(?:메이션)?|일러스트)${STYLE}|cartoon style`, 'i')],
  ['photo', new RegExp(`실사(?:${STYLE})|(?:실제|진짜)\\s?사진${STYLE}|photorealistic`, 'i')],
];

export function saidInText(text = '') {
  const said: { seconds?: Said<number>; captions?: Said<boolean>; look?: Said<ScratchLook> } = {};
  const seconds = Number(LENGTH.exec(text)?.[1]);
  if (seconds >= SAID_SECONDS.min && seconds <= SAID_SECONDS.max)
    said.seconds = { value: seconds, said: `${seconds}초` };

  const [without, withThem] = [NO_CAPTIONS.exec(text), WITH_CAPTIONS.exec(text)];
  const captions = without ?? withThem;
  if (captions) said.captions = { value: !without, said: captions[0].trim() };

  const [look, pattern] = LOOK_PATTERNS.find(([, each]) => each.test(text)) ?? [];
  if (look) said.look = { value: look, said: pattern!.exec(text)![0].trim() };
  return said;
}

export const snapSeconds = (seconds: number): FitSeconds =>
  FIT_SECONDS.reduce((best, offered) =>
    Math.abs(offered - seconds) < Math.abs(best - seconds) ? offered : best,
  );

/** A stored plan keeps a wish only as text. */
export const wantsNoCaptions = ({ asks = [] }: ScratchPlan) =>
  asks.some(({ kind, said }) => kind === 'captions' && saidInText(said).captions?.value === false);

/** `reasons` are the server's explanations of what it could not meet. */
export function planAsks(
  reasons: unknown,
  plan: Pick<ScratchPlan, 'template' | 'scenes'>,
  request: Pick<ScratchPlanRequest, 'input' | 'language'>,
): ShownAsk[] {
  const lineOf = (kind: PlanAsk['kind'], said: string, kept: boolean, ownWhy = ''): ShownAsk => {
    if (kept) return { kind, said, kept };
    const told = listOf(reasons).map((each) =>
      asRecord(each)?.kind === kind ? oneLine(asRecord(each)!.why, WHY_MAX) : '',
    );
    return { kind, said, kept, why: told.find(Boolean) ?? ownWhy };
  };
  const { seconds, captions, look } = saidInText(request.input.text);
  const lines: ShownAsk[] = [];
  if (seconds) {
    const longest = Math.max(...FIT_SECONDS);
    const planned = plannedSeconds(plan.scenes, request.language);
    const isOffered = seconds.value <= longest;
    const kept = isOffered && Math.abs(planned - seconds.value) / seconds.value <= LENGTH_TOLERANCE;
    const why = isOffered ? `약 ${Math.round(planned)}초로 짜였어요` : `가장 긴 길이는 ${longest}초예요`;
    lines.push(lineOf('seconds', seconds.said, kept, why));
  }
  if (captions) lines.push(lineOf('captions', captions.said, true));
  if (look) {
    const own = templateOf(plan.template)?.look ?? 'photo';
    const why = `쓰임이 ${LOOK_NAMES[own]} 그림이라 ${LOOK_NAMES[look.value]}로 못 바꿨어요`;
    lines.push(lineOf('look', look.said, own === look.value, why));
  }
  return lines;
}
