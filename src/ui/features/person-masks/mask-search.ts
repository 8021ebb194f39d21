// Requests missing person masks from the core: automatically for the open clip, and for other clips before their
// export.
import type { QxDesktop } from '#bridge/contract.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { stoppedWith } from '#kit/stoppable.ts';
import { personBlurFor } from '#layers/person-blur/person-look.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { stageMask } from '#ui/features/stage/video/mask-state.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import type { MaskRange } from '#vision/masks/mask-recipe.ts';
import type { MakeAnswer } from '#vision/masks/mask-requests.ts';
import { MASK_TEXTS } from './ko-masks.ts';

/** A transition shows a cut for a moment after its end. */
const TAIL_SECONDS = 1;
/** After the page reloads, an earlier request may still be running. */
const BUSY_RETRY_MS = 1000;

const REFUSALS: Record<string, string> = {
  unsupported: MASK_TEXTS.unsupported,
  unavailable: MASK_TEXTS.unsupported,
  'invalid-id': MASK_TEXTS.noProject,
  'invalid-path': MASK_TEXTS.noSource,
};

function troubleOf(answer: MakeAnswer): string {
  if (answer.ok && answer.cancelled) return MASK_TEXTS.stopped;
  // Not an error: the mask exceeded its size limit, and would again.
  if (answer.ok && !answer.detail) return MASK_TEXTS.tooBusy;
  if (answer.detail === 'probe' || answer.detail === 'cut-off') return MASK_TEXTS.noSource;
  return (!answer.ok && REFUSALS[answer.reason ?? '']) || errorText(answer.detail) || MASK_TEXTS.failed;
}

/**
 * The parts of the source whose background a clip changes. Second cameras have no masks. `played` are the cuts of the
 * film if they may be longer than those of the editor.
 */
export function maskRangesOf(
  { source }: Project,
  { design, segments }: Clip,
  played?: Pick<StageTimeMap, 'ids' | 'spans'>,
): MaskRange[] {
  return segments.flatMap(({ id, sourceStart, sourceEnd, angle, personBlur }, index) => {
    if (!source || angle || !personBlurFor(design.personBlur, personBlur)) return [];
    const spans = played?.spans.filter((_, at) => parentSegmentId(played.ids[at] ?? '') === id) ?? [];
    const start = Math.min(sourceStart, ...spans.map((span) => span.sourceStart));
    const end = Math.max(sourceEnd, ...spans.map((span) => span.sourceEnd));
    const tail = segments[index + 1]?.transitionIn ? Math.min(TAIL_SECONDS, source.durationSeconds - end) : 0;
    return { start, end: end + Math.max(0, tail) };
  });
}

type MaskBridge = Pick<QxDesktop['shorts']['personMask'], 'make' | 'status' | 'cancel'>;
type AskStage = Pick<QxDesktop['shorts']['stage'], 'captions'>;

export function createMaskSearch(bridge: () => MaskBridge, stage: () => AskStage) {
  const inTurn = createSerialQueue();
  /** Why the open clip still lacks masks. While this is set, no automatic search starts. */
  const store = createStore<{ trouble: string | null }>({ trouble: null });
  /** Counts the stops, because a stop also cancels waiting searches. */
  let stops = 0;
  /** The latest search for the open clip. Older searches that still wait are dropped. */
  let newest: object | null = null;
  /** The project whose open clip is getting masks. */
  let supplying: string | null = null;

  /** Trimming pauses also widens cuts. Only the core knows by how much, since it has measured the sound. */
  async function rangesOf(project: Project, clip: Clip): Promise<MaskRange[]> {
    const edited = maskRangesOf(project, clip);
    const { silenceTrimMode: mode = 'off' } = clip.design;
    const payload = edited.length > 0 && mode !== 'off' ? buildPayload(project, clip.id) : null;
    const answer =
      payload &&
      (await stage()
        .captions(payload)
        .catch(() => null));
    return answer ? maskRangesOf(project, clip, answer.timeMap) : edited;
  }

  /** Returns which ranges have a mask in the end, and why others don't. */
  function search(
    project: Project,
    ranges: readonly MaskRange[],
    mayMake: () => boolean,
    signal?: AbortSignal,
  ) {
    // The ids of cuts are unique only within a clip, so indexes are used instead.
    const segments = ranges.map((range, index) => ({ ...range, id: String(index) }));
    const request = { projectId: project.id, videoPath: project.source?.path ?? '', segments };
    const stopsBefore = stops;
    const personMaskReady = async () => {
      const status = await bridge()
        .status(request)
        .catch(() => null);
      return segments.map(({ id }) => (status?.ok && status.ready[id]) || false);
    };
    const outcome = (ready: boolean[], why: string) => ({
      ready,
      trouble: ready.includes(false) ? why : null,
    });

    return inTurn(async () => {
      for (;;) {
        const ready = await personMaskReady();
        if (!ready.includes(false) || stops !== stopsBefore || !mayMake())
          return outcome(ready, MASK_TEXTS.stopped);
        const make = () => bridge().make(request);
        const answer = await stoppedWith(signal, () => cancel(project.id), make).catch(
          (): MakeAnswer => ({ ok: false }),
        );
        supplying = null;
        if (answer.ok || answer.reason !== 'busy') {
          stageMask.set({ searches: stageMask.get().searches + 1 });
          return outcome(await personMaskReady(), troubleOf(answer));
        }
        await new Promise((done) => setTimeout(done, BUSY_RETRY_MS));
      }
    });
  }

  const cancel = (projectId: string) =>
    void bridge()
      .cancel({ projectId })
      .catch(() => {});

  const beforeBake: RenderStep = async ({ project, clipIds, signal }) => {
    const clips = project.clips.filter(({ id }) => clipIds.includes(id));
    const needs: { clipId: string; range: MaskRange }[] = [];
    for (const clip of clips)
      needs.push(...(await rangesOf(project, clip)).map((range) => ({ clipId: clip.id, range })));
    if (needs.length === 0) return {};
    const { ready, trouble } = await search(
      project,
      needs.map(({ range }) => range),
      () => !signal?.aborted,
      signal,
    );
    if (!trouble) store.set({ trouble });
    const held = needs.filter((_, index) => !ready[index]).map(({ clipId }) => [clipId, trouble]);
    return { held: Object.fromEntries(held) };
  };

  return {
    ...store,
    beforeBake,

    async supply(project: Project, clip: Clip): Promise<void> {
      const own = {};
      newest = own;
      const { trouble } = await search(project, await rangesOf(project, clip), () => {
        if (newest === own) supplying = project.id;
        return newest === own;
      });
      if (newest === own) store.set({ trouble });
    },

    /**
     * Called when the clip no longer shows the effect. Its masks are still finished, unless the effect was switched
     * off.
     */
    leave(isOff: boolean): void {
      if (isOff && supplying) cancel(supplying);
      newest = null;
      store.set({ trouble: null });
    },

    stop(projectId: string): void {
      stops += 1;
      cancel(projectId);
    },
  };
}

export const maskSearch = createMaskSearch(
  () => qxDesktop!.shorts.personMask,
  () => qxDesktop!.shorts.stage,
);
