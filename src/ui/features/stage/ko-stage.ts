import { MAX_LAYERS } from '#shared/project/project-types.ts';
import type { CaptionAddBlock } from './texts/caption-spot.ts';

export const STAGE_TEXTS = {
  file: (length: string) => `만든 영상 ${length}`,
  fileTip: '표지와 끝 화면, 앞뒤 영상까지 더한 길이예요',
  editTitle: '제목 고치기',
  editCaption: '자막 고치기',
  hideCaption: '자막 숨기기',
  captionLook: '자막 모양 바꾸기',
  removeTitle: '제목 지우기',
  tools: '요소 도구',
  lock: '요소 잠그기',
  addCaption: '자막 넣기',
  newCaption: '새 자막',
  typeCaption: '자막을 적고 Enter',
  frame: '영상 위치',
  frameKeys: '끌거나 화살표 키로 옮기고, + - 키로 키워요',
  placed: '영상 상자',
  placedKeys: '끌거나 화살표 키로 옮기고, 모서리를 끌어 크기를 바꿔요',
  cells: { top: '위 화면', bottom: '아래 화면' },
  split: '끌어서 위아래 비율 바꾸기',
  guestFailed: '미리보기에 빠진 것이 있어요. 만든 영상에서 확인해 주세요',
  snapped: { face: '얼굴에 맞췄어요', center: '가운데에 맞췄어요' },
  zoomFirst: '먼저 영상을 키우면 옮길 수 있어요',
  corner: '끌어서 크기 바꾸기',
  opening: '화면을 불러오는 중',
  gone: '원본 영상을 읽을 수 없어요. 파일이 그 자리에 있는지 봐 주세요.',
} as const;

/** Messages on what the film lacks or how it differs, by the render's warning code. */
export const WARNING_TEXTS: Readonly<Record<string, string>> = {
  'captions-cut': '자막이 너무 많아 뒤쪽 자막은 빠져요. 자막을 합치거나 영상을 나눠 주세요.',
  'layer-unavailable': '파일을 읽을 수 없는 이미지나 영상 요소는 빠져요.',
  'layer-limit': `요소는 ${MAX_LAYERS}개까지만 들어가고 나머지는 빠져요.`,
  'person-mask-missing': '인물을 찾아 두지 않은 컷은 배경이 그대로 나와요.',
  'music-removal-missing': '음악을 아직 빼지 않아서 원래 소리가 들어갔어요.',
  'letters-missing': '글꼴에 없는 글자가 있어요. 영상에서 네모나 다른 모양으로 나올 수 있어요.',
  'background-unavailable': '배경 이미지를 읽을 수 없어서 빠졌어요.',
  'segment-layout-unavailable': '이 클립에 맞지 않는 컷 구도는 클립의 구도로 나와요.',
  'angle-unavailable': '다른 카메라의 영상 파일이 없어서 그 컷은 원본 화면으로 나와요.',
  'font-unavailable': '고른 글꼴이 이 컴퓨터에 없어서 다른 글꼴로 나와요. 글꼴을 다시 골라 주세요.',
  'angle-out-of-range': '다른 카메라가 찍지 않은 곳은 원본 화면으로 나와요.',
  'move-tail-fallback': '일부 「움직이며 겹치기」는 멈춘 화면으로 겹쳐요.',
  'intro-video-unavailable': '앞 영상을 읽을 수 없어서 빠졌어요.',
  'outro-video-unavailable': '뒤 영상을 읽을 수 없어서 빠졌어요.',
  'thumbnail-unavailable': '썸네일 이미지를 읽을 수 없어서 빠졌어요.',
  'brand-mark-unavailable': '로고를 읽을 수 없어서 빠졌어요.',
  'film-held': '같은 이름의 파일을 바꿀 수 없어서 새 이름으로 저장했어요.',
};

/** Returns an empty text when nothing is missing. */
export const warned = (codes: readonly string[] = []) =>
  codes.flatMap((code) => WARNING_TEXTS[code] ?? []).join(' ');

export const CAPTION_BLOCK_TEXTS: Record<CaptionAddBlock, string> = {
  hidden: '여기에는 숨긴 자막이 있어요. 대본에서 다시 보이게 할 수 있어요',
  full: '직접 넣은 자막이 200개라 더 넣을 수 없어요',
  narrow: '앞뒤 자막 사이가 너무 짧아요',
};

export const NO_CAPTION_SPOT = {
  playing: '재생을 멈추면 넣을 수 있어요',
  taken: '여기에는 이미 자막이 있어요',
  off: '자막이 꺼져 있어요. 자막 탭에서 켜 주세요',
} as const;

export const speedText = (speed: number): string => `${speed}배`;
