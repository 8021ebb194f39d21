// Texts of the panels for a clip's look: templates, title, captions, frame and transitions.
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import { MAX_EMPHASIS_WORDS } from '#shared/project/editor-limits.ts';
import type {
  CAPTION_BACKGROUNDS,
  CAPTION_LINE_MODES,
  CutTransition,
  Layout,
  TEMPLATE_TAGS,
  TITLE_ALIGNS,
  TITLE_BACKGROUNDS,
} from '#shared/project/project-types.ts';
import type { GuideAxis, GuideGrade } from '#ui/features/caption/caption-guide.ts';
import type { CaptionPresetId } from './caption-presets.ts';
import type { CaptionColorSample } from './look-colours.ts';
import type { TitleLookId, TitleSpot } from './title-looks.ts';

export const LOOK_TEXTS = {
  more: (count: number) => `${count}개 더 보기`,
  less: '접기',
  brandColor: '채널 색',
  reset: '처음대로',
} as const;

export const TEMPLATE_TEXTS: {
  title: string;
  filter: string;
  all: string;
  tags: Record<(typeof TEMPLATE_TAGS)[number], string>;
} = {
  title: '한 번에 꾸미기',
  filter: '분위기',
  all: '전체',
  tags: { clean: '깔끔', variety: '예능', info: '정보', mood: '감성' },
};

export const KEEP_TEXTS = {
  label: '새 작업',
  chip: '늘 이 모양으로 시작하기',
  differs: '담아 둔 모양과 달라요 — 누르면 지금 모양으로 바꿔 담아요.',
  unreadable: '담아 둔 모양을 지금은 읽을 수 없어요',
  failed: '모양을 담지 못했어요. 다시 해 주세요',
} as const;

export const STILL_TEXTS = {
  names: { cover: '표지 그림', ending: '끝 화면 그림', thumbnail: '썸네일 그림' },
  noTitle: '제목을 먼저 적어 주세요',
  failed: '그림을 만들지 못했어요',
} as const;

// ── Title ───────────────────────────────────────────────────────────────────────────────────────────────

export const TITLE_TEXTS = {
  text: '제목',
  lines: { line1: '첫째 줄', line2: '둘째 줄', line3: '셋째 줄' },
  addLine: '한 줄 더',
  lineColor: (line: string) => `${line} 색`,
  pickHint: '끌어서 고른 말만 따로 꾸밀 수 있어요',
  wordColor: (word: string) => `‘${word}’ 색`,
  wordSize: '고른 말 크기',
  wordSizeHint: '고른 말만 크게 또는 작게 해요',
  times: (scale: number) => `${scale.toFixed(1)}배`,
  wordFont: '고른 말 글꼴',
  sameFont: '같은 글꼴',
  looks: '모양',
  fetchingFont: '글꼴 받는 중…',
  place: '크기와 자리',
  size: '크기',
  font: '글꼴',
  sizeNumber: '제목 크기 숫자',
  sizeRange: ({ min, max }: { min: number; max: number }) => `${min}%에서 ${max}%까지 할 수 있어요`,
  spot: '자리',
  height: '높이',
  align: '정렬',
  auto: '가리지 않는 자리 찾기',
  autoPicked: (spot: string, sawFaces: boolean) =>
    `제목을 ${spot}에 놓았어요${sawFaces ? '' : ' · 얼굴은 가운데에 있다고 봤어요'}`,
  autoLeft: '찾는 동안 제목을 바꿔서 옮기지 않았어요. 다시 눌러 주세요',
  autoFailed: '자리를 찾지 못했어요. 직접 골라 주세요',
  when: '언제',
  always: '내내',
  opening: '표지에만',
  openingHint: '영상이 시작하기 전에 제목만 있는 표지가 잠깐 나와요',
  secondBox: '둘째 줄 바탕 색',
  tags: '해시태그',
  tagColor: '해시태그 색',
  tagsHint: '자막의 돋보이는 말을 제목 아래에 한 번 더 보여 줘요',
  noTagWords: '자막 탭에서 돋보이는 말을 먼저 넣어 주세요',
  toWords: '돋보이는 말 넣기',
} as const;

