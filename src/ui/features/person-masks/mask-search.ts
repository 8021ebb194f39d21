// Requests missing person masks from the core: automatically for the open clip, and for other clips before their
// export.
import type { QxDesktop } from '#bridge/contract.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { personBlurFor } from '#layers/person-blur/person-look.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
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

/** The parts of the source whose background a clip changes. Second cameras have no masks. */
export function maskRangesOf({ source }: Project, { design, segments }: Clip): MaskRange[] {
  return segments.flatMap(({ sourceStart: start, sourceEnd, angle, personBlur }, index) => {
    if (!source || angle || !personBlurFor(design.personBlur, personBlur)) return [];
    const tail = segments[index + 1]?.transitionIn
      ? Math.min(TAIL_SECONDS, source.durationSeconds - sourceEnd)
      : 0;
    return { start, end: sourceEnd + Math.max(0, tail) };
  });
}

type MaskBridge = Pick<QxDesktop['shorts']['personMask'], 'make' | 'status' | 'cancel'>;

export function createMaskSearch(bridge: () => MaskBridge) {
  const inTurn = createSerialQueue();
  /** Why the open clip still lacks masks. While this is set, no automatic search starts. */
  const store = createStore<{ trouble: string | null }>({ trouble: null });
  /** Counts the stops, because a stop also cancels waiting searches. */
  let stops = 0;
  /** The latest search for the open clip. Older searches that still wait are dropped. */
  let newest: object | null = null;
  /** The project whose open clip is getting masks. */
  let supplying: string | null = null;

  /** Returns which ranges have a mask in the end, and why others don't. */
  function search(project: Project, ranges: readonly MaskRange[], mayMake = () => true) {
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
        const answer = await bridge()
          .make(request)
          .catch((): MakeAnswer => ({ ok: false }));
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

  const beforeBake: RenderStep = async ({ project, clipIds }) => {
    const clips = project.clips.filter(({ id }) => clipIds.includes(id));
    const needs = clips.flatMap((clip) =>
      maskRangesOf(project, clip).map((range) => ({ clipId: clip.id, range })),
    );
    if (needs.length === 0) return {};
    const { ready, trouble } = await search(
      project,
      needs.map(({ range }) => range),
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
      const { trouble } = await search(project, maskRangesOf(project, clip), () => {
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

export const maskSearch = createMaskSearch(() => qxDesktop!.shorts.personMask);
