// Plays the source file as the clip, cut by cut. Two video elements alternate: one plays while the other waits at the
// start of the next cut, so that the change isn't noticeable.

import type { SourceSeconds } from '#shared/clocks.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { cutEndGuard, playOrderStep, type StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { momentAt, type Playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { middleOfFrame, sourceOfFrame } from './stage-plan.ts';
import { createDeck, type Deck, hasPicture, isAt, seekDeck } from './video-deck.ts';

/** Milliseconds between checks for the end of a cut. */
const CLOCK_MS = 15;
/** The player leaves a cut this many played seconds early, so that the source's following sound isn't heard. */
const LOOKAHEAD_SECONDS = 0.025;
const REPORT_MS = 50;
/** Nobody hears a smaller change. */
const LEAST_VOLUME_STEP = 0.002;
/** Half a frame before the end of a span, to show its last picture. */
const LAST_SECONDS = 1 / 60;

export interface PlayedClip {
  clip: Clip;
  map: StageTimeMap;
  /** Returns the volume at a time of a span, from 0 to 1. */
  volumeAt: (spanIndex: number, seconds: SourceSeconds) => number;
}

interface StagePlayerOptions {
  head: Playhead;
  /** Called at each use, so that it always returns the current clip. */
  played: () => PlayedClip | null;
  /** Called when a new picture can be drawn. */
  onPicture: () => void;
  /** Called when another span begins, while the last picture of the previous one is still drawn. */
  onCut: (next: number) => void;
  /** Called when the file is open, with or without a displayable picture, or when it can't be opened. */
  onOpen: (hasPicture: boolean) => void;
}

export interface StagePlayer {
  open(src: string): void;
  /** Call this when the clip or its time map has changed. */
  refresh(): void;
  advance(): void;
  /** Returns the element with the current picture; null while it is loading. */
  picture(): HTMLVideoElement | null;
  /** Returns the playing element, whether or not it has a picture. */
  element(): HTMLVideoElement;
  /** Returns how many pictures have arrived. */
  presented(): number;
  /** Whether a new picture has arrived since the last call. */
  takeNew(): boolean;
  time(): SourceSeconds;
  spanIndex(): number;
  /** Returns the last picture of a span, for a paused stage; null until it has loaded. */
  lastPictureOf(spanIndex: number): HTMLVideoElement | null;
  end(): void;
}

const cutOf = ({ ids }: StageTimeMap, spanIndex: number) => parentSegmentId(ids[spanIndex] ?? undefined);

