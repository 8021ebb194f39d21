// Also prints every number that the book calls measured.
import { execFileSync } from 'node:child_process';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { clipFacts } from '#channel/publish/rules/clip-facts.ts';
import { pauseBands, pausesOff, planPauseCuts } from '#editing/cuts/pause-batch.ts';
import type { Levels } from '#editing/cuts/quiet-levels.ts';
import { candidateCommands } from '#editing/proposals/candidate-cuts.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { sampleSessionFromText } from '#editing/proposals/text-session.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import type { SampleId } from '#projects/sample-list.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, emptyProject, newId, type Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { LIBRARY } from '#ui/features/export-library/ko-export-library.ts';
import { newFolder, startApp } from '../../test/harness.ts';
import { shotWindow, startForShots } from './shots.ts';

const DAY_MS = 86_400_000;
/** How long to wait for canvases, which don't report when they are painted. */
const DRAWING_MS = 8000;
/** A window of this width makes a video's card narrow enough for a page of the book. */
const CARD_WINDOW = 1160;
/**
 * The number in the label of the title field tells the cards apart, so this finds the first one.
 */
const CARD = 'main li:has(input[aria-label="제목 1"])';
const PICK_BOX = 'main [data-state] input[type="checkbox"]';
const PANEL = '[role="tabpanel"]';
/**
 * Commands are built before the clip exists or apart from it, so they and the library rows agree
 * on this one id.
 */
const clipId = 'clip';

/** The posts of an invented channel: title, views, and days since posting. */
const POSTS = [
  ['텀블러 설거지', 480, 4],
  ['보온 실험', 3200, 8],
  ['가방 무게 재기', 3600, 12],
  ['환불 안 한 이유', 14_400, 16],
  ['커피값 계산', 7000, 20],
] as const;

/** Lines of the lecture, each with a longer version, as somebody writes who explains too much. */
const WORDY = {
  '첫째,': '첫째, 할 일은 언제나 동사로 끝나도록 적어 주세요.',
  '보고서 말고': '그냥 보고서라고 적지 말고, 보고서 첫 문단 쓰기라고 적어요.',
  '둘째,': '둘째, 한 가지 일은 15분 안에 끝낼 수 있는 크기로 잘게 잘라서 목록에 적어 주세요.',
  그보다: '그보다 큰 일은 시작하기가 부담스러워서 자꾸 내일로 미루게 되거든요.',
  '셋째,': '셋째, 하루에 할 일은 세 개만 골라 적으세요.',
};

const sampleFile = (name: string) => resolve('assets/sample', name);
const readJson = (name: string) => JSON.parse(readFileSync(sampleFile(name), 'utf8'));
const tell = (name: string, value: unknown) => console.log(name, JSON.stringify(value));
const sum = (values: number[]) => values.reduce((all, value) => all + value, 0);
/**
 * Adds up seconds of the source, whatever the clip's speed. Callers that want playing time divide
 * by the speed themselves.
 */
const secondsOf = ({ segments }: Clip) => sum(segments.map((cut) => cut.sourceEnd - cut.sourceStart));
const factsOf = ({ clips }: Project) => clipFacts(clips[0]!, null);
const design = (patch: object): EditCommand => ({ type: 'set-design', clipId, design: patch });
const titled = (line1: string, line2?: string): EditCommand => ({
  type: 'set-title',
  clipId,
  title: { mode: 'fixed', line1, line2 },
});

/**
 * Gives the project a fresh id on each call, so projects made from the same sample can be stored
 * side by side. An id that isn't in SAMPLES throws here, when its result is taken apart.
 */
function sampleOf(id: SampleId): Project {
  const { name, seconds, credit } = SAMPLES.find((sample) => sample.id === id)!;
  const source = {
    ...sampleProject.source!,
    path: sampleFile(`${id}.mp4`),
    durationSeconds: seconds,
    credit,
  };
  // The inspected file details are merged into this source later, when the project is stored
  // through the app.
  return edited(
    emptyProject(newId(), name, new Date().toISOString()),
    { type: 'set-source', source },
    { type: 'set-transcript', transcript: readJson(`${id}-transcript.json`) },
  );
}

