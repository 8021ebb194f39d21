import type { TextFrequency, TitleConcept } from '#shared/copy-types.ts';

export const COPY_TEXTS = {
  noScript: '자막이 있어야 AI가 쓸 수 있어요',
  unavailable: 'AI에 닿지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  failed: 'AI가 쓰지 못했어요. 다시 해 주세요',
  wish: '바라는 점 (적지 않아도 돼요)',

  titles: 'AI가 써 줘요',
  concept: '느낌',
  any: '알아서',
  askTitles: '제목 5개 받기',
  titleList: 'AI가 쓴 제목',
  askHook: '시작 문구 받기',
  hookHelp: '처음 3초에 눈길을 끄는 한 줄',
  putHook: '첫 3초에 넣기',
  hookPut: '시작 문구를 글자로 넣었어요',

  thumbnails: '썸네일 문구',
  askThumbnails: 'AI에게 문구 받기',
  thumbnailHint: '고른 문구는 클립의 제목이 되고, 썸네일에도 보여요',

  texts: 'AI 글자',
  textsHelp: '말에 맞춰 짧은 글자를 곳곳에 넣어요',
  tone: '느낌',
  frequency: '얼마나',
  askTexts: '글자 써서 넣기',
  textsPut: (count: number) => `글자 ${count}개를 넣었어요`,
  textsPartly: (count: number, left: number) => `글자 ${count}개를 넣었어요. 자리가 없어 ${left}개는 뺐어요`,
  noPlace: '그사이 대본이 바뀌어서 글자를 넣지 않았어요',
};

export const CONCEPT_NAMES: Record<TitleConcept, string> = {
  question: '질문',
  shock: '놀라움',
  describe: '있는 그대로',
  story: '이야기',
  compare: '비교',
  empathy: '공감',
  number: '숫자',
  extreme: '최고·최악',
  howto: '방법',
  reason: '이유',
};

export const FREQUENCY_NAMES: Record<TextFrequency, string> = { few: '조금', some: '보통', many: '많이' };