export function createStagePlayer(options: StagePlayerOptions): StagePlayer {
  const { head, played, onPicture, onCut, onOpen } = options;
  let spanIndex = -1;
  let jumps = -1;
  let isPlaying = false;
  let hasNew = false;
  let presented = 0;
  let reportedAt = 0;
  let tickedAt = 0;
  let clock: ReturnType<typeof setInterval> | undefined;

  const deckOptions = {
    isFront: (deck: Deck) => decks[0] === deck,
    isPlaying: () => isPlaying,
    onPicture,
    onOpen,
    onPresent(isFront: boolean) {
      if (isFront) hasNew = true;
      presented += 1;
    },
  };
  const decks: [Deck, Deck] = [createDeck(deckOptions), createDeck(deckOptions)];
  const front = () => decks[0];
  const spare = () => decks[1];
  /**
   * Whether the file can't be opened. The clip then plays without video, so that stills and texts still follow the
   * playhead.
   */
  const isCounted = () => front().video.error !== null;

  const setVolume = ({ volumeAt }: PlayedClip) => {
    const { video, goal } = front();
    const volume = volumeAt(spanIndex, goal ?? video.currentTime);
    if (Math.abs(video.volume - volume) > LEAST_VOLUME_STEP) video.volume = volume;
  };
  const setPace = () => {
    const now = played();
    if (!now) return;
    const { video } = front();
    const { playbackSpeed, spans } = now.map;
    const pace = playbackSpeed * (spans[spanIndex]?.rate ?? 1);
    if (video.playbackRate !== pace) video.playbackRate = pace;
    setVolume(now);
  };

  /** Moves the waiting element to the position that is needed next. */
  const prepare = (map: StageTimeMap) => {
    const [span, next] = [map.spans[spanIndex], map.spans[spanIndex + 1]];
    // When the next cut directly continues this one in the source, the same element plays on.
    if (isPlaying && span && next && cutEndGuard(map, span.sourceEnd, spanIndex))
      seekDeck(spare(), next.sourceStart);
  };

  const startVideo = () => {
    const { video } = front();
    if (isCounted()) return;
    front().goal = null;
    video.play().catch((error: DOMException) => {
      // A jump or a pause interrupts the start of playback, which isn't an error.
      if (error.name !== 'AbortError' && isPlaying && front().video === video && !isCounted()) head.pause();
    });
  };

  const enter = (map: StageTimeMap, index: number, seconds?: SourceSeconds) => {
    onCut(index);
    spanIndex = index;
    if (seconds !== undefined && isAt(spare(), seconds)) {
      front().video.pause();
      decks.reverse();
      startVideo();
      hasNew = true;
    } else if (seconds !== undefined) seekDeck(front(), seconds);
    setPace();
    prepare(map);
  };

  const report = ({ clip, map }: PlayedClip, sourceSeconds: SourceSeconds) => {
    head.reached(secondsOf(clip, { sourceSeconds, segmentId: cutOf(map, spanIndex) }));
  };

  const halt = () => {
    isPlaying = false;
    clearInterval(clock);
    for (const { video } of decks) video.pause();
  };

  const advance = () => {
    const now = played();
    const { video } = front();
    if (!isPlaying || !now || video.seeking || isCounted()) return;
    const { map } = now;
    const time = video.currentTime;
    const span = map.spans[spanIndex];
    const lookahead = LOOKAHEAD_SECONDS * video.playbackRate;
    if (span && time >= span.sourceStart && time < span.sourceEnd - lookahead) return;

    const facts = { fileEndSeconds: video.duration, rate: video.playbackRate };
    const step = cutEndGuard(map, time, spanIndex, lookahead) ?? playOrderStep(map, time, spanIndex, facts);
    if (step.kind === 'end') {
      halt();
      head.finish();
      head.reached(head.get().length);
      place();
    } else if (step.kind === 'seek') enter(map, step.spanIndex, step.sourceSeconds);
    else if (step.spanIndex !== spanIndex) enter(map, step.spanIndex);
  };

  const countOn = (passed: number) => {
    const { seconds, length } = head.get();
    head.reached(seconds + passed);
    if (seconds + passed >= length) head.finish();
    else place();
  };

  const tick = () => {
    const passed = (performance.now() - tickedAt) / 1000;
    tickedAt = performance.now();
    if (isCounted()) return countOn(passed);
    advance();
    const now = played();
    const { video } = front();
    if (now) setVolume(now);
    if (!isPlaying || !now || video.seeking || performance.now() - reportedAt < REPORT_MS) return;
    reportedAt = performance.now();
    report(now, video.currentTime);
  };

  const start = () => {
    isPlaying = true;
    setPace();
    startVideo();
    const now = played();
    if (now) prepare(now.map);
    tickedAt = performance.now();
    clock = setInterval(tick, CLOCK_MS);
    onPicture();
  };

  const stop = () => {
    const now = played();
    const { video } = front();
    const isThere = now && !video.seeking && hasPicture(video);
    halt();
    if (isThere) report(now, video.currentTime);
    place();
  };

  /** Returns the span at the playhead. If a pause was removed there, returns the next remaining span of the cut. */
  const findSpan = ({ clip, map }: PlayedClip) => {
    const { seconds } = head.get();
    const { segmentId, ...exact } = momentAt(clip, seconds);
    const middle = momentAt(clip, middleOfFrame(seconds));
    const { sourceSeconds } = middle.segmentId === segmentId ? middle : exact;
    const ofCut = map.spans
      .map((span, index) => ({ span, index }))
      .filter(({ index }) => cutOf(map, index) === segmentId);
    const found = ofCut.find(({ span }) => sourceSeconds < span.sourceEnd) ?? ofCut.at(-1);
    return { index: found?.index ?? 0, sourceSeconds };
  };

  /** Shows the exported frame at the playhead. */
  function place(): void {
    const now = played();
    if (!now) return;
    const { index, sourceSeconds } = findSpan(now);
    const span = now.map.spans[index];
    if (!span) return;
    spanIndex = index;
    setPace();
    seekDeck(front(), sourceOfFrame(span, Math.min(sourceSeconds, span.sourceEnd - LAST_SECONDS)));
    prepare(now.map);
    onPicture();
  }

  const follow = () => {
    const { jumps: latest, playing } = head.get();
    if (latest !== jumps) {
      jumps = latest;
      place();
    }
    if (playing && !isPlaying) start();
    if (!playing && isPlaying) stop();
  };
  const unfollow = head.subscribe(follow);

  return {
    open(src) {
      for (const deck of decks) {
        deck.goal = null;
        deck.sent = null;
        deck.video.src = src;
      }
      place();
    },
    refresh() {
      const now = played();
      if (!now || !isPlaying) return place();
      spanIndex = findSpan(now).index;
      setPace();
      prepare(now.map);
    },
    advance,
    picture: () => (hasPicture(front().video) ? front().video : null),
    element: () => front().video,
    presented: () => presented,
    takeNew() {
      const taken = hasNew;
      hasNew = false;
      return taken;
    },
    time: () => (isPlaying && !isCounted() ? null : front().goal) ?? front().video.currentTime,
    spanIndex: () => spanIndex,
    lastPictureOf(index) {
      const span = played()?.map.spans[index];
      if (isPlaying || !span) return null;
      const seconds = sourceOfFrame(span, span.sourceEnd - LAST_SECONDS);
      seekDeck(spare(), seconds);
      return isAt(spare(), seconds) ? spare().video : null;
    },
    end() {
      unfollow();
      halt();
      for (const { video } of decks) {
        video.removeAttribute('src');
        video.load();
      }
    },
  };
}
