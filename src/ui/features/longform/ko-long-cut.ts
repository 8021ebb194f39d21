import type { ReviewItem } from '#editing/longform/review-items.ts';
import { stillComing } from '#shared/ko-earlier.ts';

export const LONG = {
  map: '남는 부분',
  lengths: (before: string, after: string) => `${before} → ${after}`,
  counts: (pauses: number, fillers: number) => `쉬는 곳 ${pauses}개, 군말 ${fillers}개를 빼요`,
  nothing: '남길 말이 없어요. 직접 잘라 주세요',
  tempo: '빠르기',
  tempos: [
    { value: 'normal', label: '보통' },
    { value: 'fast', label: '빠르게' },
  ],
  takeOut: '덜어 낼 것',
  fillers: '음, 어 같은 군말',
  pauses: '쉬는 곳',
  over: '이보다 길게 쉬면',
  keep: '이만큼 남겨요',
  add: '더할 것',
  hook: '센 한마디로 시작',
  numbers: '숫자 글자 제안',
  chapters: '챕터 제목 제안',
  lineChars: '자막 한 줄',
  lineAuto: '자막 길이 자동',
  chars: (count: number) => `한 줄 ${count}자`,
  ai: 'AI 계획',
  aiNote: '대본을 보내요',
  aiOn: '곁가지를 덜고 챕터 나누기',
  target: '남길 길이',
  targets: [
    { value: 'all', label: '필요한 만큼' },
    { value: '5-10', label: '5~10분' },
    { value: '10-15', label: '10~15분' },
  ],
  must: '꼭 남길 이야기',
  stages: {
    planning: 'AI가 남길 곳을 고르고 있어요',
    listening: '소리에서 쉬는 곳을 찾고 있어요',
    ready: '이렇게 다듬었어요',
  },
  leave: '홈으로 나가도 계속해요.',
  skip: 'AI 없이 다듬기',
} as const;

export const PLAN_NOTES = {
  auth: '로그인하지 않아서 쉬는 곳과 군말만 다듬었어요',
  consent: 'AI 사용에 동의하지 않아서 쉬는 곳과 군말만 다듬었어요',
  cancelled: 'AI 없이 쉬는 곳과 군말만 다듬었어요',
  invalid: 'AI에게 보내기엔 말이 너무 많아서 쉬는 곳과 군말만 다듬었어요',
  late: `쉬는 곳과 군말만 다듬었어요. ${stillComing('AI 계획')}`,
  space: '디스크가 꽉 차서 쉬는 곳과 군말만 다듬었어요',
  failed: 'AI 계획을 받지 못해서 쉬는 곳과 군말만 다듬었어요',
} as const;

export const REVIEW = {
  list: '검토할 것',
  count: (count: number) => `검토할 것 ${count}개`,
  none: '검토할 것이 없어요',
  noneNext: '대본에서 더 다듬거나 바로 영상으로 만들어 보세요.',
  kinds: {
    filler: '군말',
    repeat: '되풀이',
    retake: '다시 말함',
    pause: '긴 쉼',
    point: '숫자',
    chapter: '챕터',
  } satisfies Record<ReviewItem['kind'], string>,
  style: (kind: string) => `${kind} 글자 스타일`,
  plainStyle: '기본 스타일',
  all: '모두 적용',
  cut: '빼기',
  lay: '글자 넣기',
  reject: '그대로 두기',
  keys: [
    ['J K', '이동'],
    ['Enter', '듣기'],
    ['A', '적용'],
    ['X', '그대로'],
  ],
  approved: (count: number) => `${count}개를 적용했어요`,
  partly: (done: number, failed: number) => `${done}개를 적용했어요. ${failed}개는 자리가 없어서 남겼어요`,
  layersFull: '요소가 꽉 차서 글자를 넣을 수 없어요',
  cannotCut: '여기는 자를 수 없어요',
} as const;
