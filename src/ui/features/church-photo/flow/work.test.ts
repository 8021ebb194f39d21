import { afterEach, expect, test, vi } from 'vitest';
import type { PhotoProgress } from '#church/photo/requests.ts';
import type { PageLook } from '#church/photo-stage/plan/photo-look.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Project } from '#shared/project/project-types.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { musicTracks } from '#ui/features/sound/music-store.ts';
import { failedPress } from '#ui/kit/popups/failed-press.ts';
import { go } from '#ui/places/place.ts';
import { MUSIC, NOTICES, REFUSALS } from '../ko-photo.ts';
import { newWork } from '../views/start-screen.tsx';
import { readRecipe } from './recipe.ts';
import { arrangementOf } from './state.ts';
import { createWork, unsavedWorks } from './work.ts';

/** Longer than anything here waits. Other tests of the same process may have left timers that never end. */
const MINUTE_MS = 60_000;

const VIDEO = {
  path: '/store/film.mp4',
  name: 'film.mp4',
  playbackUrl: 'qx-media://local/film',
  mediaInfo: { durationSeconds: 900, width: 1920, height: 1080 },
};

/** The number in the file name is the second at which the photo was taken. */
function lookOf(file: string): PageLook {
  const size = { width: 400, height: 300, faces: [] };
  const video = { ...size, duration: 9, hasAudio: true, motion: [], cuts: [] };
  return {
    ...size,
    id: file,
    file,
    path: file,
    kind: file.endsWith('.mp4') ? 'video' : 'photo',
    video: file.endsWith('.mp4') ? video : undefined,
    thumbUrl: '',
    person: null,
    luma: 0.5,
    tone: { u: 0, v: 0, sat: 0.3 },
    taken: '2025-08-14',
    takenAt: `2025-08-14T09:00:${file.replace(/\D/g, '').padStart(2, '0')}`,
    sharp: file.includes('blurred') ? 0.1 : 0.5,
    hash: (file.includes('twin') ? 'a' : '0').repeat(16),
  };
}

function setUp() {
  const kept = { json: '', project: null as Project | null, tell: (_progress: PhotoProgress) => {} };
  const ok = async (): Promise<object> => ({ ok: true });
  const church = {
    photoLook: vi.fn(
      async ({ files }: { files: string[]; runId?: string }): Promise<object> => ({
        ok: true,
        runId: 'run',
        photos: files
          .filter((file) => !kept.json || !file.includes('gone'))
          .map((file) => ({
            ...lookOf(file),
            ...(kept.json && file.includes('card') && { takenAt: '2025-09-01T10:00:00' }),
          })),
        refused: files
          .filter((file) => kept.json && file.includes('gone'))
          .map((file) => ({ file, reason: 'unreadable' })),
      }),
    ),
    photoRender: vi.fn(
      async (_request: object): Promise<object> => ({
        ok: true,
        video: VIDEO,
        musicBaked: false,
        dropToken: 'token',
      }),
    ),
    photoBeat: async () => ({ ok: true, first: 0.25 }),
    photoClipFrames: vi.fn(ok),
    photoCancel: vi.fn(ok),
    photoClose: vi.fn(ok),
    photoRenderDrop: vi.fn(ok),
    photoRecipeSave: vi.fn(async ({ json }: { json: string }) => {
      kept.json = json;
      return { ok: true };
    }),
    photoRecipeLoad: async () => ({ ok: true, json: kept.json }),
    onPhotoProgress(listener: typeof kept.tell) {
      kept.tell = listener;
      return () => {};
    },
  };
  const create = vi.fn(async ({ project }: { project: Project }) => {
    kept.project = project;
    return { ok: true };
  });
  const tracks = [{ id: 'hymn.m4a', bpm: 120 }];
  vi.stubGlobal('qxDesktop', {
    church,
    project: { create, fingerprint: async () => ({ fingerprint: 'print' }) },
    shorts: { listBgmTracks: async () => [...tracks] },
  });
  const onSaved = vi.fn();
  return { church, create, kept, tracks, onSaved, work: createWork(onSaved) };
}

