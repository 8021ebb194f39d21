// The picture of the open clip, drawn as the film will show it: source, background and transitions on one canvas, all
// texts of the film's own subtitle document on another above it. Everything here runs beside React, and a picture is
// only drawn when something in it has changed.
import type { QxDesktop } from '../../../../bridge/contract.ts';
import type { Size } from '../../../../render/types.ts';
import type { JoinedSeconds } from '../../../../shared/clocks.ts';
import { mediaSrc } from '../../../../shared/media-src.ts';
import { clamp } from '../../../../shared/numbers.ts';
import { clipSpeed } from '../../../../shared/project-types.ts';
import type { CaptionRect } from '../../../../subtitles/stage-text-rects.ts';
import { type StageSpan, spanAtSource } from '../../../../subtitles/stage-time-map.ts';
import { type AssSurface, createAssSurface } from '../../../platform/ass-surface.ts';
import { stateIn, type TransitionCut } from '../../../state/cut-transitions.ts';
import type { Editor } from '../../../state/editor-store.ts';
import {
  filmSecond,
  filmSize,
  type StageFades,
  type StageScene,
  stageFades,
  stageScenes,
  stageTransitionCuts,
  startOfFrame,
  veilAt,
} from '../../../state/live-stage.ts';
import type { Playhead } from '../../../state/playhead.ts';
import { createStore, type Readable } from '../../../state/store.ts';
import { createPlanPainter, createSurface, fitSurface } from './draw-plan.ts';
import { drawTransition } from './draw-transition.ts';
import { createStageDocuments, type StageDocument } from './stage-document.ts';
import { createStagePlayer } from './stage-player.ts';
import { createStageStills } from './stage-stills.ts';

export interface StageView {
  document: StageDocument;
  /** Without a moving picture the stage shows stills that the core draws; without the file not even those. */
  picture: 'opening' | 'live' | 'still' | 'gone';
  /** The caption on the stage while it stands still. */
  caption: CaptionRect | null;
  /** How the cut on the stage is drawn; null before its picture is there. */
  scene: StageScene | null;
}

export interface LiveStage extends Readable<StageView> {
  /** The canvas with the texts, to be read with `drawImage`; null before the fonts are there. */
  texts(): HTMLCanvasElement | null;
  end(): void;
}

export interface LiveStageOptions {
  editor: Editor;
  head: Playhead;
  stage: () => QxDesktop['shorts']['stage'] | undefined;
  canvas: HTMLCanvasElement;
  /** Where the texts are drawn. */
  textPlace: HTMLElement;
  /** Covers all of it where the film fades. */
  veil: HTMLElement;
}

