// The pictures and the sound curve of the open project's video, for as much of it as the timeline shows. They are made
// a little at a time, so that a long clip fills from its beginning instead of staying empty until all is done. The
// sound runs ahead by itself: it is measured in a moment, and waits neither for pictures nor for a render.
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
import { same } from '#shared/project/fields.ts';
import type { EditorState } from '#ui/editor/editor-store.ts';
import { createStore, type Readable } from '#ui/kit/store.ts';
import { type PreparationState, picturedRanges, preparationPoint } from './media-preparation.ts';

/**
 * What is asked for at once, in seconds of the source. The first of a clip comes soonest, and whatever the user turns
 * to next has to wait for the portion that runs.
 */
const PORTION_SECONDS = { pictures: { first: 30, next: 120 }, sound: { first: 120, next: 600 } };
/** Another preparation of the same project is running. */
const BUSY_RETRY_MS = 1500;
/** What the core has kept from an earlier day is here by then, and needs no measuring. */
const KEPT_MS = 150;

interface TimelineMediaState {
  timeline: MediaTimeline | null;
  /** In the order of the timeline's sheets. */
  spriteUrls: readonly string[];
  waveform: Waveform | null;
  /** Null while the open clip waits for nothing. */
  preparation: PreparationState | null;
}

interface TimelineMedia extends Readable<TimelineMediaState> {
  /** Follows the open clip until the answered function is called. */
  follow(): () => void;
  /** Prepares for clips that may be opened soon, the likeliest first, until the answered function is called. */
  prepareAhead(clips: readonly (readonly TimelineRange[])[]): () => void;
}

/** What is known of one video of one project. */
interface Work {
  key: string;
  /** The sound that ran ahead. It stays as it was first seen. */
  heard: WaveformPart[];
  /** Of the running portion, what has its pictures. */
  pictured: TimelineRange[];
  /** What couldn't be made isn't asked for again until another video opens. */
  hasFailed: boolean;
  sound: 'waits' | 'free' | 'asking' | 'failed';
  /** The clips for which the last portions were asked. */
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

/** As much of the first missing windows as is asked for at once. */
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

  /** Empty when nothing is missing. */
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
    // Between two screens no project is open; what was made for the first serves the second.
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
      // What failed may work by now: the source is back, or the disk has room again.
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