const shownBy = ({ store }: ReturnType<typeof createWork>) =>
  arrangementOf(store.get()).shown.map(({ cell }) => cell.id);

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('more files than one look takes join one run, and none comes twice', async () => {
  const { church, work } = setUp();
  const files = Array.from({ length: 130 }, (_, at) => `/${at}.jpg`);
  await work.add([...files, files[0]!]);
  await work.add([files[5]!, '/new.jpg']);
  const asked = church.photoLook.mock.calls.map(([{ files, runId }]) => [files.length, runId]);
  expect(asked).toEqual([
    [100, undefined],
    [30, 'run'],
    [2, 'run'],
  ]);
  expect(work.store.get().content.media).toHaveLength(131);
  expect([await work.add(['/new.jpg']), work.store.get().notice]).toEqual([false, { text: NOTICES.already }]);
});

test('a move starts from the order of taking, and a photo taken back returns to its place', async () => {
  const { work } = setUp();
  await work.add(['/4.jpg', '/twin-blurred-2.jpg', '/1.jpg', '/twin-3.jpg']);
  work.move('/4.jpg', '/1.jpg');
  expect(shownBy(work)).toEqual(['/4.jpg', '/1.jpg', '/twin-3.jpg']);
  work.editCell('/twin-blurred-2.jpg', { kept: true });
  expect(shownBy(work)).toEqual(['/4.jpg', '/1.jpg', '/twin-blurred-2.jpg', '/twin-3.jpg']);
});

test.each([true, false])('the project adds nothing but unbaked music (baked: %s)', async (musicBaked) => {
  const { church, kept, work, onSaved } = setUp();
  church.photoRender.mockResolvedValue({ ok: true, video: VIDEO, musicBaked });
  await Promise.all([work.add(['/1.jpg', '/2.jpg']), musicTracks.reload()]);
  work.edit({ title: '수련회', aspect: '16:9' });
  // Saving must wait until the music's beat has been analysed.
  work.chooseMusic('hymn.m4a');
  await work.save();

  const { plan } = church.photoRender.mock.calls[0]![0] as {
    plan: { total: number; scenes: { start: number }[] };
  };
  expect(plan.scenes[1]!.start % 0.5).toBe(0.25);
  const { id, name, clips, transcript } = normalizeProject(JSON.parse(JSON.stringify(kept.project)))!;
  expect([name, transcript, clips.length]).toEqual(['수련회', undefined, 1]);
  const { segments, design } = clips[0]!;
  expect(segments).toMatchObject([{ sourceStart: 0, sourceEnd: plan.total, captions: [] }]);
  expect(design).toMatchObject({ aspect: '16:9', endFade: false });
  expect([design.title, design.bgm?.id]).toEqual([undefined, musicBaked ? undefined : 'hymn.m4a']);
  expect(onSaved.mock.calls).toEqual([[expect.objectContaining({ id }), true]]);
});

test('every failed save says why and keeps the work; only an unwritten project drops its video', async () => {
  const { church, create, work } = setUp();
  await work.add(['/1.jpg', '/2.mp4']);
  const { content } = work.store.get();
  const cases: [answer: object, sentence: string][] = [
    [{ reason: 'canceled' }, NOTICES.saveStopped],
    [{ reason: 'fonts' }, NOTICES.fonts],
    [{ reason: 'failed' }, NOTICES.saveFailed],
    [{ reason: 'failed', cause: 'disk-full' }, '디스크가 꽉 찼어요'],
    [{ reason: 'failed', cause: 'window-gone' }, NOTICES.windowGone],
    [{ reason: 'missing', missing: ['/2.mp4'] }, '/2.mp4'],
  ];
  for (const [answer, sentence] of cases) {
    church.photoRender.mockResolvedValueOnce({ ok: false, ...answer });
    await work.save();
    expect(JSON.stringify(work.store.get().notice)).toContain(sentence);
  }
  create.mockRejectedValueOnce(new Error('broken'));
  await work.save();
  expect(church.photoRenderDrop.mock.calls).toEqual([[{ token: 'token' }]]);
  expect(work.store.get()).toMatchObject({
    content,
    job: null,
    notice: { text: NOTICES.noProject },
  });
});

