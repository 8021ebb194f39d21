/*
 * Declares what the timeline adds to the editor: two lanes, whose views are loaded by dynamic
 * import when asked for, and the controls for cuts, view and zoom. The zoom and fit controls carry
 * no action here; the mounted timeline provides it.
 */
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { Feature } from '#ui/places/feature.ts';
import { CUT_CONTROLS } from './cuts/cut-controls.ts';
import { TIMELINE_CONTROLS } from './timeline-controls.ts';

export const feature: Feature = {
  lanes: [
    {
      id: 'cuts',
      order: 100,
      name: '영상',
      height: 92,
      lock: 'cutsLocked',
      view: async () => (await import('./cuts/cut-lane.tsx')).CutLane,
    },
    {
      id: 'captions',
      order: 200,
      name: '자막',
      height: 26,
      grip: async () => (await import('./cues/cue-tool.tsx')).CueTool,
      view: async () => (await import('./captions/caption-lane.tsx')).CaptionLane,
    },
  ],
  controls: [
    ...CUT_CONTROLS,
    ...TIMELINE_CONTROLS,
    { id: 'zoomIn', order: 400, name: '타임라인 크게', group: 'view', keys: ['+', '='], repeats: true },
    { id: 'zoomOut', order: 401, name: '타임라인 작게', group: 'view', keys: ['-'], repeats: true },
    {
      id: 'fitClip',
      order: 410,
      name: '타임라인 한눈에',
      group: 'view',
      aliases: ['맞추기', '전체', 'fit'],
      keys: ['⇧Z'],
      // With no clip open, or no cuts in it, there is nothing to fit.
      why: ({ clip }) => (clip?.segments.length ? null : OFF_TEXTS.noCuts),
    },
  ],
};
