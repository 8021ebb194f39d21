// Lists the purposes for videos without footage. Each row of the table is one template.

import type { MotionThemeId, SetTheme } from '#shared/project/layers/motion-fields.ts';
import type { Design, TitleBlock } from '#shared/project/project-types.ts';
import type { ScratchLook } from '#shared/scratch/plan.ts';

export interface TemplateNeed {
  need: 'required' | 'helpful';
  kind: 'photos' | 'video' | 'text' | 'price';
  label: string;
}

export interface ScratchTemplate {
  id: string;
  label: string;
  hint: string;
  /** Placeholder of the empty text field. */
  example: string;
  look: ScratchLook;
  /** Style of the sentence endings: 해요 or 합니다. */
  tone: 'haeyo' | 'formal';
  needs: readonly TemplateNeed[];
  /** The id of a motion graphic. `rank` and `step` show their cards one by one, each with its line. */
  motion?: string;
  /** The drawn card that shows a step or a place of a ranking in a scene without a picture. */
  placeCard?: { template: `chapter-${SetTheme}`; theme: MotionThemeId };
  /** Mood of the music. The catalogue has a track for each mood. */
  mood: string;
  design: Design;
  title: Partial<TitleBlock>;
  /**
   * Subject of the video. Scripts that sell a product, a place or an app give roles to their scenes. Scripts about the
   * world look better with real stock photos than with drawn ones.
   */
  subject: 'product' | 'place' | 'app' | 'world' | 'tale';
  /** True when the video presents several items, each with its own link. */
  hasItems?: true;
}

export const LOOK_NAMES: Record<ScratchLook, string> = { photo: '실사', cartoon: '만화', clay: '클레이' };

const required = (kind: TemplateNeed['kind'], label: string): TemplateNeed => ({
  need: 'required',
  kind,
  label,
});
const helpful = (kind: TemplateNeed['kind'], label: string): TemplateNeed => ({
  need: 'helpful',
  kind,
  label,
});

// The pictures fill the frame and may be white anywhere, so every text has an outline or a box.
const INK = { color: 'ink', width: 8 } as const;
const OUTLINED: Design = { captionStyle: 'outline', captionOutlines: [INK], captionScale: 1.15 };
const BOXED: Design = { captionStyle: 'box', captionBackground: 'box', backgroundStrength: 85 };
const ON_PAPER: Design = { ...BOXED, captionBoxColor: 'white', captionColor: 'ink', backgroundStrength: 92 };