test('a film goes on when its screen is left, and tells how it ended', async () => {
  const { church, onSaved } = setUp();
  let end = (_: object) => {};
  const held = () => new Promise<object>((done) => (end = done));
  const film = { ok: true, video: VIDEO, musicBaked: false };
  for (const [at, answer] of [{ ok: false, reason: 'fonts' }, film].entries()) {
    const work = createWork(onSaved);
    await work.add(['/1.jpg']);
    church.photoRender.mockImplementationOnce(held);
    const saving = work.save();
    await vi.waitUntil(() => church.photoRender.mock.calls.length > at);
    work.close();
    expect([church.photoCancel.mock.calls.length, church.photoClose.mock.calls.length]).toEqual([0, at]);
    end(answer);
    await saving;
    expect(church.photoClose).toHaveBeenCalledTimes(at + 1);
  }
  expect([failedPress.get().told?.text, onSaved.mock.calls.length]).toEqual([NOTICES.fonts, 1]);
});

test('the bell tells of a film whose project was left while it was made', async () => {
  setUp();
  vi.spyOn(makeJobs, 'exportOneClip').mockImplementation(async () => {
    go({ screen: 'home' });
    return {} as never;
  });
  const work = newWork();
  await work.add(['/1.jpg']);
  work.edit({ title: '수련회' });
  await work.save();
  await vi.waitFor(() =>
    expect(inbox.get().notices).toMatchObject([{ text: '「수련회」 영상을 다 만들었어요' }]),
  );
});

test('a save waits for the span that is being prepared, and a stop that came too early is repeated', async () => {
  vi.useFakeTimers();
  const { church, kept, work } = setUp();
  await work.add(['/1.jpg', '/2.mp4']);
  let endJob = () => {};
  const held = () =>
    new Promise<object>((answer) => {
      endJob = () => answer({ ok: false, reason: 'canceled' });
    });
  church.photoClipFrames.mockImplementation(held);
  church.photoRender.mockImplementation(held);
  work.pick('/2.mp4');
  work.editCell('/2.mp4', { span: { start: 2, seconds: 3 } });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(church.photoClipFrames.mock.calls).toMatchObject([[{ id: '/2.mp4', start: 2 }]]);

  const saving = work.save();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect([church.photoCancel.mock.calls.length, church.photoRender.mock.calls.length]).toEqual([1, 0]);
  endJob();
  await vi.waitUntil(() => church.photoRender.mock.calls.length === 1);
  work.stop();
  kept.tell({ stage: 'scene', done: 0, total: 100 });
  expect(church.photoCancel).toHaveBeenCalledTimes(3);
  endJob();
  await saving;
});

test('a run that opens after the screen was left is closed', async () => {
  const { church, work } = setUp();
  const adding = work.add(['/1.jpg']);
  work.close();
  expect(await adding).toBe(false);
  expect(church.photoClose.mock.calls).toEqual([[{ runId: 'run' }]]);
});

test('a recipe opens with what is still there, and names what is gone', async () => {
  const { work, tracks } = setUp();
  await Promise.all([work.add(['/1.jpg', '/gone-2.jpg', '/3.mp4', '/card/4.jpg']), musicTracks.reload()]);
  work.chooseTemplate('feast');
  work.edit({ verse: '보라\n형제가', palette: 1 });
  work.chooseMusic('hymn.m4a');
  work.editCell('/3.mp4', { caption: '찬양', span: { start: 1, seconds: 2 }, sound: false });
  work.move('/3.mp4', '/1.jpg');
  await work.save();

  tracks.pop();
  const again = createWork(() => {});
  expect(await again.reopen('any')).toBe(true);
  again.offerChurch('다른 교회');
  const { content } = work.store.get();
  expect(again.store.get()).toMatchObject({
    templateId: 'feast',
    content: { ...content, bgmId: null, media: content.media.slice(0, 2) },
    notice: {
      text: expect.stringContaining(MUSIC.gone),
      // The second one lies on another memory card now.
      files: ['/gone-2.jpg', '/card/4.jpg'].map((file) => ({ file, text: REFUSALS.gone })),
    },
  });
});

