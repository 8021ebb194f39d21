/*
 * Declares the view controls as data. Where a control has a `why`, it returns null while the
 * control can be used and otherwise the text that explains why not, and `reads` lists the store
 * that this answer depends on.
 */
import type { Control } from '#ui/places/feature.ts';
import { VIEW_TEXTS } from './ko-view.ts';
import { MAX_STAGE_ZOOM, stageZoom } from './stage-zoom.ts';

export const VIEW_CONTROLS: readonly Control[] = [
  {
    id: 'stageZoomIn',
    order: 440,
    name: '화면 크게 보기',
    group: 'view',
    aliases: ['확대', 'zoom'],
    keys: ['⌘+', '⌘='],
    // Zooming clamps to this same maximum, so the comparison turns false exactly at the last step.
    why: () => (stageZoom.get().zoom < MAX_STAGE_ZOOM ? null : VIEW_TEXTS.largest),
    reads: [stageZoom],
  },
  {
    id: 'stageZoomOut',
    order: 441,
    name: '화면 작게 보기',
    group: 'view',
    aliases: ['축소', 'zoom'],
    keys: ['⌘-'],
    why: () => (stageZoom.get().zoom > 1 ? null : VIEW_TEXTS.whole),
    reads: [stageZoom],
  },
  { id: 'stageZoomFit', order: 442, name: '화면에 맞춰 보기', group: 'view', keys: ['⌘0'] },
  {
    id: 'stageGuides',
    order: 450,
    name: '올렸을 때 모습',
    group: 'view',
    aliases: ['안내선', '가려지는 곳', '유튜브', '인스타그램', '틱톡', 'guide'],
  },
];