/**
 * Takes the start and end as seconds of the source. The clip is added before the design and the
 * further commands, because those address it by clipId.
 */
function clipOf(id: SampleId, title: string, [sourceStart, sourceEnd]: number[], ...more: EditCommand[]) {
  const segments = [{ id: 'cut', sourceStart: sourceStart!, sourceEnd: sourceEnd! }];
  const added: EditCommand = { type: 'add-clip', clipId, title, segments };
  return edited(sampleOf(id), added, design({ renderQuality: 'hd' }), ...more);
}

function wordyClip(): Project {
  const plain = clipOf(
    'ko-info',
    '할 일 적는 법',
    [17.19, 46.04],
    titled('할 일 목록', '줄이는 세 가지 방법'),
  );
  // A caption is replaced when it starts with one of the keys, so the one that begins with '둘째,'
  // becomes the sentence about 15 minutes. A caption that matches no key gives an empty list and
  // keeps its words.
  const retyped = plain.clips[0]!.segments[0]!.captions.flatMap(
    ({ captionId, text: said }): EditCommand[] => {
      const text = Object.entries(WORDY).find(([start]) => said.startsWith(start))?.[1];
      return text ? [{ type: 'edit-caption-text', clipId, captionId, text }] : [];
    },
  );
  // Printed before the captions are retyped, so the book can set this figure against those of the
  // wordy version.
  tell('captions as said', factsOf(plain).readShort);
  return edited(plain, ...retyped);
}

const SIDES = ['before', 'after'] as const;
/**
 * Both sides end at 30.65 and differ only in their start. 'before' begins 3.74 seconds earlier,
 * which makes it 11.45 seconds long against 7.71 for 'after'.
 */
const hookClip = (side: (typeof SIDES)[number]) =>
  clipOf(
    'ko-review',
    '텀블러 설거지',
    [side === 'before' ? 19.2 : 22.94, 30.65],
    titled('3주 쓴 텀블러', '설거지는 편할까?'),
  );
const paceClip = () =>
  clipOf('ko-review', '텀블러 장단점', [8.64, 43.15], titled('3주 쓴 텀블러', '좋은 점과 아쉬운 점'));

/** Cuts out the pauses as the editor's button does, with its default settings. */
function withoutPauses(project: Project, levels: Levels): Project {
  const [cuts, { words }] = [cutSpans(project.clips[0]!), project.transcript!];
  // The settings name pauses over 0.7 seconds and keep 0.2 of each. The levels are those of the
  // source's sound, so a caller has to measure them in a running app first.
  const bands = pauseBands(words, cuts, { overSeconds: 0.7, keepSeconds: 0.2 }, levels);
  // The bands to leave alone are worked out from the same bands that are being planned, and newId
  // supplies ids for the cuts that arise.
  return edited(project, ...planPauseCuts(clipId, cuts, bands, pausesOff(bands), newId, words).commands);
}

