// Texts of the editor's frame: names of panels and controls, why they are off, and what happens to a film.
import type { PanelTab } from '../state/editor-store.ts';
import type { Control } from '../state/palette.ts';

/**
 * The record type demands a name for each `PanelTab`, so a new tab without one fails to compile.
 */
export const PANEL_NAMES: Record<PanelTab, string> = {
  script: '대본',
  title: '제목',
  caption: '자막',
  layout: '화면',
  speed: '속도',
};

/**
 * Other words for the same tabs, in Korean and English. A tab without any would still need an
 * empty list here.
 */
export const TAB_ALIASES: Record<PanelTab, readonly string[]> = {
  script: ['글', '말', '대사', 'script'],
  title: ['타이틀', '문구', 'title'],
  caption: ['글자', '서브타이틀', 'caption', 'subtitle'],
  layout: ['구도', '확대', '배경', '레이아웃', 'layout', 'zoom'],
  speed: ['빠르기', '배속', 'speed'],
};

/**
 * `stop` is added to the keys so that playing and stopping can carry different names. It has no
 * entry among the aliases; its word is listed under `play` there.
 */
export const CONTROL_NAMES: Record<Control | 'stop', string> = {
  play: '재생',
  stop: '멈추기',
  skipBack: '1초 뒤로',
  skipOn: '1초 앞으로',
  splitCut: '나누기',
  trimBefore: '앞 자르기',
  trimAfter: '뒤 자르기',
  removePick: '지우기',
  undo: '되돌리기',
  redo: '다시 하기',
  zoomIn: '타임라인 크게',
  zoomOut: '타임라인 작게',
  fitClip: '타임라인 한눈에',
  exportOne: '영상 만들기',
};

/**
 * Partial: `skipBack`, `skipOn`, `zoomIn` and `zoomOut` have no entry, so a reader must expect
 * undefined. Words may repeat, as `trim` does for both trimming controls.
 */
export const CONTROL_ALIASES: Partial<Record<Control, readonly string[]>> = {
  play: ['멈추기', '정지', '보기', 'play', 'pause'],
  splitCut: ['자르기', '컷', '쪼개기', 'split', 'cut'],
  trimBefore: ['앞부분 지우기', 'trim'],
  trimAfter: ['뒷부분 지우기', 'trim'],
  removePick: ['삭제', 'delete'],
  undo: ['취소', 'undo'],
  redo: ['redo'],
  fitClip: ['맞추기', '전체', 'fit'],
  exportOne: ['내보내기', '저장', '완성', 'export', 'mp4'],
};

/** Why a control can't be used now. */
export const OFF_TEXTS = {
  cutsLocked: '컷이 잠겨 있어요. 타임라인에서 자물쇠를 풀어 주세요',
  layersLocked: '요소가 잠겨 있어요. 타임라인에서 자물쇠를 풀어 주세요',
  noPlayback: '재생할 컷이 없어요',
  noCuts: '컷이 없어요',
  noUndo: '되돌릴 것이 없어요',
  noRedo: '다시 할 것이 없어요',
  busy: '지금 영상을 만들고 있어요',
  noSource: '원본 영상이 없어요',
  nothingPicked: '먼저 지울 것을 골라 주세요',
  lastCut: '하나 남은 컷은 지울 수 없어요',
} as const;
