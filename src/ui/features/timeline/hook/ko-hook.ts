import type { HookLine } from '#editing/proposals/cold-open.ts';

export const HOOK_TEXTS = {
  chip: '첫마디 고르기',
  chipOn: '첫마디 있음',
  hint: '가장 끌리는 말을 맨 앞에 한 번 더 들려줘요',
  heading: '맨 앞에 둘 첫마디',
  noSpeech: '대본이 있어야 첫마디를 고를 수 있어요',
  noLines: '앞으로 보낼 만한 말을 찾지 못했어요',
  noOthers: '바꿀 만한 다른 말은 없어요',
  now: '지금 첫마디',
  view: '들어 보기',
  apply: '맨 앞에',
  swap: '바꾸기',
  remove: '빼기',
  more: (page: number, pages: number) => `다른 말 보기 ${page}/${pages}`,
  applied: '첫마디를 맨 앞에 넣었어요',
  swapped: '첫마디를 바꿨어요',
  removed: '첫마디를 뺐어요',
} as const;

export const HOOK_REASONS: Record<HookLine['why'], string> = {
  ai: '추천',
  hook: '핵심 한마디',
  title: '제목과 통해요',
  question: '질문',
  number: '숫자',
  exclaim: '감탄',
  strong: '센 말',
};