// Needs no window and asserts nothing: it prints figures for the book, and fails only when
// something throws.
test('diagnosis: what the samples measure', () => {
  for (const { id, seconds } of SAMPLES) {
    const project = sampleOf(id);
    const { words, sentences } = project.transcript!;
    // One uncut clip over the whole sample is the base for the figures on pauses, captions and
    // reading speed. The clips below start at the end of the sentence before, so the pause is
    // kept: after a sentence that ends at 4.0, with the next at 4.8, a clip opens with 0.8 seconds
    // outside any sentence. The first one starts at 0.
    const whole = clipOf(id, '', [0, seconds]);
    // Makes a cut start where the previous sentence ends.
    const starts = sentences.map((_, at) => factsOf(clipOf(id, '', [sentences[at - 1]?.end ?? 0, seconds])));
    const scenes = sampleSessionFromText(project.transcript!, seconds)!.candidates.map((scene) => {
      const context = { sourceDuration: seconds, sentences, clipId, firstCutId: 'cut', newId };
      // Every candidate is applied to the same project, which has no clip yet, so clips[0] is the
      // one that this candidate created and scenes don't pile up.
      const made = edited(project, ...candidateCommands(scene, context));
      const { line1, line2 } = made.clips[0]!.design.title!;
      return [line1, line1!.length, line2, secondsOf(made.clips[0]!), factsOf(made).firstSpeech];
    });
    // 'late' counts the starting points at which firstSpeech is above 0.55 seconds, and 'plain'
    // those without a hook weight. Both are out of the number of sentences, since there is one
    // starting point for each. The three readShort figures belong to speeds 1, 1.5 and 2.
    tell(id, {
      seconds,
      words: words.length,
      spoken: sum(sentences.map(({ start, end }) => end - start)),
      longPauses: factsOf(whole).longPauses,
      readShort: [1, 1.5, 2].map((speed) => factsOf(edited(whole, design({ speed }))).readShort),
      captions: whole.clips[0]!.segments[0]!.captions.length,
      sentences: sentences.length,
      late: starts.filter(({ firstSpeech }) => firstSpeech! > 0.55).length,
      plain: starts.filter(({ hookWeight }) => hookWeight === null).length,
      scenes,
    });
  }
  const wordy = wordyClip();
  const { captions } = wordy.clips[0]!.segments[0]!;
  tell(
    'captions retyped',
    captions.map(({ text, fromSeconds, toSeconds }) => [text, toSeconds - fromSeconds]),
  );
  // The cut is 28.85 seconds of source, so it plays for about 36.1 seconds at 0.8 and 23.1 at
  // 1.25. Each speed is set on the same wordy clip, not on the result of the speed before.
  for (const speed of [0.8, 0.9, 1, 1.25, 1.5])
    tell(`at ${speed}`, [
      secondsOf(wordy.clips[0]!) / speed,
      factsOf(edited(wordy, design({ speed }))).readShort,
    ]);
});

/**
 * Creates the library entry of a film. Its card reads most facts from the clip, so an unedited part of the sample is
 * enough.
 */
async function filmRow(title: string, source: string, from: number, durationSeconds: number) {
  const path = join(newFolder('films'), 'film.mp4');
  // Options ahead of -i apply to reading the source. As the streams are copied and not encoded
  // again, the picture can only start at a keyframe, so the film may not begin exactly at `from`.
  const stretch = ['-ss', `${from}`, '-t', `${durationSeconds}`, '-i', source];
  execFileSync('ffmpeg', ['-v', 'error', ...stretch, '-c', 'copy', '-metadata', `title=${title}`, path]);
  // The size and fingerprint must be read from the finished file. The duration in the entry is the
  // one that was asked for, not one measured from the film.
  const file = { path, size: statSync(path).size, fingerprint: await quickFingerprint(path) };
  return { id: newId(), ...file, title, durationSeconds, origin: 'export', doneAt: new Date().toISOString() };
}

const writeList = (folder: string, name: string, entries: object[]) =>
  writeFileSync(join(folder, name), JSON.stringify({ version: 1, entries }));

/**
 * Creates a data folder in which the invented channel has posted its shorts, and sets the server's figures for them.
 */
async function withPosts() {
  const userDataDir = newFolder('shots');
  const posts = await Promise.all(
    POSTS.map(async ([title, views, days], place) => {
      // Takes a different stretch for each post, so the films differ in content: the first covers
      // 20 to 44 seconds, the last 36 to 60.
      const film = await filmRow(title, sampleFile('ko-review.mp4'), 20 + place * 4, 24);
      const at = new Date(Date.now() - days * DAY_MS).toISOString();
      // The place is the last digit of the id, so this keeps the length of a UUID for up to ten
      // posts. The ledger row and the server's figures carry the same id, which is how views find
      // their post.
      const jobId = `00000000-0000-4000-8000-00000000000${place}`;
      const payload = { title, description: '', tags: [], privacy: 'public' };
      // The ledger row repeats the id, fingerprint and path of the library entry, so that the two
      // files describe the same film.
      const { id, fingerprint, path: filePath } = film;
      const to = { accountId: 'account', platform: 'youtube', retryOf: null };
      return {
        film,
        row: { id, fingerprint, filePath, ...to, state: 'ok', jobId, payload, at },
        figures: { jobId, state: 'ok', views, likes: null, publishedAt: at },
      };
    }),
  );
  // Both lists have to be in the folder before the app is started on it.
  writeList(
    userDataDir,
    'export-library.json',
    posts.map(({ film }) => film),
  );
  writeList(
    userDataDir,
    'publish-ledger.json',
    posts.map(({ row }) => row),
  );
  return { userDataDir, items: posts.map(({ figures }) => figures) };
}