export const TITLE_LOOK_NAMES: Record<TitleLookId, string> = {
  plain: '기본',
  wide: '꽉 채우기',
  heavy: '굵은 테두리',
  tag: '빨간 이름표',
  boxes: '두 줄 상자',
  bar: '어두운 띠',
  rings: '겹 테두리',
  neon: '네온',
  round: '둥글고 포근',
  steps: '얇게, 굵게',
  serif: '명조',
  pen: '손글씨',
  plump: '통통하게',
  doodle: '낙서',
  brush: '붓글씨',
};

export const TITLE_SPOT_NAMES: Record<TitleSpot, string> = { top: '위', middle: '가운데', bottom: '아래' };

export const ALIGN_NAMES: Record<(typeof TITLE_ALIGNS)[number], string> = {
  left: '왼쪽',
  center: '가운데',
  right: '오른쪽',
};

// ── Captions ────────────────────────────────────────────────────────────────────────────────────────────

export const CAPTION_LOOK_TEXTS = {
  looks: '자막 모양',
  place: '크기와 자리',
  size: '크기',
  height: '높이',
  colors: '색과 움직임',
  lit: '말할 때',
  background: '바탕',
  boxColor: '바탕 색',
  strength: '진하기',
  motion: '움직임',
  font: '글꼴',
  hardFont: '작은 화면에서는 읽기 어려운 글꼴이에요',
  fine: '자세히',
  lines: '줄 수',
  align: '정렬',
  letters: '글자 사이',
  rows: '줄 사이',
  marks: '글자',
  lineLength: '줄 길이',
  chars: (count: number) => `${count}자`,
  autoLength: '줄 길이는 알아서 맞추기',
  fillGaps: '말 사이에도 자막 남기기',
  sample: '이것만 꼭 기억해요',
} as const;

export const EDGE_TEXTS = {
  outline: { name: '테두리', color: '테두리 색', size: '굵기' },
  shadow: { name: '그림자', color: '그림자 색', size: '깊이' },
} as const;

export const MARK_NAMES = { bold: '굵게', italic: '기울이기', underline: '밑줄' } as const;

export const CAPTION_PRESET_NAMES: Record<CaptionPresetId, string> = {
  'preset-plain': '기본',
  'preset-karaoke': '따라 부르기',
  'preset-boxed': '검은 상자',
  'preset-highlight-stream': '형광펜',
  'preset-big': '크고 노랗게',
  'preset-fade-group': '스르륵',
  'preset-pop': '낱말 톡톡',
  'preset-typing': '타자 치듯',
  'preset-neon': '네온',
  'preset-card': '노란 글 상자',
  'preset-bounce': '낱말 통통',
  'preset-box-line': '노란 띠',
  'preset-karaoke-bounce': '만화처럼',
  'preset-slide': '쏙 올라오기',
  'preset-elevate': '차분한 명조',
  'preset-pop-group': '포근하게',
  'preset-stretch-group': '쭉 펴지기',
  'preset-fade': '한 낱말씩',
  'preset-bounce-group': '통 튀기기',
  'preset-slide-group': '어두운 띠',
  'preset-elevate-group': '손글씨',
};

export const MOTION_NAMES: Record<CaptionAnimation, string> = {
  none: '없음',
  karaoke: '말하는 낱말 색',
  pop: '말하는 낱말 크게',
  box: '말하는 낱말 상자',
  bounce: '낱말 통통',
  'fade-in': '낱말 스르륵',
  neon: '네온',
  'slide-up': '쏙 올라오기',
  'fade-in-group': '스르륵',
  'pop-group': '한 번에 톡',
  'slide-up-group': '밀려 올라오기',
  'stretch-group': '쭉 펴지기',
  typing: '타자 치듯',
  'karaoke-bounce': '색 입고 통통',
  elevate: '낱말 떠오르기',
  'highlight-stream': '형광펜',
  'box-line': '줄 전체 띠',
  'bounce-group': '통 튀기기',
  'elevate-group': '떠오르기',
};

export const COLOR_SAMPLE_NAMES: Record<CaptionColorSample, string> = {
  white: '하양',
  yellow: '노랑',
  cyan: '하늘',
  green: '초록',
  orange: '주황',
  pink: '분홍',
  red: '빨강',
  ink: '먹색',
  blue: '파랑',
  purple: '보라',
  cream: '크림',
};

export const BACKGROUND_NAMES: Record<(typeof CAPTION_BACKGROUNDS)[number], string> = {
  none: '없음',
  box: '상자',
  bar: '띠',
  card: '카드',
};

export const TITLE_BACKGROUND_NAMES: Record<(typeof TITLE_BACKGROUNDS)[number], string> = {
  none: '없음',
  'top-bar': '띠',
  box: '상자',
};

