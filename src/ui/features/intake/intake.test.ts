import { expect, test, vi } from 'vitest';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { Project } from '#shared/project/project-types.ts';
import { createIntake } from './intake.ts';
import { videoAmong } from './take-file.ts';
import { wholeInstead } from './whole-instead.ts';

const LINK = 'https://youtu.be/abcdefghijk';
const video = {
  path: '/library/a.mp4',
  name: '면접 특강.mp4',
  sizeBytes: 1,
  mediaInfo: { durationSeconds: 600, width: 1920, height: 1080, codec: 'h264', hasAudio: true },
  playbackUrl: 'qx-media://a',
  sourceType: 'local-file',
} as QxVideoFile;
const transcript = {
  language: 'ko',
  words: [{ index: 0, text: '안녕', start: 0, end: 1, p: 1 }],
  sentences: [{ index: 0, text: '안녕', start: 0, end: 1, wordStart: 0, wordEnd: 0 }],
};

function setUp(church?: object) {
  const answers = {
    inspectVideo: vi.fn(async (_: { videoPath: string }) => video),
    selectVideo: vi.fn(async (): Promise<unknown> => ({ canceled: true })),
    peekYouTube: vi.fn(async (_: { url: string }): Promise<unknown> => null),
    downloadYouTubeVideo: vi.fn(async (_: object): Promise<unknown> => ({ file: video })),
    downloadDriveVideo: vi.fn(async (_: { url: string }): Promise<unknown> => ({ file: video })),
    stopDownload: vi.fn(async () => ({ ok: true, stopped: 1 })),
    getPathForFile: async (file: File) => `/home/${file.name}`,
    dictionary: { list: async () => ({ ok: true, entries: [{ from: '테살린', to: 'Tessaline' }] }) },
    onDownloadProgress: () => () => {},
  };
  const open = vi.fn(
    async ({ id }: { id?: string }): Promise<unknown> => ({ ok: true, id, file: video, transcript }),
  );
  const bridge = {
    church,
    shorts: answers,
    sample: { open },
    project: { fingerprint: async () => ({ fingerprint: 'f' }) },
  };
  const projects: Project[] = [];
  const handOver = vi.fn();
  const gate = vi.fn((action: () => void) => action());
  const intake = createIntake({
    bridge: () => bridge as never,
    handOver,
    gate,
    onProject: (project) => projects.push(project),
  });
  return { answers, open, projects, intake, handOver, gate };
}

test('photos, documents and web pages go on to where they are taken, and what nobody takes is refused at once', async () => {
  const { answers, intake, handOver, gate } = setUp();
  const [photo, text, archive] = ['a.JPG', '전단.pdf', 'b.zip'].map((name) => ({ name }) as File);
  await intake.dropFile([archive!, photo!, text!]);
  expect(handOver).toHaveBeenLastCalledWith({ files: [photo, text] });
  await intake.submitLink('shop.example.com/products/7');
  expect(handOver).toHaveBeenLastCalledWith({ link: 'https://shop.example.com/products/7' });
  await intake.submitLink('https://drive.google.com/drive/folders/abc');
  await intake.dropFile([archive!]);
  expect(intake.get().fileFault).toBe('지원하는 영상 파일을 선택해 주세요');
  expect(handOver).toHaveBeenCalledTimes(2);
  expect(gate).not.toHaveBeenCalled();

  await intake.dropFile([photo!, { name: 'a.mp4' } as File, { name: 'b.mp4' } as File]);
  await vi.waitFor(() => expect(intake.get()).toMatchObject({ busy: false, others: 2 }));
  expect(answers.inspectVideo).toHaveBeenCalledOnce();
});