async function start(userDataDir?: string) {
  // Without a folder from the caller, undefined is passed on and startForShots decides which data
  // to use.
  const started = await startForShots('diagnosis', userDataDir);
  const { page } = started;
  page.setDefaultTimeout(150_000);
  await page.reload();
  await shotWindow(page, 1280, 900);
  const textOf = (selector: string) => page.$eval(selector, (part) => part.textContent);

  // The inspection has to run in the page, where qxDesktop lives. Its result is spread last, so
  // the facts read from the file win over those of the sample. The name becomes the project's id,
  // a text that `open` can find on the home screen without confusing two projects.
  async function store(made: Project) {
    const videoPath = made.source!.path;
    const file = await page.evaluate((videoPath) => qxDesktop!.shorts.inspectVideo({ videoPath }), videoPath);
    const project = { ...made, name: made.id, source: { ...made.source!, ...file } };
    await page.evaluate(
      (project) => qxDesktop!.project.create({ id: project.id, name: project.name, project }),
      project,
    );
  }

  // Reloads once to leave the screen that is open, and again after storing, because the project
  // was created without the home screen taking part. The window is set back to its usual size,
  // since earlier pictures may have changed it.
  async function open(made: Project) {
    await page.reload();
    await store(made);
    await page.reload();
    await shotWindow(page, 1280, 900);
    await page.locator(`::-p-text(${made.id})`).click();
    await page.waitForSelector('[data-cut]');
    // Cuts are in the page by now, but their canvases may still be empty.
    await sleep(DRAWING_MS);
  }
  return { ...started, textOf, store, open };
}

test('diagnosis: a channel', async () => {
  const { userDataDir, items } = await withPosts();
  const { app, page, standIn, shot, textOf, press, sees } = await start(userDataDir);
  // The figures must be in place before the refresh button is pressed. They name the same jobs as
  // the ledger on disk.
  standIn.fail('POST /api/my-stats', { json: { fetchedAt: new Date().toISOString(), stale: false, items } });
  await shotWindow(page, CARD_WINDOW, 900);
  await press('만든 영상');
  // Presses the refresh button again on each try, until the 480 views of the first post have
  // reached the page.
  await expect.poll(() => press('조회수 새로 고침').then(() => textOf('main'))).toContain('조회 480');
  // Picks the posts with 480 and 14,400 views, the lowest and the highest of the channel. The
  // labels are built from the titles in POSTS, so changing a title there is enough.
  for (const place of [0, 3] as const) await press(LIBRARY.pick(POSTS[place][0]), 'checkbox');
  await page.locator('[data-publish-picked]').click();
  await sees('배예요');
  await shot('channel-recent', [CARD, 'main li:has(input[aria-label="제목 2"])']);
  await shotWindow(page, 1280, 900);
  await press('예약해서 올리기', 'switch');
  // The menu may not be there yet right after the switch is pressed, so its handle is waited for.
  await (await page.locator('select[aria-label="나눠 올리기"]').waitHandle()).select('best');
  await shot('routine-when', ['section:has(select[aria-label="나눠 올리기"])']);

  await app.quit();
});

