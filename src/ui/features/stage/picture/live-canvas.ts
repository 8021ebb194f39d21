// Draws the open clip as it will be exported: the picture on one canvas, and all texts on another above it. This runs
// outside React, and draws only when something has changed.

import type { QxDesktop } from '#bridge/contract.ts';
import { transitionAt } from '#editing/cuts/cut-transitions.ts';
import type { JoinedSeconds, PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { CaptionRect } from '#subtitles/stage/stage-text-rects.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { isFreezeTransition, isMoveTransition } from '#timing/segment-transitions.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { playedPlate } from '#ui/editor/playing/played-plate.ts';
import type { Playhead } from '#ui/editor/playing/playhead.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { createCoreStills } from '#ui/kit/films/core-stills.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import type { PaintedMoment } from '#ui/places/stage-parts.ts';
import { createOtherPictures, type PlayerMoment } from '../beside/other-pictures.ts';
import { sourceLevels } from '../beside/source-levels.ts';
import { stageVoice } from '../beside/volume-mix.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import type { AssSurface } from '../texts/ass-surface.ts';
import { createBlendSurfaces } from '../texts/blend-surfaces.ts';
import { followFonts } from '../texts/follow-fonts.ts';
import { renewStageFonts, stageTexts } from '../texts/text-surface.ts';
import { createBlackCheck } from './black-copies.ts';
import { createPlanPainter, createSurface, fitSurface, type Surface } from './draw-plan.ts';
import { drawTransition } from './draw-transition.ts';
import { createHeldPicture } from './held-picture.ts';
import {
  filmSecond,
  filmSize,
  type StageFades,
  type StageScene,
  type StageTransitionCut,
  stageFades,
  stageSceneAt,
  stageTransitionCuts,
  startOfFrame,
  veilAt,
} from './live-stage.ts';
import { startStageDiagnostics } from './stage-diagnostics.ts';
import { createStageDocuments, documentSecond, drawnCaptions, type StageDocument } from './stage-document.ts';
import { createStageGuests } from './stage-guests.ts';
import { createStagePlayer, type PlayedClip } from './stage-player.ts';

const STILL_PIXELS = 1280;
/** Shorter waits for a picture need no sign. */
const LATE_MS = 300;

/** A picture of the source, from the page's video element or from the core. */
type Picture = HTMLVideoElement | ImageBitmap;

const sizeOf = (picture: Picture): Size =>
  'videoWidth' in picture
    ? { width: picture.videoWidth, height: picture.videoHeight }
    : { width: picture.width, height: picture.height };

interface StageView {
  document: StageDocument;
  /**
   * "live": the video plays. "still": the page can't play it, so the core provides stills. "gone": the file is missing.
   */
  picture: 'opening' | 'live' | 'still' | 'gone';
  /** The caption on the stage while it is paused. */
  caption: CaptionRect | null;
  /** The subtitle document's time while the stage is paused. */
  second: JoinedSeconds | null;
  /** The picture of the playhead is still loading, and an earlier one is shown. */
  isLate: boolean;
  /** How the current cut is drawn; null until its picture has loaded. */
  scene: StageScene | null;
}

export interface LiveStage extends Readable<StageView> {
  /** Returns the canvas with the texts, to be read with `drawImage`; null until the fonts have loaded. */
  texts(): HTMLCanvasElement | null;
  /** Hides the texts while a still replaces them. */
  coverTexts(isCovered: boolean): void;
  end(): void;
}

interface LiveStageOptions {
  editor: Editor;
  head: Playhead;
  stage: () => QxDesktop['shorts']['stage'] | undefined;
  canvas: HTMLCanvasElement;
  blendPlace: HTMLElement;
  textPlace: HTMLElement;
  /** Covers the whole picture during fades. */
  veil: HTMLElement;
  top: HTMLCanvasElement;
  report: (message: string) => unknown;
}

export function createLiveStage(options: LiveStageOptions): LiveStage {
  const { editor, head, stage, canvas, textPlace, veil } = options;
  const target = canvas.getContext('2d', { alpha: false })!;
  const scratch = createSurface();
  /** The last picture of the previous cut. */
  const old = createSurface();
  let oldSpan = -1;
  /** The previous cut as it continues, and the span for which it was drawn. */
  const tail = createSurface();
  let tailUse = { index: -1, isUsed: false };

  const documents = createStageDocuments(editor, stage);
  const view = createStore<StageView>({
    document: documents.get(),
    picture: 'opening',
    caption: null,
    second: null,
    isLate: false,
    scene: null,
  });

  let played: PlayedClip | null = null;
  let film: Size = { width: 1080, height: 1920 };
  /** Cached by span: those of the source, followed by those of a second camera. */
  let scenes: (StageScene | undefined)[] = [];
  let cuts: StageTransitionCut[] = [];
  let fades: StageFades = { in: null, out: null };
  let texts: AssSurface | null = null;
  let still: ImageBitmap | null = null;
  let veiled = 0;
  let openFile = '';
  /** The source, or the copy that is played instead of it. */
  let playedFile = '';
  let playsOnceOpen = false;
  /** The video's pictures can't be drawn, although the page plays it. */
  let isBlack = false;
  let isEnded = false;
  let request = 0;
  /** Something other than the video has changed. */
  let isStale = true;
  /** The canvas is empty, so its next picture can't wait for its texts. */
  let isBlank = true;
  const held = createHeldPicture(target);

  const invalidate = () => {
    isStale = true;
    if (!request && !isEnded) request = requestAnimationFrame(drawFrame);
  };
  const painter = createPlanPainter(invalidate);
  const others = createOtherPictures(invalidate);
  const blends = createBlendSurfaces(options.blendPlace, stage, invalidate);
  const guests = createStageGuests({
    invalidate,
    onSound: () => followSounds(),
    onFailure: () => editor.say(STAGE_TEXTS.guestFailed, { tone: 'fail' }),
  });
  const followSounds = () => {
    const { payload, map, captions } = view.get().document;
    if (payload && map) guests.follow({ payload, map, captions }, head.get());
  };
  const player = createStagePlayer({
    head,
    played() {
      settle();
      return played;
    },
    onPicture: invalidate,
    onCut(next) {
      if (!isFreezeTransition(cuts[next]?.transitionIn)) return;
      // The canvas still contains the ending cut, but with layers painted over it, so the cut is drawn again.
      fitSurface(old, canvas.width, canvas.height);
      const picture = guests.hasPainters && (others.syncAngleVideos(playerMoment()) ?? pictureNow() ?? still);
      if (!picture || !drawCut(old, picture, player.spanIndex(), player.time())) old.drawImage(canvas, 0, 0);
      oldSpan = next - 1;
    },
    onOpen(hasPicture) {
      view.set({ picture: hasPicture && !isBlack ? 'live' : 'still' });
      // Playback must start only after the player has moved to its position.
      if (playsOnceOpen) queueMicrotask(head.play);
      playsOnceOpen = false;
      scenes = [];
      invalidate();
    },
  });

  const pictureNow = () => (isBlack ? null : player.picture());
  const blackCheck =
    globalThis.qxDesktop?.platform === 'win32'
      ? createBlackCheck(() => {
          isBlack = true;
          view.set({ picture: 'still' });
          invalidate();
        })
      : null;

  /** Applies the clip's changes. */
  function settle(): void {
    const document = documents.get();
    const before = view.get().document;
    if (document === before && played) return;
    view.set({ document });
    if (document.captions !== before.captions || !played) {
      const plan = lengthPlanOf(document);
      if (!same(plan, lengthPlan.get().plan)) lengthPlan.set({ plan });
      lengthPlan.set({ fileSeconds: fileSecondsOf(document) });
    }
    const { clip, project } = editor.get();
    const { payload, map } = document;
    scenes = [];
    oldSpan = -1;
    tailUse = { index: -1, isUsed: false };
    played = clip && map && payload && { clip, map, volumeAt: volumeOf(payload, map) };
    if (!payload || !map) return;
    cuts = stageTransitionCuts(payload, map);
    others.show(project, cuts, map.playbackSpeed);
    fades = stageFades(payload, map, document.captions?.endRestSeconds);
    film = filmSize(payload);
    showTexts();
    followSounds();
    const url = project.source?.playbackUrl ?? '';
    if (url !== openFile) {
      openFile = url;
      isBlack = false;
      still = null;
      view.set({ picture: 'opening', scene: null });
    }
    if (!openPlayedFile() && map !== before.map) player.refresh();
  }

  /** Returns whether the file has changed. */
  function openPlayedFile(): boolean {
    const url = playedPlate.get().url ?? openFile;
    if (url === playedFile) return false;
    playedFile = url;
    playsOnceOpen ||= head.get().playing;
    head.pause();
    player.open(mediaSrc(url));
    return true;
  }
  const unfollowPlate = playedPlate.subscribe(() => played && openPlayedFile());

  const showTexts = () => {
    if (!texts) return;
    texts.film = film;
    texts.show(drawnCaptions(documents.get())?.assText ?? null);
  };

  // ── What is drawn ─────────────────────────────────────────────────────────────────────────────────────

  const playerMoment = (): PlayerMoment => ({
    index: player.spanIndex(),
    time: player.time(),
    pace: head.get().playing ? player.element().playbackRate : undefined,
  });

  /** The last position of a moving crop. A paused stage keeps showing the same. */
  let glided: { of: StageScene; seconds: SourceSeconds; scene: StageScene } | undefined;

  const sceneAt = (index: number, picture: Picture, time: SourceSeconds): StageScene | null => {
    const { payload, map } = documents.get();
    if (!payload || !map?.spans[index]) return null;
    const otherCamera =
      picture instanceof HTMLVideoElement &&
      ![playedFile, openFile].some((url) => picture.getAttribute('src') === mediaSrc(url));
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
  };

  /** Draws a picture of the source as its cut frames it. Returns null when the clip has no such cut. */
  const drawCut = (
    surface: Surface,
    picture: Picture,
    spanIndex: number,
    sourceSeconds: SourceSeconds,
  ): PaintedMoment | null => {
    const { payload, map, captions } = documents.get();
    const scene = sceneAt(spanIndex, picture, sourceSeconds);
    if (!payload || !map || !scene) return null;
    const joinedSeconds = filmSecond(map.spans[spanIndex]!, sourceSeconds);
    const { playing } = head.get();
    const moment = { payload, map, captions, scene, spanIndex, sourceSeconds, joinedSeconds, playing };
    painter.draw(surface, scene.otherCamera ? picture : guests.picture(picture, moment), scene);
    guests.paint('paintCut', surface, moment);
    return moment;
  };

  /** Returns the last picture of the previous cut. A paused stage has to load it first. */
  const oldPicture = (index: number): HTMLCanvasElement | null => {
    if (oldSpan === index - 1) return old.canvas;
    const video = (others.hasCamera(index - 1) ? others : player).lastPictureOf(index - 1);
    if (!video) return null;
    fitSurface(old, canvas.width, canvas.height);
    if (!drawCut(old, video, index - 1, video.currentTime)) return null;
    oldSpan = index - 1;
    return old.canvas;
  };

  /**
   * If the continuation isn't ready at the first frame during playback, it is left out, because it would appear with a
   * jump.
   */
  const tailPicture = (video: HTMLVideoElement | null, index: number): HTMLCanvasElement | null => {
    if (tailUse.index !== index || (video && !head.get().playing))
      tailUse = { index, isUsed: video !== null };
    if (!tailUse.isUsed) return null;
    fitSurface(tail, canvas.width, canvas.height);
    if (video) drawCut(tail, video, index - 1, video.currentTime);
    return tail.canvas;
  };

  const drawPicture = (target: Surface, source: Picture, index: number) => {
    const cut = cuts[index];
    const now = playerMoment();
    const moment = cut && drawCut(target, others.syncAngleVideos(now) ?? source, index, now.time);
    if (!moment) return;
    const state = transitionAt(cuts, index, startOfFrame(cut, now.time), played!.map.playbackSpeed);
    const isMoving = isMoveTransition(state?.kind);
    const tailVideo = others.moveTailVideo(now, isMoving);
    if (!isMoving) tailUse.index = -1;
    if (state) {
      const moving = isMoving ? tailPicture(tailVideo, index) : null;
      const before = moving ?? (isFreezeTransition(state.kind) ? oldPicture(index) : null);
      drawTransition(target, before, state, scratch);
    }
    guests.paint('paint', target, moment);
    guests.paintOnTop(options.top, canvas, moment);
    // React components use this value, so it must not change with every frame of a moving crop.
    const scene = moment.playing && moment.scene === glided?.scene ? glided.of : moment.scene;
    if (scene !== view.get().scene) view.set({ scene });
  };

  /** Resolves when the texts of this moment are drawn. */
  const drawTexts = (index: number, time: SourceSeconds): Promise<unknown> => {
    const { captions } = documents.get();
    const second = documentSecond(captions, index, time);
    const drawn = [...blends.drawAt(drawnCaptions(documents.get()), second, film), texts?.drawAt(second)];
    view.set({ second: head.get().playing ? null : second });
    const caption = head.get().playing ? null : captionAt(captions?.textRects?.captions, second);
    if (caption !== view.get().caption) view.set({ caption });
    return Promise.all(drawn);
  };

  /** At rest, the clip's first and last pictures are shown instead of the plain colour from or to which they fade. */
  const restsAtEdge = () => {
    const { seconds, length, playing, card } = head.get();
    return !playing && !card && (seconds === 0 || seconds >= length);
  };

  const drawVeil = (index: number, time: SourceSeconds) => {
    const { map } = documents.get();
    const span = map?.spans[index];
    if (!map || !span) return;
    const seconds = filmSecond(span, time) / map.playbackSpeed;
    const gone = restsAtEdge() ? 0 : veilAt(fades, seconds);
    if (gone === veiled) return;
    veiled = gone;
    veil.style.opacity = String(gone);
    veil.style.background = fades.in && seconds < fades.in.seconds ? fades.in.color : 'black';
  };

  function drawFrame(): void {
    request = 0;
    // Requested first, so that an error in one frame doesn't stop the following ones.
    if (head.get().playing) request = requestAnimationFrame(drawFrame);
    if (diagnostics) diagnostics.errors += 1;
    drawNow();
    if (!diagnostics) return;
    diagnostics.errors -= 1;
    diagnostics.drawn += 1;
  }

  let lateTimer: ReturnType<typeof setTimeout> | undefined;
  const waitFor = (isLate: boolean) => {
    if (isLate) {
      lateTimer ??= setTimeout(() => view.set({ isLate }), LATE_MS);
      return;
    }
    clearTimeout(lateTimer);
    lateTimer = undefined;
    if (view.get().isLate) view.set({ isLate });
  };

  const drawNow = () => {
    settle();
    player.advance();
    if (!head.get().playing || isBlank) held.reset();
    if (held.isBehind()) return;
    const video = pictureNow();
    const [index, time] = [player.spanIndex(), player.time()];
    const hasNew = player.takeNew();
    if (video) {
      waitFor(false);
      if (hasNew || isStale) drawPicture(held.surface(), video, index);
      blackCheck?.look(video, openFile, time);
    } else if (view.get().picture === 'opening' || view.get().picture === 'live') {
      // The video is still loading. Keep the last picture.
      return waitFor(true);
    } else {
      stills.show({ url: openFile, at: time, mostPixels: STILL_PIXELS });
      // During playback, stills always follow late.
      waitFor(!head.get().playing && stills.isLate());
      if (still && isStale) drawPicture(target, still, index);
    }
    isStale = false;
    isBlank = false;
    drawVeil(index, time);
    if (!held.isDrawing()) held.showWith(drawTexts(index, time));
  };

  // ── What changes it ───────────────────────────────────────────────────────────────────────────────────

  const stills = createCoreStills((taken) => {
    if (view.get().picture === 'live') return;
    still?.close();
    still = taken;
    view.set({ picture: taken ? 'still' : 'gone' });
    if (taken) invalidate();
  });

  const unfollow = documents.subscribe(invalidate);
  const unfollowHead = head.subscribe(followSounds);
  const unfollowLevels = sourceLevels.subscribe(() => {
    player.refresh();
    invalidate();
  });
  settle();

  /** Resizing clears a canvas, so it is drawn again before the next paint. */
  const sizes = new ResizeObserver(() => {
    const { clientWidth, clientHeight } = canvas;
    if (clientWidth === 0) return;
    const scale = Math.min(devicePixelRatio, film.width / clientWidth);
    fitSurface(target, Math.round(clientWidth * scale), Math.round(clientHeight * scale));
    scenes = [];
    isStale = true;
    isBlank = true;
    cancelAnimationFrame(request);
    drawFrame();
  });
  // Real pixels also change when the window moves to a display with another scale.
  sizes.observe(canvas, { box: 'device-pixel-content-box' });
  canvas.addEventListener('contextrestored', invalidate);

  // The surfaces are reused and may lack fonts that were added since.
  renewStageFonts();
  const unfollowFonts = followFonts(editor, () => {
    renewStageFonts();
    documents.renew();
  });
  void stageTexts(stage()).then((surface) => {
    if (isEnded || !surface) return;
    texts = surface;
    textPlace.append(texts.canvas);
    showTexts();
    invalidate();
  });

  const diagnostics = startStageDiagnostics(
    {
      canvas,
      video: player.element,
      presented: player.presented,
      hasTexts: () => texts !== null,
      report: (message) => void options.report(message),
    },
    localStorage,
  );

  return {
    get: view.get,
    subscribe: view.subscribe,
    texts: () => texts?.canvas ?? null,
    coverTexts(isCovered) {
      textPlace.style.visibility = isCovered ? 'hidden' : '';
    },
    end() {
      isEnded = true;
      unfollowPlate();
      cancelAnimationFrame(request);
      clearTimeout(lateTimer);
      diagnostics?.end();
      sizes.disconnect();
      unfollow();
      unfollowHead();
      unfollowLevels();
      unfollowFonts();
      guests.end();
      others.end();
      blends.end();
      lengthPlan.set({ plan: null, fileSeconds: null });
      stills.stop();
      blackCheck?.end();
      documents.end();
      player.end();
      texts?.show(null);
    },
  };
}

const volumeOf = (payload: RenderPayload, map: StageTimeMap) => (index: number, time: SourceSeconds) => {
  const span = map.spans[index];
  return stageVoice(payload, span ? filmSecond(span, time) / map.playbackSpeed : 0);
};

function lengthPlanOf({ captions }: StageDocument) {
  if (!captions) return null;
  const { timeMap, requested } = captions;
  return {
    bodySeconds: timeMap.durationSeconds,
    requestedSeconds: requested.seconds,
    spans: [...timeMap.spans],
  };
}

/** Null for a film that has nothing before and after the clip. */
function fileSecondsOf({ captions }: StageDocument): PlayedSeconds | null {
  if (!captions?.secondsAround) return null;
  return captions.durationSeconds / captions.playbackSpeed + captions.secondsAround;
}

function captionAt(captions: readonly CaptionRect[] | undefined, second: JoinedSeconds | null) {
  if (second === null) return null;
  return captions?.find(({ start, end }) => start <= second && second < end) ?? null;
}
