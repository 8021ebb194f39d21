// Loads the timeline's pictures and sound curve in small portions, so that a long clip fills from its beginning. The
// sound curve is measured separately and waits neither for pictures nor for an export.
import type { QxDesktop } from '#bridge/contract.ts';
import type { MediaTimeline, Waveform, WaveformPart } from '#media/timeline/media-timeline.ts';
import { layPeaks, unmeasuredPeaks, WAVEFORM_BIN_SECONDS } from '#media/timeline/peak-meter.ts';
import {
  missingTimelineRanges,
  normalizeTimelineRanges,
  preparedTimelineRanges,
  RANGE_PADDING_SECONDS,
  type TimelineRange,
} from '#media/timeline/timeline-ranges.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditorState } from '#ui/editor/project/editor-store.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import { type PreparationState, picturedRanges, preparationPoint } from './media-preparation.ts';

/**
 * Sizes of the requested portions, in seconds of the source. The first one of a clip is small, so that it arrives soon.
 * Other work has to wait until a portion is finished.
 */
const PORTION_SECONDS = { pictures: { first: 30, next: 120 }, sound: { first: 120, next: 600 } };
/** The core is already preparing the same project, so the request is repeated after this time. */
const BUSY_RETRY_MS = 1500;
/** Milliseconds in which results stored in an earlier session arrive. They need no new measurement. */
const KEPT_MS = 150;

interface TimelineMediaState {
  timeline: MediaTimeline | null;
  /** In the order of the timeline's picture sheets. */
  spriteUrls: readonly string[];
  waveform: Waveform | null;
  /** Null when the open clip has everything. */
  preparation: PreparationState | null;
}

interface TimelineMedia extends Readable<TimelineMediaState> {
  follow(): () => void;
  /** Prepares clips that may be opened soon, the most likely first, until the returned function is called. */
  prepareAhead(clips: readonly (readonly TimelineRange[])[]): () => void;
}

/** The results for one video of a project. */
interface Work {
  key: string;
  /** The separately measured sound curve. Parts that were shown aren't replaced. */
  heard: WaveformPart[];
  /** The ranges of the running portion that already have pictures. */
  pictured: TimelineRange[];
  /** After a failure, nothing is requested again until another video opens. */
  hasFailed: boolean;
  sound: 'waits' | 'free' | 'asking' | 'failed';
  /** The clips for which the last portions were requested. */
  lastFor: { pictures?: string; sound?: string };
}

const NOTHING: TimelineMediaState = { timeline: null, spriteUrls: [], waveform: null, preparation: null };
const workOn = (key: string): Work => ({
  key,
  heard: [],
  pictured: [],
  hasFailed: false,
  sound: 'waits',
  lastFor: {},
});

/** Returns the first missing ranges, up to the length of one portion. */
function portionOf(missing: readonly TimelineRange[], seconds: number): TimelineRange[] {
  const portion: TimelineRange[] = [];
  let room = seconds;
  for (const { startSeconds, endSeconds } of missing) {
    if (room <= 0) break;
    portion.push({ startSeconds, endSeconds: Math.min(endSeconds, startSeconds + room) });
    room -= endSeconds - startSeconds;
  }
  return portion;
}

