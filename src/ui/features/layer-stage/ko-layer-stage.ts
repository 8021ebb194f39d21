import { MAX_LAYERS } from '#shared/project/project-types.ts';
import type { PasteRefusal } from './hand/paste-layer.ts';

export const HAND_TEXTS = {
  edge: '끌어서 나오는 때 바꾸기',
  corner: '끌어서 크기 바꾸기',
  copied: '요소를 복사했어요. 다른 클립에도 붙일 수 있어요',
} as const;

export const PASTE_TEXTS: Record<PasteRefusal, string> = {
  empty: '컷이 없는 클립에는 붙일 수 없어요',
  creditElsewhere: '출처 표시는 다른 작업에 붙일 수 없어요',
  hasCredit: '이 클립에는 이미 출처 표시가 있어요',
  full: `요소는 한 클립에 ${MAX_LAYERS}개까지 넣을 수 있어요`,
};