export const SCRATCH_TEMPLATES: readonly ScratchTemplate[] = [
  {
    id: 'summary',
    label: '핵심 요약',
    hint: '글이나 문서에서 중요한 것만',
    example: '아침에 물 한 잔을 마시면 좋은 이유를 알려 줘',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('text', '요약할 글이나 주제')],
    motion: 'intro-clean',
    mood: '여유로운',
    design: { ...OUTLINED, captionAnimation: 'karaoke', captionAnimationColor: 'yellow' },
    title: { fontPreset: 'pretendard-black', size: 'large', outline: INK },
    subject: 'world',
  },
  {
    id: 'product',
    label: '상품 소개',
    hint: '고민에서 가격까지 한 번에',
    example: '하루 종일 차가운 텀블러예요. 출근길 직장인에게 소개해 줘',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '상품 사진'), helpful('price', '상품 이름과 가격')],
    motion: 'price-tag',
    mood: '경쾌한',
    design: {
      ...OUTLINED,
      captionFontPreset: 'pretendard-black',
      captionAnimation: 'karaoke',
      captionAnimationColor: 'yellow',
    },
    title: { fontPreset: 'black-han', size: 'large', outline: INK },
    subject: 'product',
  },
  {
    id: 'unboxing',
    label: '언박싱',
    hint: '여는 순간부터 첫인상까지',
    example: '새로 산 무선 이어폰이에요. 구성품과 첫인상을 보여 줘',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '상품 사진이나 영상'), helpful('price', '상품 이름과 가격')],
    motion: 'price-tag',
    mood: '설레는',
    design: { ...OUTLINED, captionFontPreset: 'jua', captionScale: 1.25, captionAnimation: 'bounce' },
    title: { fontPreset: 'jua', size: 'xlarge', line2Color: '#c9b6ff', outline: INK },
    subject: 'product',
  },
  {
    id: 'beauty',
    label: '뷰티 후기',
    hint: '발림과 쓰는 느낌을 가까이',
    example: '건조한 겨울에 쓰기 좋은 수분 크림이에요. 쓰는 느낌 위주로',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '상품 사진'), helpful('price', '상품 이름과 가격')],
    motion: 'price-tag',
    mood: '몽환적',
    design: { ...ON_PAPER, captionAnimation: 'fade-in-group' },
    title: {
      fontPreset: 'nanum-myeongjo',
      size: 'large',
      line2Color: '#ffd3e2',
      background: 'box',
      boxColor: '#7a3e5b',
    },
    subject: 'product',
  },
  {
    id: 'store',
    label: '가게 소개',
    hint: '분위기와 대표 메뉴, 가격',
    example: '성수동 골목의 작은 카페예요. 대표 메뉴는 녹차라떼 5,800원',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '가게나 메뉴 사진'), helpful('text', '가게 소개나 지도 링크')],
    motion: 'price-tag',
    mood: '따뜻한',
    // At a phone's size the comma of other round fonts looks like a full stop: 4.500원.
    design: {
      ...OUTLINED,
      captionFontPreset: 'jua',
      captionScale: 1.25,
      captionAnimation: 'slide-up-group',
    },
    title: { fontPreset: 'jua', size: 'xlarge', line2Color: '#ffd9a0', outline: INK },
    subject: 'place',
  },
  {
    id: 'app',
    label: '앱 소개',
    hint: '실제 화면으로 보여 주는 쓸모',
    example: '영수증을 찍으면 가계부를 써 주는 앱이에요',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '앱 화면'), helpful('text', '앱 설명이나 스토어 링크')],
    mood: '밝은',
    design: {
      ...BOXED,
      captionFontPreset: 'gothic-a1',
      captionScale: 1.2,
      captionAnimation: 'elevate-group',
    },
    title: {
      fontPreset: 'gothic-a1',
      size: 'large',
      line2Color: 'cyan',
      background: 'box',
      boxColor: '#14213d',
    },
    subject: 'app',
  },
  {
    id: 'before-after',
    label: '전후 비교',
    hint: '달라진 모습을 나란히',
    example: '좁은 원룸을 정리하기 전과 후예요. 바꾼 것 세 가지를 알려 줘',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('photos', '전과 후 사진'), helpful('text', '달라진 점')],
    motion: 'before-after',
    mood: '신나는',
    design: { ...OUTLINED, captionAnimation: 'karaoke', captionAnimationColor: 'green' },
    title: { fontPreset: 'black-han', size: 'large', line2Color: 'green', outline: INK },
    subject: 'product',
  },
  {
    id: 'cooking',
    label: '요리법',
    hint: '재료부터 완성까지 차례대로',
    example: '10분이면 되는 김치볶음밥 만드는 법',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('text', '요리 이름이나 만드는 법'), helpful('photos', '요리 사진')],
    motion: 'step',
    placeCard: { template: 'chapter-recipe', theme: 'ink' },
    mood: '따뜻한',
    design: { ...ON_PAPER, captionFontPreset: 'jua', captionScale: 1.1, captionAnimation: 'slide-up-group' },
    title: { fontPreset: 'jua', size: 'xlarge', line2Color: '#ffc46b', outline: INK },
    subject: 'world',
  },
  {
    id: 'howto',
    label: '따라 하기',
    hint: '순서대로 알려 주는 방법',
    example: '흰 운동화를 집에서 깨끗하게 빠는 법',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('text', '알려 줄 방법'), helpful('video', '직접 찍은 영상')],
    motion: 'step',
    placeCard: { template: 'chapter-notebook', theme: 'ink' },
    mood: '밝은',
    design: { ...BOXED, captionAnimation: 'karaoke', captionAnimationColor: 'yellow' },
    title: { fontPreset: 'pretendard-black', size: 'large', background: 'box', boxColor: '#22543d' },
    subject: 'world',
  },
  {
    id: 'top5',
    label: '순위 TOP 5',
    hint: '1위부터 차례대로',
    example: '자취생이 사길 잘했다고 하는 물건 다섯 가지',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('text', '순위의 주제나 항목')],
    motion: 'rank',
    placeCard: { template: 'chapter-neon', theme: 'yellow' },
    mood: '신나는',
    design: { ...OUTLINED, captionFontPreset: 'black-han', captionAnimation: 'pop' },
    title: { fontPreset: 'black-han', size: 'large', outline: INK },
    subject: 'world',
    hasItems: true,
  },
  {
    id: 'news',
    label: '소식 전하기',
    hint: '기사나 공지를 뉴스처럼',
    example: '다음 달부터 달라지는 분리배출 방법',
    look: 'photo',
    tone: 'formal',
    needs: [required('text', '기사나 공지')],
    motion: 'intro-news',
    mood: '차분한',
    design: {
      ...BOXED,
      captionFontPreset: 'gothic-a1',
      captionScale: 1.2,
      captionBoxColor: '#1f2a44',
      captionAnimation: 'fade-in-group',
    },
    // A notice may be of a death, so its title isn't red.
    title: {
      fontPreset: 'gothic-a1',
      size: 'large',
      line2Color: 'white',
      background: 'box',
      boxColor: '#1f2a44',
    },
    subject: 'world',
  },
  {
    id: 'travel',
    label: '여행 기록',
    hint: '다녀온 곳, 가 볼 곳',
    example: '강릉 1박 2일, 바다와 커피 위주로',
    look: 'photo',
    tone: 'haeyo',
    needs: [helpful('photos', '여행 사진이나 영상'), helpful('text', '다녀온 곳')],
    motion: 'intro-travel',
    mood: '설레는',
    design: {
      ...OUTLINED,
      captionFontPreset: 'jua',
      captionScale: 1.25,
      captionAnimation: 'fade-in-group',
    },
    title: { fontPreset: 'jua', size: 'xlarge', line2Color: '#a8f0e6', outline: INK },
    subject: 'world',
  },
  {
    id: 'story',
    label: '사연 들려주기',
    hint: '겪은 일을 한 편의 이야기로',
    example: '첫 출근 날 지갑을 잃어버렸는데 모르는 할머니가 도와주신 이야기',
    look: 'photo',
    tone: 'haeyo',
    needs: [required('text', '들려줄 이야기')],
    motion: 'intro-film',
    mood: '감성',
    design: {
      ...BOXED,
      captionFontPreset: 'nanum-myeongjo',
      captionColor: '#f4ead6',
      captionAnimation: 'fade-in-group',
    },
    title: {
      fontPreset: 'nanum-myeongjo',
      size: 'large',
      line2Color: '#f2d9a6',
      background: 'box',
      boxColor: '#2b2218',
    },
    subject: 'tale',
  },
  {
    id: 'cartoon',
    label: '만화 이야기',
    hint: '같은 주인공이 나오는 만화',
    example: '월요일마다 늦잠을 자는 고양이 회사원 이야기',
    look: 'cartoon',
    tone: 'haeyo',
    needs: [required('text', '이야기나 주제')],
    motion: 'intro-pastel',
    mood: '유쾌한',
    design: {
      ...OUTLINED,
      captionFontPreset: 'jua',
      captionScale: 1.3,
      captionAnimation: 'karaoke-bounce',
      captionAnimationColor: 'yellow',
    },
    title: { fontPreset: 'jua', size: 'xlarge', outline: INK },
    subject: 'tale',
  },
  {
    id: 'clay',
    label: '클레이 이야기',
    hint: '점토로 빚은 듯한 장면',
    example: '씨앗 하나가 커다란 나무가 되기까지',
    look: 'clay',
    tone: 'haeyo',
    needs: [required('text', '이야기나 주제')],
    motion: 'intro-nature',
    mood: '귀여운',
    design: { ...OUTLINED, captionFontPreset: 'jua', captionScale: 1.3, captionAnimation: 'pop' },
    title: { fontPreset: 'jua', size: 'xlarge', line2Color: '#ffd08a', outline: INK },
    subject: 'tale',
  },
];

export const FIRST_TEMPLATE = SCRATCH_TEMPLATES[0]!;

export const templateOf = (id: unknown): ScratchTemplate | undefined =>
  SCRATCH_TEMPLATES.find((template) => template.id === id);

export const hasRoles = ({ subject }: ScratchTemplate) => subject !== 'world' && subject !== 'tale';
export const sellsThings = ({ subject }: ScratchTemplate) => subject === 'product' || subject === 'place';
