import type { PanelTab } from '../state/editor-store.ts';

export const PANEL_NAMES: Record<PanelTab, string> = {
  script: '대본',
  title: '제목',
  caption: '자막',
  layout: '화면',
  speed: '속도',
};