test('diagnosis: topics', async () => {
  const { app, page, shot, boxOf, textOf, press, sees } = await start();
  await sees('영상이 없다면 샘플로');
  await shotWindow(page, 1000, 680);
  await shot('app-home', { x: 0, y: 0, width: 1000, height: 680 }, 0);

  await press('내 채널');
  // A window this tall gives the long analysis room, so that whole sections can be pictured.
  await shotWindow(page, 900, 2200);
  await page.locator('input[aria-label="분석할 채널"]').fill('@kitchen');
  await press('분석하기');
  await sees('이 채널로 기획하기');
  await shot('channel-top', ['main h2', 'main dl', '[data-section="top"]']);
  // One picture spans two sections: it starts at the top of the roadmap and ends at the bottom of
  // the topics. With the roadmap at 400 and the topics at 900 and 500 high, it is 1000 high. This
  // relies on the roadmap standing above the topics.
  const [plan, topics] = [await boxOf('[data-section="roadmap"]'), await boxOf('[data-section="topics"]')];
  await shot('channel-topics', { ...topics, y: plan.y, height: topics.y + topics.height - plan.y });

  await shotWindow(page, 1000, 900);
  await press('홈');
  await page.locator('::-p-text(책 한 권만 파는 동네 책방)').click();
  await page.waitForSelector('[data-candidate]');
  await page.locator('::-p-aria(찾고 싶은 이야기[role="textbox"])').fill('손님');
  await page.keyboard.press('Enter');
  await sees('곳을 찾았어요');
  await sleep(DRAWING_MS);
  tell('scenes', await textOf('main'));
  await shot('topic-map', ['main h1', '[data-recommend-band]', '::-p-text(곳을 찾았어요)']);
  await shotWindow(page, 1280, 900);
  await press('AI에게 추천받기');
  await press('장면 찾기');
  await sees('AI와 함께 좋은 장면');
  await sleep(DRAWING_MS);
  await shot('topic-card', ['[data-candidate]:has(strong)']);
  await app.quit();
});

test('diagnosis: the editor', async () => {
  const { app, page, shot, boxOf, textOf, open, press, sees, goTo } = await start();
  for (const side of SIDES) {
    await open(hookClip(side));
    const cut = await boxOf('[data-cut]');
    // The crop is a fixed 400 by 190, placed from the corner of the first cut, so both sides are
    // printed at the same scale even though their cuts differ in length.
    await shot(`hook-cut-${side}`, { x: cut.x - 10, y: cut.y - 40, width: 400, height: 190 }, 0);
    // The title pictures use the same cut on both sides, so only the two lines of the title
    // differ.
    const lines =
      side === 'before' ? titled('요즘 쓰는 것 후기') : titled('3주 쓴 텀블러', '환불하려던 이유');
    await open(clipOf('ko-review', '텀블러 무게', [31.25, 43.15], lines));
    await goTo(2);
    await sleep(DRAWING_MS);
    await shot(`title-${side}`, ['[data-stage-frame]'], 0);
  }

  const PAUSES = 'section:has([aria-label="이보다 오래 쉬면 늘리기"])';
  const trimShot = async (name: string) => {
    // Waits until the panel is no longer busy and shows its result, so the printed text and the
    // picture hold finished numbers.
    await page.waitForSelector('[aria-busy="false"] [data-trim] strong');
    tell(name, await textOf(PANEL));
    await shot(name, [PAUSES, 'section:has([data-trim])'], 0);
  };
  await open(paceClip());
  await page.waitForSelector('[data-band]');
  await shotWindow(page, 1100, 760);
  await goTo(1);
  await sleep(DRAWING_MS);
  await shot('pace-script', [PANEL, '[data-stage-frame]'], 0);
  await shotWindow(page, 1280, 900);
  await press('속도', 'tab');
  await page.waitForSelector(`${PAUSES} ::-p-text(개 줄이기)`);
  await trimShot('pace-trim-before');
  await page.locator(`${PAUSES} ::-p-text(개 줄이기)`).click();
  // The message shows that the pauses are gone. Without this wait, the second picture could still
  // show the state before the click.
  await sees('줄일 만큼 쉬는 곳이 없어요');
  await trimShot('pace-trim-after');

  await open(wordyClip());
  await press('자막', 'tab');
  await shotWindow(page, 1280, 2200);
  await page.locator(`${PANEL} ::-p-text(자세히)`).click();
  // The picture runs from 14 pixels above the reading guide to 14 below the switch. With the guide
  // at 300 and the switch ending at 900, y is 286 and the height 628, which ends at 914.
  const [panel, guide, gaps] = [
    await boxOf(PANEL),
    await boxOf(`${PANEL} ::-p-text(읽기 편한 정도)`),
    await boxOf('::-p-aria(말 사이에도 자막 남기기[role="switch"])'),
  ];
  await shot('caption-pane', { ...panel, y: guide.y - 14, height: gaps.y + gaps.height + 28 - guide.y }, 0);
  await app.quit();
});

