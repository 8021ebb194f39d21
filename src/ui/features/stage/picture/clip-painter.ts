// Draws the picture of the open clip: the cut as it is framed, what features paint on it, and the transition into it.
import { transitionAt } from '#editing/cuts/cut-transitions.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { Size } from '#shared/render/render-types.ts';
import { isFreezeTransition, isMoveTransition } from '#timing/segment-transitions.ts';
import type { Playhead } from '#ui/editor/playing/playhead.ts';
import type { PaintedMoment } from '#ui/places/stage-parts.ts';
import type { createOtherPictures, PlayerMoment } from '../beside/other-pictures.ts';
import { createSurface, fitSurface, type PlanPainter, type Surface } from './draw-plan.ts';
import { drawTransition } from './draw-transition.ts';
import type { StageDocuments } from './stage-document.ts';
import type { StageGuests } from './stage-guests.ts';
import {
  filmSecond,
  type StageScene,
  type StageTransitionCut,
  stageSceneAt,
  startOfFrame,
} from './stage-plan.ts';
import type { StagePlayer } from './stage-player.ts';

/** A picture of the source, from the page's video element or from the core. */
export type Picture = HTMLVideoElement | ImageBitmap;

const sizeOf = (picture: Picture): Size =>
  'videoWidth' in picture
    ? { width: picture.videoWidth, height: picture.videoHeight }
    : { width: picture.width, height: picture.height };

interface PainterParts {
  canvas: HTMLCanvasElement;
  /** Lies above the texts. */
  top: HTMLCanvasElement;
  head: Playhead;
  documents: StageDocuments;
  player: StagePlayer;
  others: ReturnType<typeof createOtherPictures>;
  guests: StageGuests;
  painter: PlanPainter;
  /** Whether a video element plays the source, and not a second camera. */
  isSource(video: HTMLVideoElement): boolean;
  onScene(scene: StageScene): void;
}

export function createClipPainter(parts: PainterParts) {
  const { canvas, top, head, documents, player, others, guests, painter, isSource, onScene } = parts;
  const scratch = createSurface();
  /** The last picture of the previous cut. */
  const old = createSurface();
  let oldSpan = -1;
  /** The previous cut as it continues, and the span for which it was drawn. */
  const tail = createSurface();
  let tailUse = { index: -1, isUsed: false };
  let cuts: readonly StageTransitionCut[] = [];
  /** Cached by span: those of the source, and those of a second camera. */
  let scenes: (StageScene | undefined)[] = [];
  /** The last position of a moving crop. A paused stage keeps showing the same. */
  let glided: { of: StageScene; seconds: SourceSeconds; scene: StageScene } | undefined;

  const playerMoment = (): PlayerMoment => ({
    index: player.spanIndex(),
    time: player.time(),
    pace: head.get().playing ? player.element().playbackRate : undefined,
  });

  function sceneAt(index: number, picture: Picture, time: SourceSeconds): StageScene | null {
    const { payload, map } = documents.get();
    if (!payload || !map?.spans[index]) return null;
    const otherCamera = picture instanceof HTMLVideoElement && !isSource(picture);
    const place = 2 * index + Number(otherCamera);
    scenes[place] ??= stageSceneAt(payload, map, index, sizeOf(picture), canvas, otherCamera);
    const of = scenes[place];
    if (!of.faceFraming?.path) return of;
    const span = map.spans[index];
    const seconds = startOfFrame(span, time) - span.sourceStart;
    if (glided?.of !== of || glided.seconds !== seconds)
      glided = {
        of,
        seconds,
        scene: stageSceneAt(payload, map, index, of.natural, canvas, otherCamera, seconds),
      };
    return glided.scene;
  }

  /** Draws a picture of the source as its cut frames it. Returns null when the clip has no such cut. */
  function drawCut(
    surface: Surface,
    picture: Picture,
    spanIndex: number,
    sourceSeconds: SourceSeconds,
  ): PaintedMoment | null {
    const { payload, map, captions } = documents.get();
    const scene = sceneAt(spanIndex, picture, sourceSeconds);
    if (!payload || !map || !scene) return null;
    const joinedSeconds = filmSecond(map.spans[spanIndex]!, sourceSeconds);
    const { playing } = head.get();
    const moment = { payload, map, captions, scene, spanIndex, sourceSeconds, joinedSeconds, playing };
    painter.draw(surface, guests.picture(picture, moment), scene);
    guests.paint('paintCut', surface, moment);
    return moment;
  }

  /** Returns the last picture of the previous cut. A paused stage has to load it first. */
  function oldPicture(index: number): HTMLCanvasElement | null {
    if (oldSpan === index - 1) return old.canvas;
    const isCamera = others.hasCamera(index - 1);
    const video = (isCamera ? others : player).lastPictureOf(index - 1);
    if (!video) return null;
    const offset = isCamera ? cuts[index - 1]!.angle!.offset : 0;
    fitSurface(old, canvas.width, canvas.height);
    if (!drawCut(old, video, index - 1, video.currentTime - offset)) return null;
    oldSpan = index - 1;
    return old.canvas;
  }

  /**
   * If the continuation isn't ready at the first frame during playback, it is left out, because it would appear with a
   * jump.
   */
  function tailPicture(video: HTMLVideoElement | null, index: number): HTMLCanvasElement | null {
    if (tailUse.index !== index || (video && !head.get().playing))
      tailUse = { index, isUsed: video !== null };
    if (!tailUse.isUsed) return null;
    fitSurface(tail, canvas.width, canvas.height);
    if (video) drawCut(tail, video, index - 1, video.currentTime);
    return tail.canvas;
  }

  return {
    /** Forgets everything that was drawn for an earlier state of the clip. */
    renew() {
      scenes = [];
      oldSpan = -1;
      tailUse = { index: -1, isUsed: false };
    },
    /** The stage or its video has got another size. */
    resize() {
      scenes = [];
    },
    show(next: readonly StageTransitionCut[]) {
      cuts = next;
    },
    /** Keeps the last picture of a cut for the transition into the next one. */
    keepEnding(next: number, source: Picture | null) {
      if (!isFreezeTransition(cuts[next]?.transitionIn)) return;
      // The canvas still contains the ending cut, but with layers painted over it, so the cut is drawn again.
      fitSurface(old, canvas.width, canvas.height);
      const picture = guests.hasPainters && (others.syncAngleVideos(playerMoment()) ?? source);
      if (!picture || !drawCut(old, picture, player.spanIndex(), player.time())) old.drawImage(canvas, 0, 0);
      oldSpan = next - 1;
    },
    draw(target: Surface, source: Picture, index: number) {
      const cut = cuts[index];
      const now = playerMoment();
      const moment = cut && drawCut(target, others.syncAngleVideos(now) ?? source, index, now.time);
      if (!moment) return;
      const state = transitionAt(cuts, index, startOfFrame(cut, now.time), moment.map.playbackSpeed);
      const isMoving = isMoveTransition(state?.kind);
      const tailVideo = others.moveTailVideo(now, isMoving);
      if (!isMoving) tailUse.index = -1;
      if (state) {
        const moving = isMoving ? tailPicture(tailVideo, index) : null;
        const before = moving ?? (isFreezeTransition(state.kind) ? oldPicture(index) : null);
        drawTransition(target, before, state, scratch);
      }
      guests.paint('paint', target, moment);
      guests.paintOnTop(top, canvas, moment);
      // React components use this value, so it must not change with every frame of a moving crop.
      onScene(moment.playing && moment.scene === glided?.scene ? glided.of : moment.scene);
    },
  };
}
