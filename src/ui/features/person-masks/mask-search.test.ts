import { expect, test, vi } from 'vitest';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { buildStageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { MakeAnswer, MaskCut } from '#vision/masks/mask-requests.ts';
import { MASK_TEXTS } from './ko-masks.ts';
import { createMaskSearch } from './mask-search.ts';

const project = edited(
  { ...sampleProject, clips: [] },
  ...['early', 'late', 'plain'].map((clipId, index) => {
    const segments = [{ id: clipId, sourceStart: 3 * index, sourceEnd: 3 * index + 2 }];
    return { type: 'add-clip', clipId, title: clipId, segments } as const;
  }),
  ...['early', 'late'].map(
    (clipId) =>
      ({ type: 'set-design', clipId, design: { personBlur: { mode: 'blur', amount: 50 } } }) as const,
  ),
);
const everyClip = { project, clipIds: ['early', 'late', 'plain'] };
const STOPPED: MakeAnswer = { ok: true, ready: {}, cancelled: true, elapsedMs: 0 };

/** Only the first clip has its mask. */
function setUp(answer?: MakeAnswer) {
  let end = (_answer: MakeAnswer) => {};
  const make = vi.fn(
    async () =>
      answer ??
      new Promise<MakeAnswer>((resolve) => {
        end = resolve;
      }),
  );
  const cancel = vi.fn(async () => {
    end(STOPPED);
    return { ok: true as const };
  });
  const status = async ({ segments }: { segments: MaskCut[] }) => ({
    ok: true as const,
    ready: Object.fromEntries(segments.map(({ id, start }) => [id, start === 0])),
  });
  /** The film's cuts are longer than those of the editor at both ends, and one line was left out. */
  const captions = async ({ candidate }: RenderPayload) => {
    const { id, sourceStartSeconds: start, sourceEndSeconds: end } = candidate!.segments![0]!;
    const pieces = [
      { id: `${id}-cue-1`, startSeconds: start - 1.5, endSeconds: start + 0.5 },
      { id: `${id}-cue-3`, startSeconds: start + 1, endSeconds: end + 1.2 },
    ];
    const renderedSegments = pieces.map((piece) => ({
      ...piece,
      durationSeconds: piece.endSeconds - piece.startSeconds,
    }));
    return { timeMap: buildStageTimeMap({ renderedSegments }) } as StageCaptions;
  };
  const search = createMaskSearch(
    () => ({ make, status, cancel }),
    () => ({ captions }),
  );
  return { make, cancel, search };
}

test.each<[MakeAnswer, string]>([
  [{ ok: false, reason: 'unsupported' }, MASK_TEXTS.unsupported],
  [{ ...STOPPED, cancelled: false }, MASK_TEXTS.tooBusy],
  [{ ok: false, reason: 'invalid-id' }, MASK_TEXTS.noProject],
  [{ ok: false, reason: 'failed', detail: 'probe' }, MASK_TEXTS.noSource],
  [{ ...STOPPED, cancelled: false, detail: 'No space left on device' }, reasonText('space')],
  [{ ok: false, reason: 'failed', detail: 'window-gone' }, MASK_TEXTS.failed],
])('only the clip without its mask is held back from a film, with a sentence: %j', async (answer, text) => {
  expect(await setUp(answer).search.beforeBake(everyClip)).toEqual({ held: { late: text } });
});

test('one stop ends the search for the open clip and the one that a film waits for', async () => {
  const { search, make } = setUp();
  const supplied = search.supply(project, project.clips[1]!);
  const baked = search.beforeBake(everyClip);
  await expect.poll(() => make).toHaveBeenCalled();
  search.stop(project.id);
  await supplied;
  expect(await baked).toEqual({ held: { late: MASK_TEXTS.stopped } });
  expect(search.get().trouble).toBe(MASK_TEXTS.stopped);
  expect(make).toHaveBeenCalledOnce();
});

test('switching the look off ends its search without a word', async () => {
  const { search, make } = setUp();
  const supplied = search.supply(project, project.clips[1]!);
  await expect.poll(() => make).toHaveBeenCalled();
  search.leave(true);
  await supplied;
  expect(search.get().trouble).toBeNull();
});

test('where pauses are trimmed, masks are made for the cuts that the film plays', async () => {
  const { search, make } = setUp(STOPPED);
  const design = { silenceTrimMode: 'normal' } as const;
  const trimmed = edited(project, { type: 'set-design', clipId: 'late', design });
  await search.beforeBake({ project: trimmed, clipIds: ['late'] });
  expect(make).toHaveBeenCalledWith(
    expect.objectContaining({ segments: [{ id: '0', start: 1.5, end: 6.2 }] }),
  );
});
