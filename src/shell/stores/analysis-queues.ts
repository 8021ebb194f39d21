import { createSegmentQueue } from '#kit/segment-queue.ts';

/** Running jobs by project, each with the controller that stops it. A job removes itself when it ends. */
type StopHands = Map<string, AbortController>;

/**
 * Keeps track of analysis jobs for all projects: which are running, how to stop them, and which is next. Nothing is
 * stored after the application quits.
 */
export function createAnalysisQueues<Segmenter extends { dispose(): void }>(
  createPersonSegmenter: () => Segmenter,
) {
  let personSegmenter: Segmenter | null = null;
  const disposeSharedPersonSegmenter = () => {
    personSegmenter?.dispose();
    personSegmenter = null;
  };
  /** While this timer runs, the window stays open although the queue is empty. */
  let keeping: NodeJS.Timeout | undefined;
  const personMaskQueue = createSegmentQueue({
    onIdle() {
      if (!keeping) disposeSharedPersonSegmenter();
    },
  });
  const talkLocalControllers: StopHands = new Map();
  const personMaskControllers: StopHands = new Map();

  return {
    /** Queue for finders that share the hidden windows and ffmpeg's frames. */
    heavyFinderTurn: createSegmentQueue(),
    /** Person masks wait in this queue first and then in `heavyFinderTurn`. The reverse order could block both. */
    personMaskQueue,
    /** Only one transcription runs at a time, because each needs much memory. */
    transcribeTurn: createSegmentQueue(),

    // Projects and sources in analysis. A second request for the same one returns "busy".
    analyzingFaceIds: new Set<string>(),
    preparingTimelineIds: new Set<string>(),
    /** Identified by the source's fingerprint. */
    separatingVoiceKeys: new Set<string>(),

    speakerLabelControllers: new Map() as StopHands,
    faceTrackControllers: new Map() as StopHands,
    talkLocalControllers,
    /** Projects whose person masks are being made. */
    personMaskControllers,

    /** Returns the only hidden segmenter window, and opens it at its first use. */
    sharedPersonSegmenter(): Segmenter {
      personSegmenter ??= createPersonSegmenter();
      return personSegmenter;
    },
    /**
     * Keeps the window open for callers that send one picture at a time, because opening it takes far longer than one
     * picture.
     */
    keepPersonSegmenter(ms: number): void {
      clearTimeout(keeping);
      keeping = setTimeout(() => {
        keeping = undefined;
        if (personMaskQueue.idle()) disposeSharedPersonSegmenter();
      }, ms).unref();
    },

    /** Stops the local detection of speakers with its worker and its ffmpeg. */
    stopTalkLocal(): void {
      for (const hand of talkLocalControllers.values()) hand.abort();
    },

    /** Used when the application quits, because an open hidden window would keep it running. */
    stopPersonMasks(): void {
      for (const hand of personMaskControllers.values()) hand.abort();
      disposeSharedPersonSegmenter();
    },
  };
}
