// Draws the open clip as it will be exported: the picture on one canvas, and all texts on another above it. This runs
// outside React, and draws only when something has changed.

import type { QxDesktop } from '#bridge/contract.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { CaptionRect } from '#subtitles/stage/stage-text-rects.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { playedPlate } from '#ui/editor/playing/played-plate.ts';
import type { Playhead } from '#ui/editor/playing/playhead.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { createCoreStills } from '#ui/kit/films/core-stills.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import { createOtherPictures } from '../beside/other-pictures.ts';
import { sourceLevels } from '../beside/source-levels.ts';
import { stageVoice } from '../beside/stage-levels.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import { createDrawnTexts } from '../texts/drawn-texts.ts';
import { createBlackCheck } from './black-copies.ts';
import { createClipPainter } from './clip-painter.ts';
import { createPlanPainter, fitSurface } from './draw-plan.ts';
import { createFadeVeil } from './fade-veil.ts';
import { createHeldPicture } from './held-picture.ts';
import { createLateSign } from './late-sign.ts';
import { startStageDiagnostics } from './stage-diagnostics.ts';
import { createStageDocuments, documentSecond, type StageDocument } from './stage-document.ts';
import { createStageGuests } from './stage-guests.ts';
import { forgetLengths, tellLengths } from './stage-lengths.ts';
import {
  filmSecond,
  filmSize,
  type StageFades,
  type StageScene,
  stageFades,
  stageTransitionCuts,
} from './stage-plan.ts';
import { createStagePlayer, type PlayedClip } from './stage-player.ts';

const STILL_PIXELS = 1280;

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
  const { editor, head, canvas, textPlace } = options;
  const target = canvas.getContext('2d', { alpha: false })!;
  const documents = createStageDocuments(editor, options.stage);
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
  let still: ImageBitmap | null = null;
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
    onCut: (next) => pictures.keepEnding(next, pictureNow() ?? still),
    onOpen(hasPicture) {
      view.set({ picture: hasPicture && !isBlack ? 'live' : 'still' });
      // Playback must start only after the player has moved to its position.
      if (playsOnceOpen) queueMicrotask(head.play);
      playsOnceOpen = false;
      pictures.resize();
      invalidate();
    },
  });
  const pictures = createClipPainter({
    canvas,
    top: options.top,
    head,
    documents,
    player,
    others,
    guests,
    painter,
    isSource: (video) => [playedFile, openFile].some((url) => video.getAttribute('src') === mediaSrc(url)),
    onScene(scene) {
      if (scene !== view.get().scene) view.set({ scene });
    },
  });
  const texts = createDrawnTexts({
    editor,
    documents,
    stage: options.stage,
    textPlace,
    blendPlace: options.blendPlace,
    invalidate,
  });
  const veil = createFadeVeil(options.veil, head);
  const late = createLateSign((isLate) => view.set({ isLate }));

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
    if (document.captions !== before.captions || !played) tellLengths(document);
    const { clip, project } = editor.get();
    const { payload, map } = document;
    pictures.renew();
    const fades = payload && map && stageFades(payload, map, document.captions?.endRestSeconds);
    played = clip && fades && { clip, map, volumeAt: volumeOf(payload, map, fades) };
    if (!fades) return;
    const cuts = stageTransitionCuts(payload, map);
    pictures.show(cuts);
    others.show(project, cuts, map.playbackSpeed);
    veil.show(fades);
    film = filmSize(payload);
    texts.show(film);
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

  /** Resolves when the texts of this moment are drawn. */
  function drawTexts(index: number, time: SourceSeconds): Promise<unknown> {
    const { captions } = documents.get();
    const second = documentSecond(captions, index, time);
    const drawn = texts.drawAt(second);
    view.set({ second: head.get().playing ? null : second });
    const caption = head.get().playing ? null : captionAt(captions?.textRects?.captions, second);
    if (caption !== view.get().caption) view.set({ caption });
    return drawn;
  }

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

  const drawNow = () => {
    settle();
    player.advance();
    if (!head.get().playing || isBlank) held.reset();
    if (held.isBehind()) return;
    const video = pictureNow();
    const [index, time] = [player.spanIndex(), player.time()];
    const hasNew = player.takeNew();
    if (video) {
      late.set(false);
      if (hasNew || isStale) pictures.draw(held.surface(), video, index);
      blackCheck?.look(video, openFile, time);
    } else if (view.get().picture === 'opening' || view.get().picture === 'live') {
      // The video is still loading. Keep the last picture.
      return late.set(true);
    } else {
      stills.show({ url: openFile, at: time, mostPixels: STILL_PIXELS });
      // During playback, stills always follow late.
      late.set(!head.get().playing && stills.isLate());
      if (still && isStale) pictures.draw(target, still, index);
    }
    isStale = false;
    isBlank = false;
    veil.drawAt(documents.get().map, index, time);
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
    pictures.resize();
    isStale = true;
    isBlank = true;
    cancelAnimationFrame(request);
    drawFrame();
  });
  // Real pixels also change when the window moves to a display with another scale.
  sizes.observe(canvas, { box: 'device-pixel-content-box' });
  canvas.addEventListener('contextrestored', invalidate);

  const diagnostics = startStageDiagnostics(
    {
      canvas,
      video: player.element,
      presented: player.presented,
      hasTexts: () => texts.canvas() !== null,
      report: (message) => void options.report(message),
    },
    localStorage,
  );

  return {
    get: view.get,
    subscribe: view.subscribe,
    texts: texts.canvas,
    coverTexts(isCovered) {
      textPlace.style.visibility = isCovered ? 'hidden' : '';
    },
    end() {
      isEnded = true;
      unfollowPlate();
      cancelAnimationFrame(request);
      late.end();
      diagnostics?.end();
      sizes.disconnect();
      unfollow();
      unfollowHead();
      unfollowLevels();
      guests.end();
      others.end();
      forgetLengths();
      stills.stop();
      blackCheck?.end();
      documents.end();
      player.end();
      texts.end();
    },
  };
}

const volumeOf =
  (payload: RenderPayload, map: StageTimeMap, fades: StageFades) => (index: number, time: SourceSeconds) => {
    const span = map.spans[index];
    return stageVoice(payload, { fades, seconds: span ? filmSecond(span, time) / map.playbackSpeed : 0 });
  };

function captionAt(captions: readonly CaptionRect[] | undefined, second: JoinedSeconds | null) {
  if (second === null) return null;
  return captions?.find(({ start, end }) => start <= second && second < end) ?? null;
}
