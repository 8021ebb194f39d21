// The pictures and the sound curve of the open project's video, for as much of it as the timeline shows. They are made
// a few minutes at a time, so that a long clip fills from its beginning instead of staying empty until all is done.
import type { QxDesktop } from '#bridge/contract.ts';
import type { MediaTimeline, Waveform } from '#media/timeline/media-timeline.ts';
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
import { type PreparationState, preparationPoint } from './media-preparation.ts';

/** What is asked for at once, in seconds of the source. The first pictures come soonest. */
const PORTION_SECONDS = { first: 60, next: 300 };
/** Another preparation of the same project is running. */
const BUSY_RETRY_MS = 1500;

export interface TimelineMediaState {
  timeline: MediaTimeline | null;
  /** In the order of the timeline's sheets. */
  spriteUrls: readonly string[];
  waveform: Waveform | null;
  /** Null while nothing is being made. */
  preparation: PreparationState | null;
}

export interface TimelineMedia extends Readable<TimelineMediaState> {
  /** Follows the open clip until the answered function is called. */
  follow(): () => void;
  /** Stretches beside the clip's cuts that are seen as well. */
  look(ranges: readonly TimelineRange[]): void;
}

const NOTHING: TimelineMediaState = { timeline: null, spriteUrls: [], waveform: null, preparation: null };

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
  let beside: readonly TimelineRange[] = [];
  /** The project and video that the state belongs to. */
  let source = '';
  let isAsking = false;
  /** What couldn't be made isn't asked for again until another video opens. */
  let hasFailed = false;

  const sourceKey = () => {
    const { id, source: video } = editor.get().project;
    return video?.path ? `${id}\n${video.path}\n${video.fingerprint}` : '';
  };

  const missingNow = (): TimelineRange[] => {
    const { clip, project } = editor.get();
    const cuts = clip?.segments.map(({ sourceStart: startSeconds, sourceEnd: endSeconds }) => ({
      startSeconds,
      endSeconds,
    }));
    const { timeline } = store.get();
    const length = timeline?.durationSeconds ?? project.source?.durationSeconds;
    const wanted = normalizeTimelineRanges([...(cuts ?? []), ...beside], length, RANGE_PADDING_SECONDS);
    return missingTimelineRanges(wanted, preparedTimelineRanges(timeline));
  };

  const look = () => {
    if (!isFollowed) return;
    if (sourceKey() !== source) {
      source = sourceKey();
      beside = [];
      hasFailed = false;
      store.set(NOTHING);
    }
    if (source && !isAsking && !hasFailed && missingNow().length > 0) void ask();
  };

  const ask = async () => {
    const asked = source;
    const { id: projectId, source: video } = editor.get().project;
    const { path: videoPath, fingerprint } = video!;
    const missing = missingNow();
    const ranges = portionOf(missing, PORTION_SECONDS[store.get().timeline ? 'next' : 'first']);
    const bridge = media();
    isAsking = true;
    const leave = bridge?.onState(({ projectId: of, phase, progress }) => {
      if (of !== projectId || source !== asked) return;
      const point = preparationPoint(progress, phase, ranges, video!.durationSeconds);
      if (point) store.set({ preparation: { ...point, missing } });
    });
    const request = { projectId, videoPath, fingerprint, ranges };
    const answer = await bridge?.prepareTimeline(request).catch(() => null);
    leave?.();
    const isBusy = answer && !answer.ok && answer.reason === 'busy';
    if (isBusy) await new Promise<void>((done) => void later(done, BUSY_RETRY_MS));
    isAsking = false;
    if (source === asked) {
      if (answer?.ok) {
        const { timeline, urls, waveform } = answer;
        store.set({ timeline, spriteUrls: urls.sprites, waveform });
        hasFailed = same(missingNow(), missing);
      } else hasFailed = !isBusy;
      if (hasFailed || missingNow().length === 0) store.set({ preparation: null });
    }
    look();
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    follow() {
      isFollowed = true;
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
    look(ranges) {
      beside = ranges;
      look();
    },
  };
}