export function createLiveStage(options: LiveStageOptions): LiveStage {
  const { editor, head, stage, canvas, textPlace, veil } = options;
  const target = canvas.getContext('2d', { alpha: false })!;
  const scratch = createSurface();
  /** The last picture of the cut before. */
  const old = createSurface();
  let oldSpan = -1;

  const documents = createStageDocuments(editor, stage);
  const view = createStore<StageView>({
    document: documents.get(),
    picture: 'opening',
    caption: null,
    scene: null,
  });

  let film: Size = { width: 1080, height: 1920 };
  let scenes: StageScene[] = [];
  let cuts: (StageSpan & TransitionCut)[] = [];
  let fades: StageFades = { in: null, out: null };
  let texts: AssSurface | null = null;
  let isEnded = false;
  let request = 0;
  /** Something besides the video has changed. */
  let isStale = true;

  const invalidate = () => {
    isStale = true;
    if (!request && !isEnded) request = requestAnimationFrame(drawFrame);
  };
  const painter = createPlanPainter(invalidate);
  const player = createStagePlayer({
    head,
    played() {
      const { clip } = editor.get();
      const { map, payload } = documents.get();
      return clip && map && { clip, map, volume: clamp(payload?.sourceVolume ?? 1, 0, 1) };
    },
    onPicture: invalidate,
    onCut() {
      // The canvas still shows the cut that ends.
      fitSurface(old, canvas.width, canvas.height);
      old.drawImage(canvas, 0, 0);
      oldSpan = player.spanIndex();
    },
    onOpen(hasPicture) {
      view.set({ picture: hasPicture ? 'live' : 'still' });
      scenes = [];
      invalidate();
    },
  });

  // ── What is drawn ─────────────────────────────────────────────────────────────────────────────────────

  const settle = (video: HTMLVideoElement) => {
    const { payload, map } = documents.get();
    if (!payload || !map) return;
    const natural = { width: video.videoWidth, height: video.videoHeight };
    scenes = stageScenes(payload, map, natural, canvas);
    cuts = stageTransitionCuts(payload, map);
    fades = stageFades(payload, map);
    oldSpan = -1;
  };

  /** The cut before, as it was last seen. A stage that stands still has to look for that picture first. */
  const oldPicture = (index: number): HTMLCanvasElement | null => {
    if (oldSpan === index - 1) return old.canvas;
    const video = player.lastPictureOf(index - 1);
    const scene = scenes[index - 1];
    if (!video || !scene) return null;
    fitSurface(old, canvas.width, canvas.height);
    painter.draw(old, video, scene);
    oldSpan = index - 1;
    return old.canvas;
  };

  const drawPicture = (video: HTMLVideoElement, index: number) => {
    if (scenes.length === 0) settle(video);
    const scene = scenes[index];
    if (!scene) return;
    painter.draw(target, video, scene);
    const cut = cuts[index]!;
    const isOpening = cut.transitionIn !== undefined;
    if (isOpening || cuts[index + 1]?.transitionIn === 'fade') {
      const moment = startOfFrame(cut, player.time());
      const state = stateIn(cuts, index, moment, clipSpeed(editor.get().clip!));
      if (state) drawTransition(target, isOpening ? oldPicture(index) : null, state, scratch);
    }
    view.set({ scene });
  };

  const isIn = ({ sourceStart, sourceEnd }: StageSpan, time: number) =>
    sourceStart <= time && time < sourceEnd;

  const drawTexts = (index: number) => {
    const { captions, map } = documents.get();
    const time = player.time();
    // A document that is older than the last edit is read by the cuts that it was written for.
    const own = captions?.timeMap.spans[index];
    const span = own && isIn(own, time) ? own : spanAtSource(captions?.timeMap, time);
    const second = span ? filmSecond(span, time) : null;
    texts?.drawAt(second);
    view.set({ caption: head.get().playing ? null : captionAt(captions?.textRects?.captions, second) });

    const played = map?.spans[index];
    const hidden = map && played ? veilAt(fades, filmSecond(played, time) / map.playbackSpeed) : 0;
    const opacity = hidden.toFixed(3);
    if (veil.style.opacity !== opacity) veil.style.opacity = opacity;
  };

  function drawFrame(): void {
    request = 0;
    const { playing } = head.get();
    // First, so that a frame that fails doesn't stop the ones behind it.
    if (playing) request = requestAnimationFrame(drawFrame);
    player.advance();
    const video = player.picture();
    const { picture } = view.get();
    const index = player.spanIndex();
    if (video) {
      const hasNew = player.takeNew();
      if (hasNew || isStale) drawPicture(video, index);
    } else if (picture === 'still' || picture === 'gone') {
      const { payload } = documents.get();
      if (payload && !playing) stills.show({ payload, sourceSecond: player.time() });
    } else return;
    isStale = false;
    drawTexts(index);
  }

  // ── What changes it ───────────────────────────────────────────────────────────────────────────────────

  const stills = createStageStills({
    ask: (moment) => stage()?.backdrop({ ...moment, large: true }),
    onStill(image) {
      if (isEnded || view.get().picture === 'live') return;
      if (image) target.drawImage(image, 0, 0, canvas.width, canvas.height);
      view.set({ picture: image ? 'still' : 'gone' });
    },
  });

  let openFile = '';
  const follow = () => {
    const document = documents.get();
    const before = view.get().document;
    view.set({ document });
    const { payload, map, captions } = document;
    if (!payload) return;
    film = filmSize(payload);
    texts?.show(captions?.assText ?? null);
    const { source } = editor.get().project;
    if (source && source.playbackUrl !== openFile) {
      openFile = source.playbackUrl;
      view.set({ picture: 'opening', scene: null });
      player.open(mediaSrc(openFile));
    } else if (map !== before.map) player.refresh();
    scenes = [];
    invalidate();
  };
  const unfollow = documents.subscribe(follow);
  follow();

  /** A canvas is cleared by its new size, so it is drawn again before anybody sees it. */
  const sizes = new ResizeObserver(() => {
    const scale = Math.min(devicePixelRatio, film.width / canvas.clientWidth);
    fitSurface(target, Math.round(canvas.clientWidth * scale), Math.round(canvas.clientHeight * scale));
    scenes = [];
    isStale = true;
    cancelAnimationFrame(request);
    drawFrame();
  });
  sizes.observe(canvas);
  canvas.addEventListener('contextrestored', invalidate);

  void stage()
    ?.fonts()
    .then(({ fonts }) => {
      if (isEnded) return;
      texts = createAssSurface({ parent: textPlace, fonts, film: () => film });
      texts.show(documents.get().captions?.assText ?? null);
      invalidate();
    });

  return {
    get: view.get,
    subscribe: view.subscribe,
    texts: () => texts?.canvas ?? null,
    end() {
      isEnded = true;
      cancelAnimationFrame(request);
      sizes.disconnect();
      unfollow();
      documents.end();
      player.end();
      texts?.end();
    },
  };
}

function captionAt(captions: readonly CaptionRect[] | undefined, second: JoinedSeconds | null) {
  if (second === null) return null;
  return captions?.find(({ start, end }) => start <= second && second < end) ?? null;
}
