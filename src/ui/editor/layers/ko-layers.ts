import type { LayerActionId, LayerBlock } from './layer-actions.ts';

export const LAYER_ACTION_NAMES: Record<LayerActionId, string> = {
  front: '앞으로',
  back: '뒤로',
  centerX: '가로 가운데',
  centerY: '세로 가운데',
  fit: '화면에 맞추기',
  fill: '꽉 채우기',
  flip: '좌우 뒤집기',
  home: '처음 자리로',
  whole: '처음부터 끝까지',
  allClips: '모든 클립에',
};

export const LAYER_BLOCK_TEXTS: Record<LayerBlock, string> = {
  locked: '요소가 잠겨 있어요',
  frontmost: '겹치는 것 가운데 맨 앞이에요',
  backmost: '겹치는 것 가운데 맨 뒤예요',
  filled: '화면을 꽉 채우고 있어요',
  centered: '이미 가운데에 있어요',
  fitted: '이미 화면에 맞아요',
  'at-home': '이미 처음 자리에 있어요',
  'empty-clip': '컷을 먼저 넣어 주세요',
  'no-room': '더 넣을 수 있는 클립이 없어요',
};

export const spreadText = (spread: number, replaced: number, skipped: number) =>
  spread === 0
    ? LAYER_BLOCK_TEXTS['no-room']
    : `클립 ${spread}개에 넣었어요${replaced > 0 ? ` · ${replaced}개에서는 있던 요소를 바꿨어요` : ''}${skipped > 0 ? ` · ${skipped}개는 건너뛰었어요` : ''}`;
