import { expect, test, vi } from 'vitest';
import { itemOf } from '#church/drama/page-fields.ts';
import { clipDigest } from '#shared/project/clip-digest.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { projectOfEpisode } from './episode-project.ts';
import { proposalOf } from './episodes.ts';
import { reloadRuns } from './runs-store.ts';

/** One word per second for 200 seconds, in sentences of five words. */
const words = Array.from({ length: 200 }, (_, index) => ({
  index,
  text: `말${index}`,
  start: index,
  end: index + 0.9,
  p: 1,
}));
const sentences = Array.from({ length: 40 }, (_, index) => ({
  index,
  text: '문장',
  start: 5 * index,
  end: 5 * index + 4.9,
  wordStart: 5 * index,
  wordEnd: 5 * index + 4,
}));
const sermon: Project = {
  ...sampleProject,
  clips: [],
  source: { ...sampleProject.source!, durationSeconds: 200 },
  transcript: { language: 'ko', words, sentences },
};

test('a pick becomes an episode that the core takes: one that is too long ends with a sentence', () => {
  const long = proposalOf(sermon, { start: 10, end: 150, title: '긴 이야기', story: 'fable' })!;
  expect(long).toMatchObject({
    pieces: [{ start: 9.9, end: 100 }],
    isShortened: true,
    midEnd: false,
    story: null,
  });
  expect(long.segment.words[0]).toEqual({ text: '말10', start: 0.1, end: 1 });
  expect(itemOf({ ...long, style: 'kids', mode: 'still' })).not.toBeNull();
  expect(proposalOf(sermon, { start: 10, end: 32.9 })).toMatchObject({ midEnd: true, isShortened: false });
  for (const pick of [{ start: 10, end: 25 }, { start: 190, end: 260 }, { start: '1' }, null])
    expect(proposalOf(sermon, pick)).toBeNull();
});

test('a clip is heard in its own order, without struck lines and with the corrections, and keeps its captions’ look', () => {
  const segments = [
    { id: 'late', sourceStart: 100, sourceEnd: 115 },
    { id: 'early', sourceStart: 0, sourceEnd: 15 },
  ];
  const clip = applyCommand(sermon, { type: 'add-clip', clipId: 'clip', title: '클립', segments }).clips[0]!;
  clip.segments[0]!.captions = [
    { captionId: 'a', text: '고친 말 셋', fromSeconds: 0, toSeconds: 2, wordStart: 100, wordEnd: 101 },
    { captionId: 'b', text: '', fromSeconds: 5, toSeconds: 10, wordStart: 105, wordEnd: 109, excluded: true },
  ];
  const look = { captionStyle: 'box', captionBoxColor: 'white', backgroundStrength: 92 } as const;
  clip.design = { ...look, captionBilingual: 'below', speed: 1.5 };
  const { pieces, segment, title, caption } = proposalOf(sermon, null, clip)!;
  expect(caption).toEqual(look);
  expect(pieces.map(({ start, end }) => `${start}-${end}`)).toEqual(['100-105', '110-115', '0-15']);
  expect([0, 1, 5, 10].map((at) => `${segment.words[at]!.text}@${segment.words[at]!.start}`)).toEqual([
    '고친@0',
    '말 셋@1',
    '말110@5',
    '말0@10',
  ]);
  expect([segment.seconds, title]).toEqual([25, '클립']);
});

test('the words are given up only when the project is saved, and a redrawn video keeps the edits', async () => {
  const { segment, pieces } = proposalOf(sermon, { start: 10, end: 34.9 })!;
  const material = {
    ...segment,
    pieces,
    projectId: sermon.id,
    title: '탕자',
    video: '/first.mp4',
    caption: { captionStyle: 'box' },
  };
  const redrawn = () => ({ index: 0, video: material.video, videoUrl: 'url', isProjectOld: true });
  let saved: Project | undefined;
  const write = vi.fn(async ({ project }: { project: Project }) => {
    saved = project;
    return { ok: true };
  });
  const dramaMade = vi.fn(async () => ({ ok: true }));
  const mediaInfo = { durationSeconds: segment.seconds, width: 1080, height: 1920 };
  const bridge = {
    church: {
      dramaMade,
      dramaMaterial: async () => ({ ok: true, material }),
      dramaRuns: async () => ({ ok: true, runs: [{ runId: 'run-of-test', items: [redrawn()] }] }),
      onDramaProgress() {},
    },
    shorts: {
      inspectVideo: async ({ videoPath }: { videoPath: string }) => ({
        path: videoPath,
        playbackUrl: '',
        mediaInfo,
      }),
    },
    project: {
      async load({ id }: { id: string }) {
        const project = id === sermon.id ? sermon : saved;
        return project ? { ok: true, project } : { ok: false, reason: 'not-found' };
      },
      fingerprint: async ({ path }: { path: string }) => ({ fingerprint: path }),
      create: write,
      save: write,
    },
  };
  vi.stubGlobal('qxDesktop', bridge);
  const open = (options?: { mayCreate: boolean }) =>
    projectOfEpisode(bridge as never, { runId: 'run-of-test', item: 0 }, options);

  write.mockResolvedValueOnce({ ok: false });
  expect((await open()).ok).toBe(false);
  expect(dramaMade).not.toHaveBeenCalled();
  await open();
  expect(dramaMade).toHaveBeenCalledOnce();
  expect(saved!.clips[0]!.design.captionStyle).toBe('box');
  const template = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-clean')!;
  const inLook = { type: 'apply-template', clipId: saved!.clips[0]!.id, template } as const;
  expect(applyCommand(saved!, inLook).clips[0]!.design.captionOffsetY).toBeLessThan(0);

  saved = applyCommand(saved!, { type: 'rename-clip', clipId: saved!.clips[0]!.id, title: '고친 이름' });
  const digest = () => clipDigest(saved!, saved!.clips[0]!.id);
  const first = digest();
  Object.assign(material, { video: '/second.mp4', words: [], sentences: [] });
  // The user needn't open it from here.
  await reloadRuns();
  await vi.waitFor(() => expect(dramaMade).toHaveBeenCalledTimes(2));
  expect(dramaMade).toHaveBeenLastCalledWith(expect.objectContaining({ video: '/second.mp4' }));
  expect(saved).toMatchObject({ source: { path: '/second.mp4' }, clips: [{ title: '고친 이름' }] });
  expect(saved.transcript!.words).toHaveLength(25);
  // A scene is taken back, and then forth again. A film of the clip is up to date only with the video that it was made of.
  expect(digest()).not.toBe(first);
  for (const video of ['/first.mp4', '/second.mp4']) {
    material.video = video;
    await reloadRuns();
    await vi.waitFor(() => expect(saved!.source!.path).toBe(video));
    expect(digest() === first).toBe(video === '/first.mp4');
  }

  // After its project was deleted, the episode's words are taken from the sermon.
  const { words: before } = saved.transcript!;
  saved = undefined;
  expect((await open({ mayCreate: false })).ok).toBe(false);
  await open();
  expect(saved!.transcript!.words).toEqual(before);

  const clipId = saved!.clips[0]!.id;
  saved = undefined;
  await projectOfEpisode(bridge as never, { runId: 'run-of-test', item: 1 });
  expect(saved!.clips[0]!.id).not.toBe(clipId);
});
