// The subtitle document of the open clip, as the core writes it for the film. It is asked for a moment after each edit,
// one question at a time, so that typing and dragging are followed closely without a queue behind them.
import type { QxDesktop } from '../../../../bridge/contract.ts';
import { requestedOf } from '../../../../render/plan-length.ts';
import type { RenderPayload } from '../../../../render/render-payload.ts';
import { buildPayload } from '../../../../shared/build-payload.ts';
import type { StageCaptions } from '../../../../subtitles/stage-captions.ts';
import { buildStageTimeMap, type StageTimeMap } from '../../../../subtitles/stage-time-map.ts';
import type { EditorState } from '../../../state/editor-store.ts';
import { createStore, type Readable } from '../../../state/store.ts';

const ASK_AFTER_MS = 120;
const SAME_SECONDS = 1e-6;

export interface StageDocument {
  /** What is to be drawn; null without an open clip. */
  payload: RenderPayload | null;
  /** The clip's cuts as they play. Until the core has answered, as the editor holds them. */
  map: StageTimeMap | null;
  /** The last answer about the open clip. It may be older than the payload. */
  captions: StageCaptions | null;
}

export interface StageDocuments extends Readable<StageDocument> {
  end(): void;
}

/** The cuts of a payload before pauses are trimmed. */
function mapOf({ candidate, speed }: RenderPayload): StageTimeMap {
  const renderedSegments = candidate?.segments?.map((cut) => ({
    id: cut.id,
    startSeconds: cut.sourceStartSeconds,
    endSeconds: cut.sourceEndSeconds,
    speed: cut.speed,
  }));
  return buildStageTimeMap({ renderedSegments, playbackSpeed: speed });
}

function isAnswerTo(payload: RenderPayload, { requested }: StageCaptions): boolean {
  const asked = requestedOf(payload);
  return requested.clipId === asked.clipId && Math.abs(requested.seconds - asked.seconds) < SAME_SECONDS;
}

export function createStageDocuments(
  editor: Readable<Pick<EditorState, 'project' | 'clip'>>,
  stage: () => Pick<QxDesktop['shorts']['stage'], 'captions'> | undefined,
): StageDocuments {
  const store = createStore<StageDocument>({ payload: null, map: null, captions: null });
  let drawnFrom: unknown[] = [];
  let asked: RenderPayload | null = null;
  let isAsking = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const ask = async () => {
    timer = undefined;
    const { payload } = store.get();
    const answerer = stage();
    if (!payload || !answerer || isAsking || payload === asked) return;
    isAsking = true;
    asked = payload;
    const captions = await answerer.captions(payload).catch(() => null);
    isAsking = false;
    const latest = store.get().payload;
    // An answer about cuts that have changed since says nothing of the clip as it is now.
    if (captions && latest && isAnswerTo(latest, captions))
      store.set({ captions, ...(latest === payload && { map: captions.timeMap }) });
    plan();
  };
  const plan = () => {
    if (store.get().payload !== asked) timer ??= setTimeout(ask, ASK_AFTER_MS);
  };

  const follow = () => {
    const { project, clip } = editor.get();
    const { source, transcript, angles } = project;
    const parts = [clip, source, transcript, angles];
    if (parts.every((part, place) => part === drawnFrom[place])) return;
    const isOther = clip?.id !== (drawnFrom[0] as typeof clip)?.id;
    drawnFrom = parts;
    const payload = clip && buildPayload(project, clip.id);
    store.set({ payload, map: payload && mapOf(payload), ...(isOther && { captions: null }) });
    if (isOther && !isAsking) void ask();
    else plan();
  };
  follow();
  const unfollow = editor.subscribe(follow);

  return {
    get: store.get,
    subscribe: store.subscribe,
    end() {
      unfollow();
      clearTimeout(timer);
    },
  };
}