test('a dropped video becomes a project; what is no video says so and changes nothing else', async () => {
  const { answers, projects, intake } = setUp();
  const files = ['메모.txt', '강의.MOV', '다른.mp4'].map((name) => ({ name }) as File);
  expect(videoAmong(files)?.name).toBe('강의.MOV');
  await Promise.all([intake.dropFile(files), intake.dropFile([{ name: '또.mp4' } as File])]);
  await vi.waitFor(() => expect(projects).toHaveLength(1));
  expect(answers.inspectVideo.mock.calls).toEqual([[{ videoPath: '/home/강의.MOV' }]]);
  expect(projects).toMatchObject([
    { name: '면접 특강', source: { path: '/library/a.mp4', durationSeconds: 600, fingerprint: 'f' } },
  ]);

  for (const [message, shown] of [
    ['파일이 손상되어 영상을 읽을 수 없어요.', '파일이 손상되어 영상을 읽을 수 없어요'],
    ["ENOENT: no such file '/home/민수'", /다른 영상으로/],
  ] as const) {
    answers.inspectVideo.mockRejectedValueOnce(new Error(message));
    await intake.dropFile([{ name: 'a.mp4' } as File]);
    await vi.waitFor(() => expect(intake.get().fileFault).toMatch(shown));
  }
  // Some programs offer a video that is no file yet.
  await intake.dropFile([]);
  expect(intake.get().fileFault).toMatch(/저장한 뒤/);
  expect(projects).toHaveLength(1);
});

test('of a long file one may take a part', async () => {
  const { answers, projects, intake } = setUp();
  const long = { ...video, mediaInfo: { ...video.mediaInfo!, durationSeconds: 7200 } };
  answers.inspectVideo.mockResolvedValue(long);
  answers.peekYouTube.mockResolvedValue({ ok: true, cached: false, title: '면접', channel: '' });
  await intake.submitLink('youtu.be/abcdefghijk');
  expect(intake.get().card?.url).toBe(LINK);
  await intake.dropFile([{ name: 'a.mp4' } as File]);
  await vi.waitFor(() => expect(intake.get()).toMatchObject({ busy: false, file: long, card: null }));
  expect(projects).toEqual([]);
  intake.setSection({ from: 600, to: 1200 });
  await intake.takeFile();
  expect(projects[0]?.source).toMatchObject({ section: { from: 600, to: 1200 }, sectionInFile: true });
  expect(intake.get().file).toBeNull();
});

test('a stopped file is no failure', async () => {
  const { answers, intake } = setUp();
  answers.inspectVideo.mockImplementationOnce(
    () =>
      new Promise((_, fail) =>
        answers.stopDownload.mockImplementationOnce(async () => {
          fail(new Error('This operation was aborted'));
          return { ok: true, stopped: 1 };
        }),
      ),
  );
  await intake.dropFile([{ name: 'a.mp4' } as File]);
  await intake.stop();
  await vi.waitFor(() => expect(intake.get()).toMatchObject({ busy: false, stopped: true, fileFault: null }));
});

