import type { SnapKind, StopReason } from '#editing/cuts/trim-drag.ts';

export const TIMELINE_TEXTS = {
  name: '타임라인',
  tools: '컷 도구',
  cuts: (count: number, length: string) => `컷 ${count}개 · ${length}`,
  ofSource: (length: string) => `/ 원본 ${length}`,
  restTip: '컷의 끝을 끌면 원본의 나머지가 나와요',
  preparing: (percent: number) => `장면 그림을 만들고 있어요 ${percent}%`,
  pauses: (count: number) => `쉬는 곳 ${count}개 줄이기`,
  zoom: '타임라인 크기',
  snap: '말에 맞춰 붙이기 (Shift를 누르면 잠깐 반대로)',
  sourceView: '원본 자리로 보기',
  caption: '자막',
  hidden: '숨긴 자막',
  captionBand: '타임라인을 키우면 자막이 한 줄씩 보여요',
  captionEdge: '끌거나 ←→로 자막 시간을 바꿔요. Shift와 함께 아주 조금씩',
  captionEdges: { start: '자막 앞쪽 끝', end: '자막 뒤쪽 끝' },
} as const;

export const LANE_TEXTS = {
  eye: (name: string) => `${name} 줄 보기`,
  hide: '이 줄 접기. 영상에는 그대로 나와요',
  show: '이 줄 펴기',
  cutsLocked: { off: '컷 잠그기', on: '컷 잠금 풀기' },
  layersLocked: { off: '요소 잠그기', on: '요소 잠금 풀기' },
} as const;

export const CUT_TEXTS = {
  oneCut: '컷이 둘 이상이어야 그 사이에 넣을 수 있어요',
  cut: (place: number, length: string) => `컷 ${place}, ${length}`,
  band: '타임라인을 키우면 컷이 하나씩 보여요',
  move: '끌어서 옮겨요 (Alt+←→)',
  pickToMove: '먼저 옮길 컷을 골라 주세요',
  unpickToCut: '컷을 자르려면 먼저 Esc를 눌러 고른 것을 풀어 주세요',
  splitInto: (count: number) => `컷 ${count}개로 나눴어요`,
  onePart: '이 컷에는 나눌 만한 곳이 없어요',
  start: '컷 앞쪽 끝',
  end: '컷 뒤쪽 끝',
  trimKeys: '←→로 말에 맞춰, Shift와 함께 아주 조금씩',
  speed: (speed: number) => `${speed}×`,
  repeat: '다시 나와요',
  coldOpen: '첫마디',
  focus: { top: '위 화면만', bottom: '아래 화면만' },
} as const;

/** Texts beside the pointer while an edge is dragged. */
export const TRIM_TEXTS: {
  snapped: Record<SnapKind, string>;
  stop: Record<StopReason, string>;
} = {
  snapped: {
    bookmark: '책갈피',
    'sentence-start': '말 시작',
    'sentence-end': '말 끝',
    cut: '다른 컷',
    word: '낱말',
  },
  stop: {
    'source-start': '영상의 처음이에요',
    'source-end': '영상의 끝이에요',
    min: '0.5초보다 짧게는 안 돼요',
    neighbor: '옆 컷과 만났어요',
  },
};

export const PAUSE_TEXTS = {
  all: '쉬는 곳',
  band: (seconds: string | null) => (seconds ? `쉬는 곳 ${seconds}초` : '소리가 나는 쉬는 곳'),
  on: '줄일 곳이에요. 누르면 그대로 둬요',
  off: '그대로 둘 곳이에요. 누르면 줄여요',
  loud: '쉬는 동안 소리가 나서 줄일 수 없어요',
} as const;
