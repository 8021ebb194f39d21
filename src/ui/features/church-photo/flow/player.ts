// The preview's clock. It keeps the stage on the latest plan and the music in time.
import { fadeGain } from '#audio/music-level.ts';
import type { StagePlan, StageScene } from '#church/photo-stage/plan/stage-plan.ts';
import type { MountedStage } from '#church/photo-stage/runtime/mount-stage.ts';
import { loopSeconds } from '#media/music/music-loop.ts';
import { clamp } from '#shared/numbers.ts';
import { MAX_BGM_VOLUME } from '#shared/project/project-types.ts';
import { MUSIC_TEXTS } from '#ui/features/sound/ko-sound.ts';
import { listening, stopListening } from '#ui/features/sound/listening.ts';
import { readTrack } from '#ui/features/sound/music-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { NOTICES, PREVIEW } from '../ko-photo.ts';
import { restingMoment, showPreview } from './show-preview.ts';
import { planOf } from './state.ts';
import type { Work } from './work.ts';

/** The music is corrected only when it is off by more than this many seconds, because each correction is audible. */
const MUSIC_DRIFT = 0.2;
/** Approximate music volume under a clip's own sound, as in the exported video. */
const DUCKED = 0.4;

/** Finds a moment in the latest plan; undefined when the plan doesn't contain it. */
type Aim = (plan: StagePlan) => number | undefined;

const atScene =
  (isWanted: (scene: StageScene) => boolean): Aim =>
  ({ scenes }) => {
    const scene = scenes.find(isWanted);
    return scene && restingMoment(scene);
  };

/** The moment shown first. The first frame of the video itself is still empty. */
const OPENING = atScene(() => true);

function musicLevel({ sound = [], total }: StagePlan, t: number): number {
  const isDucked = sound.some(({ at, seconds }) => t >= at && t < at + seconds);
  return MAX_BGM_VOLUME * (isDucked ? DUCKED : 1) * fadeGain(t, total, true);
}

export type Player = ReturnType<typeof createPlayer>;

export function createPlayer({ store: work, tell }: Work) {
  const store = createStore({ t: 0, total: 0, isPlaying: false, failure: null as string | null });
  const music = Object.assign(new Audio(), { loop: true });
  let musicId: string | null = null;
  let box: HTMLElement | null = null;
  let plan: StagePlan | null = null;
  let stage: MountedStage | null = null;
  let isMounting = false;
  let aim: Aim | null = OPENING;
  let frame = 0;
  /** The clock's time, in milliseconds, that corresponds to the start of the video. */
  let zero = 0;

  function stand(t: number): void {
    store.set({ t: clamp(t, 0, store.get().total) });
    zero = performance.now() - 1000 * store.get().t;
    if (!store.get().isPlaying) void stage?.seek(store.get().t);
  }

  function pause(): void {
    if (!store.get().isPlaying) return;
    cancelAnimationFrame(frame);
    music.pause();
    store.set({ isPlaying: false });
    stand(store.get().t);
  }

  function followMusic(t: number): void {
    if (!plan || !(music.duration > 0)) return;
    music.volume = musicLevel(plan, t);
    const loop = loopSeconds(musicId ?? '', plan.total) ?? music.duration;
    const wanted = t % loop;
    const off = Math.abs(music.currentTime - wanted);
    if (music.paused || (!music.seeking && Math.min(off, loop - off) > MUSIC_DRIFT))
      music.currentTime = wanted;
    // Pausing before the music has started rejects this call, which is harmless.
    if (music.paused) music.play().catch(() => {});
  }

  function advance(): void {
    const t = Math.min((performance.now() - zero) / 1000, store.get().total);
    store.set({ t });
    if (t === store.get().total) {
      pause();
      return;
    }
    stage?.play(t);
    followMusic(t);
    frame = requestAnimationFrame(advance);
  }

  function play(): void {
    const { t, total } = store.get();
    stopListening();
    store.set({ isPlaying: true });
    stand(aim === OPENING || t >= total ? 0 : t);
    aim = null;
    advance();
  }

  /** Draws one plan at a time. When several changes arrive meanwhile, only the last is drawn. */
  async function mount(): Promise<void> {
    if (isMounting) return;
    isMounting = true;
    while (box && plan !== planOf(work.get())) {
      plan = planOf(work.get());
      const total = plan?.total ?? 0;
      store.set({ total, t: (plan && aim?.(plan)) ?? Math.min(store.get().t, total) });
      let next: MountedStage | null = null;
      try {
        next = plan && (await showPreview(box, plan, work.get().looks, store.get().t));
        store.set({ failure: null });
      } catch (error) {
        store.set({ failure: /^fonts:/.test((error as Error).message) ? NOTICES.fonts : PREVIEW.broken });
      }
      stage?.destroy();
      stage = next;
      if (!box) stage?.destroy();
      else if (!store.get().isPlaying) stand(store.get().t);
    }
    isMounting = false;
  }

  async function loadMusic(id: string | null): Promise<void> {
    if (id === musicId) return;
    musicId = id;
    URL.revokeObjectURL(music.src);
    music.removeAttribute('src');
    music.load();
    if (id === null) return;
    const { url, reason } = await readTrack(id, false);
    if (musicId !== id) URL.revokeObjectURL(url ?? '');
    else if (url) music.src = url;
    else tell({ text: reason ? MUSIC_TEXTS.fetchFailed : MUSIC_TEXTS.unheard });
  }
  music.onerror = () => tell({ text: MUSIC_TEXTS.broken, failed: true });

  /** Keeps the preview at this moment, even after later changes, until the user plays or scrubs. */
  function aimAt(wanted: Aim): void {
    pause();
    aim = wanted;
    const t = plan ? wanted(plan) : undefined;
    if (t !== undefined) stand(t);
  }

  return {
    store,
    toggle: () => (store.get().isPlaying ? pause() : play()),
    pause,
    seek(t: number): void {
      aim = null;
      stand(t);
    },
    showText: (key: string) => aimAt(atScene(({ texts }) => texts.some((text) => text.key === key))),
    showMedia: (id: string) => aimAt(atScene(({ media }) => media.some((cell) => cell.id === id))),

    /** Draws into the element until the returned function is called. */
    attach(element: HTMLElement): () => void {
      box = element;
      let timer: ReturnType<typeof setTimeout> | undefined;
      const follow = () => {
        if (work.get().job) pause();
        void loadMusic(work.get().content.bgmId);
        // Waits until the typed letter has been drawn.
        clearTimeout(timer);
        timer = setTimeout(mount, 40);
      };
      const leaves = [work.subscribe(follow), listening.subscribe(() => listening.get().id && pause())];
      follow();
      return () => {
        for (const leave of leaves) leave();
        clearTimeout(timer);
        pause();
        void loadMusic(null);
        stage?.destroy();
        [box, plan, stage] = [null, null, null];
      };
    },
  };
}
