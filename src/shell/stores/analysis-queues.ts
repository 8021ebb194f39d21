import { createSegmentQueue } from '#kit/segment-queue.ts';

/** Running jobs by project, each with what stops it. A job takes itself out when it ends. */
type StopHands = Map<string, AbortController>;

/**
 * What the analysis features share over all projects: who is at work, what stops it, and whose turn it is.
 * Nothing of it outlives the run.
 */
export function createAnalysisQueues<Segmenter extends { dispose(): void }>(
  createPersonSegmenter: () => Segmenter,
) {
  let personSegmenter: Segmenter | null = null;
  const disposeSharedPersonSegmenter = () => {
    personSegmenter?.dispose();
    personSegmenter = null;
  };
  /** While it runs, the window outlasts an empty queue. */
  let keeping: NodeJS.Timeout | undefined;
  const personMaskQueue = createSegmentQueue({
    onIdle() {
      if (!keeping) disposeSharedPersonSegmenter();
    },
  });
  const talkLocalControllers: StopHands = new Map();
  const personMaskControllers: StopHands = new Map();

  return {
    /** Finders that share the hidden windows and ffmpeg's frames. */
    heavyFinderTurn: createSegmentQueue(),
    /** Person masks queue here first and then for `heavyFinderTurn`, never the other way round. */
    personMaskQueue,
    /** One transcription at a time, for memory's sake. */
    transcribeTurn: createSegmentQueue(),

    // A second request for the same project or source answers "busy".
    analyzingFaceIds: new Set<string>(),
    preparingTimelineIds: new Set<string>(),
    /** By source fingerprint. */
    separatingVoiceKeys: new Set<string>(),

    speakerLabelControllers: new Map() as StopHands,
    faceTrackControllers: new Map() as StopHands,
    talkLocalControllers,
    /** A project that has one is busy with masks. */
    personMaskControllers,

    /** The one hidden segmenter window, opened on first need. */
    sharedPersonSegmenter(): Segmenter {
      personSegmenter ??= createPersonSegmenter();
      return personSegmenter;
    },
    /** For one who asks picture by picture: opening the window takes many times as long as a picture. */
    keepPersonSegmenter(ms: number): void {
      clearTimeout(keeping);
      keeping = setTimeout(() => {
        keeping = undefined;
        if (personMaskQueue.idle()) disposeSharedPersonSegmenter();
      }, ms).unref();
    },

    /** Ends the local count of speaker turns, its worker and its ffmpeg. */
    stopTalkLocal(): void {
      for (const hand of talkLocalControllers.values()) hand.abort();
    },

    /** For the end of the application: an open hidden window would keep it alive. */
    stopPersonMasks(): void {
      for (const hand of personMaskControllers.values()) hand.abort();
      disposeSharedPersonSegmenter();
    },
  };
}