export const LINE_MODE_NAMES: Record<(typeof CAPTION_LINE_MODES)[number], string> = {
  auto: '알아서',
  one: '한 줄',
  two: '두 줄',
};

export const EMPHASIS_TEXTS = {
  title: '돋보이는 말',
  add: '자막에서 돋보일 말',
  put: '넣기',
  color: (word: string) => `‘${word}’ 색`,
  marker: '형광펜으로 칠하기',
  remove: '빼기',
  bold: '더 굵게 쓰기',
  effect: '효과',
  effectColor: '효과 색',
  unsaid: '이 클립에 없는 말이에요',
  full: `${MAX_EMPHASIS_WORDS}개까지 넣을 수 있어요`,
} as const;

export const GUIDE_TEXTS: {
  name: string;
  axes: Record<GuideAxis, string>;
  grades: Record<GuideGrade, string>;
  verdicts: Record<GuideGrade, string>;
  fixCount: (count: number) => string;
  show: string;
  hide: string;
} = {
  name: '읽기 편한 정도',
  verdicts: { good: '잘 읽혀요', fair: '읽을 만해요', poor: '읽기 어려워요' },
  fixCount: (count) => `고칠 점 ${count}개`,
  axes: { size: '크기', color: '색', font: '글꼴', pace: '빠르기' },
  grades: { good: '좋아요', fair: '아쉬워요', poor: '어려워요' },
  show: '고칠 점 보기',
  hide: '접기',
};

/** Suggestions for qualities that aren't rated good. */
export const GUIDE_FIXES: Record<GuideAxis, string> = {
  size: '글자를 조금 더 키워 보세요',
  color: '글자 색을 바꾸거나 바탕을 깔아 보세요',
  font: '더 굵은 글꼴로 바꿔 보세요',
  pace: '말이 빨라요. 빠르기를 낮추거나 자막을 짧게 고쳐 보세요',
};

// ── Frame ───────────────────────────────────────────────────────────────────────────────────────────────

export const FRAME_TEXTS = {
  layouts: '구도',
  aspect: '비율',
  zoom: '확대',
  times: (zoom: number) => `${zoom.toFixed(2).replace(/\.?0+$/, '')}배`,
  place: '확대와 위치',
  across: '좌우',
  down: '위아래',
  stuck: '확대하면 옮길 수 있어요',
} as const;

export const LAYOUT_NAMES: Record<Layout, string> = {
  'blur-background': '흐린 배경',
  'original-fit': '원본',
  'square-title': '정사각형',
  'top-gradient': '꽉 차게',
  'bottom-info': '아래에 글',
};

// ── Transitions ─────────────────────────────────────────────────────────────────────────────────────────

export const TRANSITION_TEXTS = {
  title: '컷 사이',
  picker: '전환 고르기',
  none: '없음',
  length: '길이',
  lengths: { short: '짧게', normal: '보통', long: '길게' },
  sound: '소리',
  noSound: '소리 없음',
  everywhere: '모든 컷 사이에 넣기',
  everywhereSame: '모든 컷 사이가 같아요',
  applied: (count: number) => `컷 사이 ${count}곳에 넣었어요`,
  stands: '앞 컷 뒤에 남은 영상이 없어서 멈춘 장면으로 넘어가요',
} as const;

export const TRANSITION_NAMES: Record<CutTransition, string> = {
  fade: '어두워졌다',
  flash: '번쩍',
  zoom: '살짝 줌',
  dissolve: '겹치기',
  blur: '흐리기',
  pixel: '픽셀',
  'slide-left': '왼쪽으로',
  'slide-right': '오른쪽으로',
  'slide-up': '위로',
  'slide-down': '아래로',
  'wipe-left': '왼쪽 닦기',
  'wipe-right': '오른쪽 닦기',
  'wipe-up': '위로 닦기',
  'wipe-down': '아래로 닦기',
  circle: '동그라미',
  clock: '시계',
  'cross-zoom': '확 다가가기',
  flip: '뒤집기',
  'move-dissolve': '움직이며 겹치기',
};

/** How the two cuts at a boundary are related. */
export const BOUNDARY_TEXTS = {
  joined: '말이 그대로 이어져요',
  skipped: '중간을 잘라 낸 곳이에요',
  moved: '순서를 바꾼 곳이에요',
} as const;