test('a link is looked at first, and a failed part is offered again with the same link', async () => {
  const { answers, projects, intake } = setUp();
  // Whoever changes the link meanwhile gets neither its card nor, if nothing could be learnt, its video.
  const looking = [intake.submitLink(LINK), intake.submitLink(LINK)];
  intake.setLink('https://youtu.be/other');
  await Promise.all(looking);
  expect(answers.peekYouTube).toHaveBeenCalledOnce();
  expect(intake.get()).toMatchObject({ busy: false, card: null });
  expect(answers.downloadYouTubeVideo).not.toHaveBeenCalled();

  const peek = {
    ok: true,
    cached: false,
    title: ' 면접 ',
    channel: '채널',
    durationSeconds: 600,
    thumbnail: null,
  };
  answers.peekYouTube.mockResolvedValue(peek);
  await intake.submitLink(` ${LINK} `);
  expect(intake.get()).toMatchObject({ busy: false, card: { url: LINK, channel: '채널' }, section: null });

  const section = { from: 60, to: 180 };
  answers.downloadYouTubeVideo.mockResolvedValueOnce({ ok: false, reason: 'failed', code: 'network' });
  await intake.startYouTubeDownload(LINK, section);
  expect(answers.downloadYouTubeVideo).toHaveBeenCalledWith({
    url: LINK,
    section,
    title: '면접',
    prompt: 'Tessaline',
    language: undefined,
  });
  expect(intake.get()).toMatchObject({ card: null, failure: { from: 'youtube', code: 'network' } });
  await intake.submitLink(LINK);
  expect(intake.get()).toMatchObject({ section, failure: null });
  answers.peekYouTube.mockResolvedValueOnce({ ...peek, durationSeconds: 100 });
  await intake.submitLink(LINK);
  expect(intake.get().section).toBeNull();

  // When the video is already in the library or can't be checked first, the download itself reports everything else.
  for (const answer of [
    { ok: true, cached: true, title: 'a' },
    { ok: false, reason: 'failed', code: 'blocked' },
  ]) {
    answers.peekYouTube.mockResolvedValueOnce(answer);
    await intake.submitLink(LINK);
  }
  expect(projects).toHaveLength(2);
  answers.peekYouTube.mockResolvedValueOnce({ ok: false, reason: 'live', code: 'live' });
  await intake.submitLink(LINK);
  expect(projects).toHaveLength(2);
  expect(intake.get().failure?.code).toBe('live');

  // Without a connection, only the check of the link reports the cause.
  answers.peekYouTube.mockResolvedValueOnce({ ok: false, reason: 'failed', code: 'network' });
  answers.downloadYouTubeVideo.mockResolvedValueOnce({ ok: false, reason: 'failed', code: 'failed' });
  await intake.submitLink(LINK);
  expect(intake.get().failure?.code).toBe('network');

  // Only a part was requested, but the whole video was downloaded.
  expect(wholeInstead.get().projectId).toBeNull();
  await intake.startYouTubeDownload(LINK, section);
  expect(wholeInstead.get().projectId).toBe(projects[2]!.id);
});

test('a sample opens with scenes to choose from; the wrong one, or none, is a failure', async () => {
  const { open, projects, intake } = setUp();
  await intake.trySample('ko-info');
  expect(projects[0]).toMatchObject({ transcript, recommendations: { candidates: [{ title: '안녕' }] } });
  open.mockResolvedValueOnce({ ok: true, id: 'ko-talk', file: video, transcript });
  await intake.trySample('ko-info');
  expect(intake.get().sampleFailed).toBe(true);
  open.mockRejectedValueOnce(new Error('gone'));
  await intake.trySample('ko-info');
  expect(intake.get()).toMatchObject({ sampleFailed: true, busy: false });
  expect(projects).toHaveLength(1);
});

test('a service that is here already gets its sermon found, and a closed card stays closed', async () => {
  const section = { from: 100, to: 600 };
  const sermonRange = vi.fn(async () => ({ ok: true, found: true, section, durationSeconds: 600 }));
  const { answers, projects, intake } = setUp({ sermonRange, onIntakeProgress: () => () => {} });
  answers.peekYouTube.mockResolvedValue({ ok: true, cached: true, title: '주일 예배', channel: '' });
  sermonRange.mockImplementationOnce(async () => {
    intake.closeCard();
    return sermonRange();
  });
  await intake.submitLink(LINK);
  await new Promise(setImmediate);
  expect(intake.get()).toMatchObject({ card: null, section: null });

  await intake.submitLink(LINK);
  await vi.waitFor(() => expect(intake.get()).toMatchObject({ card: { durationSeconds: 600 }, section }));
  await intake.startYouTubeDownload(LINK, section);
  const [asked] = answers.downloadYouTubeVideo.mock.lastCall!;
  expect(asked).not.toHaveProperty('section');
  expect(asked).toMatchObject({ church: { projectId: projects[0]!.id, transcribeSection: section } });
  expect(projects[0]!.source).toMatchObject({ section, sectionInFile: true });
});
