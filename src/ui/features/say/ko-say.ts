import type { SayIntent, SayReason } from '#shared/say-types.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';

export const SAY_TEXTS = {
  name: '말로 고치기',
  hint: '“앞 3초 자르고 자막 크게”처럼 적어 보세요',
  send: '보내기',
  turns: '적은 말과 한 일',
  tryThese: '이렇게 적어 보세요',
  examples: [
    '쉬는 곳 다 줄여줘',
    '앞 3초 자르고 자막 크게',
    '1.25배속으로 해줘',
    '제목을 "오늘의 한마디"로 바꿔줘',
  ],
  asking: '무슨 뜻인지 알아보고 있어요',
  doing: '말한 대로 하고 있어요',
  undo: '되돌리기',
  undone: '되돌렸어요',
  otherClip: '다른 클립에 적은 말이에요',
  quote: (text: string) => `“${text}”`,
  goTo: (tab: string) => `${tab} 열기`,
};

export const MISS_TEXTS = {
  unread: '무슨 말인지 잘 모르겠어요. 다르게 적어 볼까요?',
  near: '이걸 찾으셨나요?',
  byHand: '이건 직접 골라 주세요',
  byChip: '입력 칸 옆에서 골라 주세요',
  off: '아직 말로는 할 수 없어요',
  changed: '그사이 클립이 바뀌어서 하지 않았어요',
  failed: '하지 못했어요. 다시 해 주세요',
  server: {
    'signed-out': '로그인하면 더 많은 말을 알아들어요',
    age: '더 많은 말은 만 18세부터 알아들어요',
    terms: '약관에 동의하면 더 많은 말을 알아들어요',
    space: reasonText('space'),
    failed: '지금은 뜻을 물어볼 수 없어요. 잠시 뒤에 같은 말을 다시 보내 주세요',
  } as Record<string, string>,
};

export const OFF_INTENT_TEXTS: Partial<Record<SayIntent, string>> = {
  'image-add': '지금은 사진을 찾아올 수 없어요',
};

export const REASON_TEXTS: Record<SayReason, string> = {
  not: '아무것도 바꾸지 않았어요',
  how: '물음에는 답하지 못해요. 바꿀 것을 적어 주세요',
  undo: '되돌리기는 아래 단추로 해 주세요',
  amount: '정확한 값은 직접 맞춰 주세요',
  short: '0.5초보다 짧게는 자를 수 없어요',
  split: '두 가지가 얽혀 있어요. 하나씩 적어 주세요',
  decor: '색과 모양은 직접 골라 주세요',
  more: '사진은 한 번에 하나씩 적어 주세요',
};

export const CHIP_TEXTS = {
  targets: { title: '제목', caption: '자막', clip: '', brand: '로고', element: '요소' },
  kinds: { size: '크기', color: '색', position: '자리', speed: '속도' },
  steps: { size: ['작게', '크게'], speed: ['느리게', '빠르게'], position: ['아래로', '위로'] },
  limit: '더는 바꿀 수 없어요',
} as const;
