// What the stage and the timeline pass to the parts that features add.
import type { RefObject } from 'react';
import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import type { Clip } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import type { PlayheadState } from '#ui/editor/playing/playhead.ts';
import type { LiveStage } from '#ui/features/stage/picture/live-stage.ts';
import type { StageScene } from '#ui/features/stage/picture/stage-plan.ts';
import type { GestureFacts } from '#ui/features/timeline/cuts/cut-gestures.ts';
import type { Scale } from '#ui/features/timeline/scale/use-scale.ts';

/**
 * The drawing order of the exported video. The stage draws the background, the video and the transition. Painters draw
 * over those, and texts come last, so that a mosaic never blurs a caption.
 */
export const PAINT_ORDER = { picture: 100, layers: 300, marks: 400 } as const;

/** Layers lie below the texts, because a layer that fills the frame would otherwise catch every press. */
export const OVERLAY_ORDER = { video: 100, layers: 150, texts: 200, cards: 400, guides: 500 } as const;

export interface StageHost {
  /** Asks for a redraw, for example after a picture has loaded. */
  invalidate(): void;
}

/** The open clip with the data that the export uses. */
export interface StageClip {
  /** The cuts contain no caption lines: a long clip has too many to build for each picture. */
  payload: RenderPayload;
  map: StageTimeMap;
  /** The core's latest caption layout, which may be older than the payload. */
  captions: StageCaptions | null;
}

export interface PaintedMoment extends StageClip {
  scene: StageScene;
  spanIndex: number;
  sourceSeconds: SourceSeconds;
  joinedSeconds: JoinedSeconds;
  playing: boolean;
}

/**
 * Draws on the stage for as long as the stage exists. It is called only when the picture or the clip has changed, or
 * after `invalidate`.
 */
export interface Painter {
  /** Changes the source picture before it is framed. The result may be a smaller canvas of the same shape. */
  picture?(picture: CanvasImageSource, moment: PaintedMoment): CanvasImageSource;
  /** Draws on the picture of one cut. A transition moves the drawing together with the cut. */
  paintCut?(target: CanvasRenderingContext2D, moment: PaintedMoment): void;
  paint?(target: CanvasRenderingContext2D, moment: PaintedMoment): void;
  /** Draws over the texts and fades. The extra canvas is shown only while a painter requests it. */
  paintOnTop?(target: () => CanvasRenderingContext2D, moment: PaintedMoment): void;
  end?(): void;
}

/** Sound that plays in addition to the source, for as long as the stage exists. */
export interface StageSound {
  /** Called after every change of the clip or the playhead, about twenty times a second during playback. */
  follow(clip: StageClip, head: PlayheadState): void;
  end(): void;
}

export interface OverlayProps {
  live: LiveStage;
}

/** A lane fills its row of the timeline. Presses that the lane doesn't stop move the playhead. */
export interface LaneProps {
  /** A new object only when the clip's cuts have changed. A lane reads everything else with `useEditor`. */
  clip: Clip;
  axis: TimelineAxis;
  scale: Scale;
  /** Always holds the latest values, for event handlers that are created once. */
  facts: RefObject<GestureFacts>;
}