test('photos of two memory cards may have the same path, and a recipe finds the one that is there', async () => {
  const { church, work } = setUp();
  const second = { ...lookOf('/card/7.jpg'), file: '/card/7.jpg (2)', takenAt: '2025-09-01T10:00:00' };
  await work.add(['/card/7.jpg']);
  church.photoLook.mockResolvedValueOnce({ ok: true, runId: 'run', photos: [second], refused: [] });
  await work.add(['/card/7.jpg']);
  expect(shownBy(work)).toEqual(['/card/7.jpg', '/card/7.jpg (2)']);
  work.editCell('/card/7.jpg (2)', { caption: '둘째 날' });
  await work.save();

  const again = createWork(() => {});
  await again.reopen('any');
  const { content, notice } = again.store.get();
  expect(content.media).toMatchObject([{ id: '/card/7.jpg', caption: '둘째 날' }]);
  expect(notice?.files).toEqual([{ file: '/card/7.jpg', text: REFUSALS.gone }]);
});

test('a damaged recipe is refused or mended', () => {
  expect(['{', '[]', '{"content":{}}'].map(readRecipe)).toEqual([null, null, null]);
  const media = [null, { id: 3 }, { id: '/a.mp4', span: 'long' }, { id: '/a.mp4' }];
  const content = { media, title: 7, name: '가'.repeat(99), aspect: '1:1', palette: 9 };
  expect(readRecipe(JSON.stringify({ templateId: 'newer', content }))).toMatchObject({
    templateId: 'scrapbook',
    content: { media: [{ id: '/a.mp4' }], title: '', name: '가'.repeat(12), aspect: '9:16', palette: 0 },
  });
});

test('photos and texts stay until a film was made of them, whether the screen is left or the application ends', async () => {
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, text: string) => void items.set(key, text),
  });
  const { church, work, kept } = setUp();
  const titles = () => unsavedWorks().map(({ recipe }) => recipe.content.title);
  await work.add(['1.jpg', '2.jpg']);
  work.open();
  work.edit({ title: '여름 수련회' });
  // Photos that were never opened aren't missed.
  const stopped = createWork(() => {});
  await stopped.add(['3.jpg']);
  stopped.close();
  work.close();
  expect(titles()).toEqual(['여름 수련회']);

  const later = createWork(() => {});
  expect(await later.resume(unsavedWorks()[0]!)).toBe(true);
  later.open();
  expect([titles(), later.store.get().content.media.length]).toEqual([['여름 수련회'], 2]);
  // What the user changes while the film is being made isn't in it.
  church.photoRender.mockImplementationOnce(async () => {
    later.edit({ title: '가을 수련회' });
    return { ok: true, video: VIDEO, musicBaked: false };
  });
  await later.save();
  expect([kept.project!.name, titles()]).toEqual(['여름 수련회', ['가을 수련회']]);
  // Without room for the recipe, only this list still has the photos.
  church.photoRecipeSave.mockResolvedValueOnce({ ok: false });
  await later.save();
  expect(titles()).toEqual(['가을 수련회']);
  await later.save();
  expect(titles()).toEqual([]);

  // While photos can't be found, leaving keeps the work as it was, and a film of the others ends it.
  kept.json = '';
  const whole = createWork(() => {});
  await whole.add(['5.jpg', 'gone-6.jpg']);
  whole.open();
  const [moved] = unsavedWorks();
  kept.json = '{}';
  for (const end of ['close', 'save'] as const) {
    const partly = createWork(() => {});
    await partly.resume(moved!);
    partly.open();
    expect(unsavedWorks()).toEqual([moved]);
    await partly[end]();
    expect(unsavedWorks()).toEqual(end === 'close' ? [moved] : []);
  }
});
