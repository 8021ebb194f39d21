import type { TextPresetLook } from '#editing/layers/text-styles.ts';
import type { BlendMode } from '#shared/project/layers/blend-modes.ts';
import {
  type BrandPlacement,
  type ImageLayer,
  MAX_LAYERS,
  MAX_RANK_ITEMS,
  type TextLayer,
} from '#shared/project/project-types.ts';

export const ELEMENT_TEXTS = {
  add: '넣기',
  list: '이 클립의 요소',
  none: '아직 없어요. 위에서 고르면 지금 보는 장면에 들어가요.',
  back: '요소 목록으로',
  listShort: '목록',
  remove: '요소 지우기',
  removed: '요소를 지웠어요',
  full: `요소는 한 클립에 ${MAX_LAYERS}개까지 넣을 수 있어요`,
  leftOut: '영상에서 빠져요',
  whole: '전체',
  time: '시간',
  from: '시작',
  to: '끝',
  wholeOn: '다시 누르면 원래 길이로 돌아가요',
  size: '크기',
  opacity: '진하기',
  width: '너비',
  height: '높이',
  strength: '세기',
  dragHint: '자리와 크기는 화면에서 끌어서도 바꿀 수 있어요.',
  motion: '움직임',
  round: '동그랗게',
  start: '시작 위치',
  silent: '얹은 영상의 소리는 들어가지 않아요.',
  strip: '화면 비율에 맞게 위아래 자르기',
  cropped: '이미지의 위아래를 잘랐어요',
  cropFailed: '이미지를 자르지 못했어요. 다른 이미지로 해 보세요',
  gone: '그 요소는 이제 없어요',
  added: '클립에 넣었어요',
  show: '보기',
  covered: '영상에 박힌 자막을 가렸어요',
  noSubtitles: '영상에 박힌 자막이 없어서 아래쪽을 가렸어요. 끌어서 맞춰 주세요',
  noBand: '자막 자리를 찾지 못해 아래쪽을 가렸어요. 끌어서 맞춰 주세요',
} as const;

export const RANK_TEXTS = {
  items: '순위 항목',
  placeholder: '한 줄에 하나',
  hint: '「사과: 42」처럼 적으면 막대가 숫자만큼 길어져요.',
  tooMany: `${MAX_RANK_ITEMS}개까지만 나와요.`,
  tooHigh: (rows: number) => `이 화면 비율에는 ${rows}줄까지만 들어가요.`,
  color: '막대 색',
  samples: ['첫 번째', '두 번째', '세 번째'],
} as const;

export const TEXT_TEXTS = {
  sample: '글자를 적어요',
  field: '넣을 글자',
  put: '글자 넣기',
  words: '글자 내용',
  presets: '모양 골라 넣기',
  chip: '가나다',
  mine: '내 글자 스타일',
  noneSaved: '마음에 드는 글자를 스타일로 저장하면 여기에 모여요.',
  noneFound: '그런 이름의 스타일이 없어요.',
  search: '스타일 찾기',
  name: '이 모양의 이름',
  save: '저장',
  saved: '글자 스타일을 저장했어요',
  failed: '글자 스타일을 바꾸지 못했어요. 다시 해 주세요',
  forget: (name: string) => `${name} 스타일 지우기`,
  font: '글꼴',
  unify: '모든 글자에 이 글꼴 쓰기',
  unified: (count: number) => `글자 ${count}개의 글꼴을 맞췄어요`,
  color: '글자 색',
  shape: '모양',
  bold: '굵게',
  italic: '기울이기',
  center: '가운데 맞춤',
  entrance: '나타나기',
  box: '바탕',
  outline: '테두리',
  shadow: '그림자',
  colorOf: (part: string) => `${part} 색`,
  outlineWidth: '두께',
  shadowDepth: '거리',
  boxed: '바탕과 같이 쓸 수 없어요',
  brand: '채널 이름',
  spot: '자리',
} as const;

export const PRESET_NAMES: Record<TextPresetLook, string> = {
  variety: '예능',
  hook: '시선 끌기',
  friendly: '다정하게',
  info: '정보',
  cinematic: '영화처럼',
};

export const ENTRANCE_NAMES: Record<NonNullable<TextLayer['anim']> | 'none', string> = {
  none: '바로',
  fade: '스르르',
  'slide-up': '아래에서',
  'slide-left': '옆에서',
  typing: '한 글자씩',
};

export const IMAGE_MOTION_NAMES: Record<NonNullable<ImageLayer['anim']> | 'none', string> = {
  none: '없음',
  bounce: '통통',
  float: '둥실둥실',
  shake: '부르르',
  pulse: '커졌다 작아졌다',
  heartbeat: '두근두근',
  pop: '톡 나타나기',
  spin: '빙글빙글',
  wiggle: '까딱까딱',
};

export const SPOT_NAMES: Partial<Record<BrandPlacement | 'none', string>> = {
  none: '내가 놓은 곳',
  'top-left': '왼쪽 위',
  'top-center': '가운데 위',
  'top-right': '오른쪽 위',
  'bottom-left': '왼쪽 아래',
  'bottom-center': '가운데 아래',
};

export const BLEND_NAMES: Record<BlendMode | 'none', string> = {
  none: '그대로 얹기',
  screen: '밝게 비추기',
  multiply: '어둡게 물들이기',
  overlay: '대비 살려 겹치기',
  lighten: '밝은 쪽만',
  darken: '어두운 쪽만',
  addition: '빛 더하기',
  difference: '색 뒤집기',
  exclusion: '은은하게 뒤집기',
  dodge: '눈부시게',
  burn: '짙게 태우기',
  hardlight: '강한 조명',
};

export const EFFECT_TEXTS = {
  color: '색',
  blend: '섞기',
  rate: '빠르기',
  loop: '되풀이',
  runsOut: (seconds: number) => `이 효과는 ${seconds}초쯤 뒤에 그쳐요. 더 길게 쓰려면 하나 더 넣어 주세요.`,
} as const;
