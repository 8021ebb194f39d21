// Provides the open clip's export data and its subtitle document from the core. The core gets one request at a time, so
// that typing and dragging don't fill a queue.

import type { QxDesktop } from '#bridge/contract.ts';
import { geometryFor } from '#geometry/aspects.ts';
import { createRevisionSender } from '#shared/changes.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Caption, Clip, Segment } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { buildStageTimeMap, type StageTimeMap, spanAtSource } from '#subtitles/stage/stage-time-map.ts';
import { requestedOf } from '#timing/plan-length.ts';
import { isLongClip, REST_MS } from '#ui/editor/playing/long-clip.ts';
import type { EditorState } from '#ui/editor/project/editor-store.ts';
import type { Readable } from '#ui/kit/state/store.ts';
import { filmSecond } from './stage-plan.ts';

/** Minimum milliseconds between a response and the next request. Later edits are requested immediately. */
const ASK_AFTER_MS = 120;
const SAME_SECONDS = 1e-6;

export interface StageDocument {
  /** The export data without caption lines, which only the core needs. Null without an open clip. */
  payload: RenderPayload | null;
  /** The clip's cuts in playing order. Until the core has responded, those of the editor are used. */
  map: StageTimeMap | null;
  /** The last response for the open clip. It may be older than the payload. */
  captions: StageCaptions | null;
}

export interface StageDocuments extends Readable<StageDocument> {
  /** Requests the document again for the same clip, because its fonts depend on the installed ones. */
  renew(): void;
  end(): void;
}

/**
 * Converts a moment to the time of a response's documents and layers. If the response is older than the last edit, its
 * own cuts are used.
 */
export function documentSecond(
  captions: StageCaptions | null,
  spanIndex: number,
  time: SourceSeconds,
): JoinedSeconds | null {
  const own = captions?.timeMap.spans[spanIndex];
  const span =
    own && own.sourceStart <= time && time < own.sourceEnd ? own : spanAtSource(captions?.timeMap, time);
  return span ? filmSecond(span, time) : null;
}

/**
 * Returns the response whose texts can be drawn. Texts for another frame format would be stretched, so they are hidden
 * until the next response.
 */
export function drawnCaptions({ payload, captions }: StageDocument): StageCaptions | null {
  const { playRes } = geometryFor(payload?.aspect);
  return captions && same(captions.playRes, playRes) ? captions : null;
}

type Edited = Pick<EditorState, 'project' | 'clip'>;

const NO_LINES: Caption[] = [];
/** Cached, so that values derived from a cut stay the same objects during a drag. */
const bareCuts = new WeakMap<Segment, Segment>();

function withoutLines(cut: Segment): Segment {
  const bare = bareCuts.get(cut) ?? { ...cut, captions: NO_LINES };
  bareCuts.set(cut, bare);
  return bare;
}

function payloadWithoutLines({ project, clip }: Edited): RenderPayload | null {
  if (!clip) return null;
  const segments = clip.segments.map(withoutLines);
  return buildPayload({ ...project, clips: [{ ...clip, segments }] }, clip.id);
}

/** Returns the time map of a payload without removed pauses. */
export function mapOf({ candidate, speed }: RenderPayload): StageTimeMap {
  const renderedSegments = candidate?.segments?.map((cut) => ({
    id: cut.id,
    startSeconds: cut.sourceStartSeconds,
    endSeconds: cut.sourceEndSeconds,
    speed: cut.speed,
  }));
  return buildStageTimeMap({ renderedSegments, playbackSpeed: speed });
}

/** A response is outdated when the cuts have changed since the request. */
function isAnswerTo(payload: RenderPayload, { requested }: StageCaptions): boolean {
  const { clipId, seconds } = requestedOf(payload);
  return requested.clipId === clipId && Math.abs(requested.seconds - seconds) < SAME_SECONDS;
}

/** Whether two states lead to the same exported video. */
function isSameClip(one: Edited, other: Edited): boolean {
  const [before, now] = [one.project, other.project];
  return (
    one.clip === other.clip &&
    before.source === now.source &&
    before.transcript === now.transcript &&
    before.angles === now.angles
  );
}

export function createStageDocuments(
  editor: Readable<Edited>,
  stage: () => Pick<QxDesktop['shorts']['stage'], 'captionsOfRevision'> | undefined,
): StageDocuments {
  const listeners = new Set<() => void>();
  const tell = () => {
    for (const listener of [...listeners]) listener();
  };
  let builtFrom: Edited | null = null;
  let document: StageDocument = { payload: null, map: null, captions: null };
  let asked: RenderPayload | null = null;
  let isAsking = false;
  let answeredAt = 0;
  /** The texts of clips that were open before appear at once. An edited clip is another object. */
  const answers = new WeakMap<Clip, StageCaptions>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const send = createRevisionSender(async (revision) => stage()?.captionsOfRevision(revision));

  /** Built on demand, because a drag may change the clip several times between two pictures. */
  const get = () => {
    const edited = editor.get();
    if (builtFrom && isSameClip(builtFrom, edited)) return document;
    const isOther = builtFrom?.clip?.id !== edited.clip?.id;
    builtFrom = edited;
    const payload = payloadWithoutLines(edited);
    const known = edited.clip && answers.get(edited.clip);
    document = {
      payload,
      map: known ? known.timeMap : payload && mapOf(payload),
      captions: known ?? (isOther ? null : document.captions),
    };
    return document;
  };

  const ask = async () => {
    timer = undefined;
    const { payload } = get();
    const { project, clip } = editor.get();
    if (!payload || !clip || !stage() || isAsking || payload === asked) return;
    isAsking = true;
    asked = payload;
    const captions = await send(buildPayload(project, clip.id)).catch(() => null);
    isAsking = false;
    answeredAt = Date.now();
    const now = get();
    if (captions && 'requested' in captions) answers.set(clip, captions);
    if (captions && 'requested' in captions && now.payload && isAnswerTo(now.payload, captions)) {
      document = { ...now, captions, ...(now.payload === payload && { map: captions.timeMap }) };
      tell();
    }
    if (now.payload !== asked) askSoon();
  };
  const askSoon = () => {
    if (isLongClip(editor.get().clip)) {
      clearTimeout(timer);
      timer = setTimeout(ask, REST_MS);
    } else timer ??= setTimeout(ask, clamp(answeredAt + ASK_AFTER_MS - Date.now(), 0, ASK_AFTER_MS));
  };

  let heard = editor.get();
  const unfollow = editor.subscribe(() => {
    const edited = editor.get();
    if (isSameClip(heard, edited)) return;
    heard = edited;
    askSoon();
    tell();
  });
  void ask();

  return {
    get,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    renew() {
      asked = null;
      askSoon();
    },
    end() {
      unfollow();
      clearTimeout(timer);
    },
  };
}