export function createTimelineMedia(
  editor: Readable<EditorState>,
  media: () => QxDesktop['media'] | undefined,
  later: (run: () => void, ms: number) => unknown = (run, ms) => setTimeout(run, ms),
): TimelineMedia {
  const store = createStore<TimelineMediaState>(NOTHING);
  let isFollowed = false;
  let ahead: readonly (readonly TimelineRange[])[] = [];
  let work = workOn('');
  let isAsking = false;

  const length = () => store.get().timeline?.durationSeconds ?? editor.get().project.source?.durationSeconds;
  const withPictures = () => preparedTimelineRanges(store.get().timeline);
  const withSound = () => normalizeTimelineRanges([...withPictures(), ...work.heard], length());
  const missingOf = (ranges: readonly TimelineRange[], ready: readonly TimelineRange[]) =>
    missingTimelineRanges(normalizeTimelineRanges(ranges, length(), RANGE_PADDING_SECONDS), ready);

  const openCuts = (): TimelineRange[] => {
    const cuts = (isFollowed && editor.get().clip?.segments) || [];
    return cuts.map(({ sourceStart, sourceEnd }) => ({ startSeconds: sourceStart, endSeconds: sourceEnd }));
  };

  /** Returns an empty list when nothing is missing. */
  const nextPortion = (kind: keyof Work['lastFor'], ready: readonly TimelineRange[]): TimelineRange[] => {
    const missing = [openCuts(), ...ahead].map((ranges) => missingOf(ranges, ready));
    const clipId = missing[0]!.length > 0 ? editor.get().clip?.id : undefined;
    const goesOn = clipId !== undefined && clipId === work.lastFor[kind];
    work.lastFor[kind] = clipId;
    const seconds = PORTION_SECONDS[kind][goesOn ? 'next' : 'first'];
    return portionOf(missing.find((windows) => windows.length > 0) ?? [], seconds);
  };

  const tellProgress = () => {
    const waits = !work.hasFailed && missingOf(openCuts(), withPictures()).length > 0;
    const preparation = waits ? { video: [...withPictures(), ...work.pictured], sound: withSound() } : null;
    if (!same(preparation, store.get().preparation)) store.set({ preparation });
  };

  const withHeard = (waveform: Waveform | null): Waveform => {
    const peaks = waveform?.peaks.slice() ?? unmeasuredPeaks(length() ?? 0);
    for (const part of work.heard) layPeaks(peaks, part);
    return { binSeconds: WAVEFORM_BIN_SECONDS, peaks };
  };

  const look = () => {
    const { id, source } = editor.get().project;
    // Between two screens no project is open, but the results are kept for the second screen.
    if (!id) return;
    const key = source?.path ? `${id}\n${source.path}\n${source.fingerprint}` : '';
    if (key !== work.key) {
      work = workOn(key);
      store.set(NOTHING);
    }
    if (!key) return;
    if (!isAsking && !work.hasFailed) void askPictures(work);
    if (work.sound === 'free') void askSound(work);
    tellProgress();
  };

  const askSound = async (asked: Work) => {
    const ranges = nextPortion('sound', withSound());
    if (ranges.length === 0) return;
    asked.sound = 'asking';
    const url = editor.get().project.source!.playbackUrl;
    const answer = await media()
      ?.waveform({ url, ranges })
      .catch(() => null);
    asked.sound = answer?.ok ? 'free' : 'failed';
    if (asked !== work || !answer?.ok) return;
    work.heard.push(...answer.parts);
    store.set({ waveform: withHeard(store.get().waveform) });
    look();
  };

  const askPictures = async (asked: Work) => {
    const before = withPictures();
    const ranges = nextPortion('pictures', before);
    if (ranges.length === 0) return;
    const { id: projectId, source } = editor.get().project;
    const { path: videoPath, fingerprint, durationSeconds } = source!;
    const bridge = media();
    isAsking = true;
    later(() => {
      if (asked.sound !== 'waits') return;
      asked.sound = 'free';
      look();
    }, KEPT_MS);
    const leave = bridge?.onState(({ projectId: of, phase, progress }) => {
      const point = preparationPoint(progress, phase, ranges, durationSeconds);
      if (of !== projectId || asked !== work || !point) return;
      work.pictured = picturedRanges(ranges, point);
      tellProgress();
    });
    const answer = await bridge
      ?.prepareTimeline({ projectId, videoPath, fingerprint, ranges })
      .catch(() => null);
    leave?.();
    const isBusy = answer && !answer.ok && answer.reason === 'busy';
    if (isBusy) await new Promise<void>((done) => void later(done, BUSY_RETRY_MS));
    isAsking = false;
    asked.pictured = [];
    if (asked === work && answer?.ok) {
      const { timeline, urls, waveform } = answer;
      store.set({ timeline, spriteUrls: urls.sprites, waveform: withHeard(waveform) });
      asked.hasFailed = same(withPictures(), before);
    } else asked.hasFailed = !isBusy;
    look();
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    follow() {
      isFollowed = true;
      // The cause of the failure may be gone: the source is available again, or the disk has free space.
      if (work.hasFailed) work = workOn('');
      let clip: EditorState['clip'] | undefined;
      let project: EditorState['project'] | undefined;
      const follow = () => {
        const now = editor.get();
        if (now.clip?.segments === clip?.segments && now.project.source === project?.source) return;
        ({ clip, project } = now);
        look();
      };
      follow();
      const end = editor.subscribe(follow);
      return () => {
        isFollowed = false;
        end();
      };
    },
    prepareAhead(clips) {
      ahead = clips;
      look();
      return () => {
        ahead = [];
      };
    },
  };
}
