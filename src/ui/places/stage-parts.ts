// What the stage and the timeline give to the parts that features bring.
import type { RefObject } from 'react';
import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import type { Clip } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import type { PlayheadState } from '#ui/editor/playhead.ts';
import type { LiveStage } from '#ui/features/stage/live-canvas.ts';
import type { StageScene } from '#ui/features/stage/live-stage.ts';
import type { GestureFacts } from '#ui/features/timeline/cut-gestures.ts';
import type { Scale } from '#ui/features/timeline/use-scale.ts';

/**
 * The film's own order. The stage draws the background, the video and the transition; painters paint over those, and all
 * texts lie above them, so that a mosaic never blurs a caption.
 */
export const PAINT_ORDER = { picture: 100, layers: 300, marks: 400 } as const;

/** Layers lie below the texts, or one that fills the frame would take every press. */
export const OVERLAY_ORDER = { video: 100, layers: 150, texts: 200, guides: 500 } as const;

export interface StageHost {
  /** Something has come that the stage was drawn without, such as a picture that was being loaded. */
  invalidate(): void;
}

/** The open clip as the film is made from it. */
export interface StageClip {
  /** Its cuts hold no caption lines: a long clip has too many to build for each picture. */
  payload: RenderPayload;
  map: StageTimeMap;
  /** The core's last answer about it; it may be older than the payload. */
  captions: StageCaptions | null;
}

export interface PaintedMoment extends StageClip {
  scene: StageScene;
  spanIndex: number;
  sourceSeconds: SourceSeconds;
  joinedSeconds: JoinedSeconds;
  playing: boolean;
}

/** Lives as long as the stage. It is called only when the picture or the clip has changed, or after `invalidate`. */
export interface Painter {
  /** Changes the source's picture before it is framed. The answer may be a smaller canvas of the same shape. */
  picture?(picture: CanvasImageSource, moment: PaintedMoment): CanvasImageSource;
  /** Paints on the picture of one cut, which a transition moves away with all that is on it. */
  paintCut?(target: CanvasRenderingContext2D, moment: PaintedMoment): void;
  /** The canvas is the film's frame, at the size in which it is shown. */
  paint?(target: CanvasRenderingContext2D, moment: PaintedMoment): void;
  /** The same, over the texts and the fades. That canvas is shown only while somebody asks for it. */
  paintOnTop?(target: () => CanvasRenderingContext2D, moment: PaintedMoment): void;
  end?(): void;
}

/** Something that is heard beside the source. It lives as long as the stage. */
export interface StageSound {
  /** After every change of the clip or the playhead: some twenty times a second while it plays. */
  follow(clip: StageClip, head: PlayheadState): void;
  end(): void;
}

export interface OverlayProps {
  live: LiveStage;
}

/** A lane fills its row of the track. A press that it doesn't stop moves the playhead. */
export interface LaneProps {
  /** Another one only when its cuts have changed. A lane reads what else it shows with `useEditor`. */
  clip: Clip;
  axis: TimelineAxis;
  scale: Scale;
  /** Always the latest, for handlers that are made once. */
  facts: RefObject<GestureFacts>;
}