/**
 * Runs an app of its own just for this and quits it, because the clips without pauses, and the
 * library rows made from them, are needed before the app that takes the pictures starts.
 */
async function measureLevels(videoPath: string): Promise<Levels> {
  const { page, quit } = await startApp();
  const { levels } = await page.evaluate(
    (videoPath) => qxDesktop!.shorts.getAudioLevels({ videoPath }),
    videoPath,
  );
  await quit();
  return levels;
}

test('diagnosis: cards', async () => {
  const levels = await measureLevels(sampleFile('ko-review.mp4'));
  const mended = titled('3주 쓴 텀블러', '살까 말까');
  // Each key is the name of a picture, and the order here is kept throughout: in the rows, in the
  // list of films, and in the loop that picks them by place.
  const cards = Object.entries({
    'hook-diag-before': hookClip('before'),
    'hook-diag-after': hookClip('after'),
    'pace-diag-before': paceClip(),
    'pace-diag-after': withoutPauses(paceClip(), levels),
    'caption-diag': wordyClip(),
    'rights-picked': clipOf(
      'ko-review',
      '요즘 제가 매일 쓰고 있는 텀블러를 3주 동안 써 본 솔직한 후기',
      [0, 63],
    ),
    'check-good': withoutPauses(
      clipOf('ko-review', '환불하려던 텀블러, 3주 써 봤어요', [0.35, 53.22], mended),
      levels,
    ),
  });
  const rows = await Promise.all(
    cards.map(async ([, { id, clips, source }], place) => {
      const clip = clips[0]!;
      // The film starts at the first cut and lasts as long as all cuts together. For a clip
      // without pauses its content is therefore not the edit, but its length is right.
      const film = await filmRow(clip.title, source!.path, clip.segments[0]!.sourceStart, secondsOf(clip));
      const credit = `출처: ${source!.credit!.originalTitle} · ${source!.credit!.channelName} (CC BY)`;
      // Keeps the order, since the list shows the newest film first.
      const doneAt = new Date(Date.now() - place * 60_000).toISOString();
      return { ...film, projectId: id, clipId, credit, doneAt };
    }),
  );
  const userDataDir = newFolder('shots');
  writeList(userDataDir, 'export-library.json', rows);
  const { app, page, shot, textOf, store, press } = await start(userDataDir);
  // The rows name their projects by id, so each project has to be stored before its card is
  // opened. This needs the page, and so comes after the start.
  for (const [, project] of cards) await store(project);

  for (const [place, [name]] of cards.entries()) {
    // Pictures that are printed in pairs show only the labels of a card.
    const isPaired = /-(before|after)$/.test(name);
    await shotWindow(page, CARD_WINDOW, 900);
    await press('만든 영상');
    await page.waitForSelector(PICK_BOX);
    // Picks by position, which works because the rows are dated a minute apart in the order of the
    // cards. The click is made inside the page on the element itself.
    await page.$$eval(PICK_BOX, (boxes, place) => (boxes[place] as HTMLElement).click(), place);
    await page.locator('[data-publish-picked]').click();
    await page.waitForSelector(`${CARD} ::-p-text(음악 없음)`);
    tell(name, [rows[place]!.durationSeconds, await textOf(CARD)]);
    // The first card gives one more picture, taken in full before the window is made narrower for
    // its pair.
    if (place === 0) await shot('diagnose-panel', [CARD]);
    if (isPaired) await shotWindow(page, CARD_WINDOW - 100, 900);
    const chips = [
      `${CARD} input`,
      `${CARD} small`,
      `${CARD} [aria-label="클립 열기"]`,
      `${CARD} ::-p-text(음악 없음)`,
    ];
    await shot(name, isPaired ? chips : [CARD], 6);
  }
  await shotWindow(page, 1280, 900);
  // Uses the publishing panel that the last round of the loop left open.
  await shot('rights-ask', ['::-p-text(내가 올려도)', '[data-send]'], 32);
  await app.quit();
});
