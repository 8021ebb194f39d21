/*
 * Walks one clip through the features in which the server writes text: titles, texts for captions,
 * a thumbnail line, music, typed requests and translations. `startWalk` builds the project and
 * returns a `Walk`, which the other functions take apart and act on. They share the clip and the
 * server, so their order matters: `makeEnglishFilm` relies on the single line that
 * `translateBadly` left translated, and `copyInJapanese` on the title chosen in `askForTaste`.
 * What counts is mostly read from the stored project rather than from the screen.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { captionsOf } from '#editing/translation/translate-captions.ts';
import type { Project } from '#shared/project/project-types.ts';
import { distanceToFilm } from './film-frame.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { translationOf } from './fixtures/stand-in/texts.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { storedProject, storeProject } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

/**
 * Only the start of a path; the rest of the file name is added where it is read.
 */
const SAMPLE = resolve('assets', 'sample', 'ko-info');

type StandIn = Awaited<ReturnType<typeof startStandIn>>;
type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip of which `lines` are the captions. */
async function startWalk(standIn: StandIn) {
  const folder = newFolder('ai-texts');
  const saved = join(folder, 'saved');
  // The video has a single colour. Edges in a picture differ slightly between stage and film, which would hide a wrong
  // line of text.
  const video = join(folder, 'sea.mp4');
  const sources = ['-f', 'lavfi', '-i', 'color=gray:s=1280x720:r=30', '-f', 'lavfi', '-i', 'sine'];
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-t', '7', '-preset', 'ultrafast', video]);
  // The saved films land in `saved`, which `makeEnglishFilm` lists.
  const app = await startAgainst(standIn, { args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  await sizeWindow(app);
  const project = await storeProject(
    app,
    video,
    [
      { type: 'set-transcript', transcript: JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8')) },
      {
        type: 'add-clip',
        clipId: 'clip',
        title: '할 일',
        segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 6 }],
      },
      { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
    ],
    { width: 1280, height: 720 },
  );
  await signIn(app, standIn);
  // The project was stored behind the page's back, so the page is loaded afresh before the project
  // is opened.
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  // Polls the stored project, because an edit shows on the screen before it is saved. `read` may
  // run many times and must cope with a state that isn't complete yet.
  const kept = <Value>(read: (clips: Project['clips']) => Value) =>
    expect.poll(async () => read((await storedProject(app)).clips), soon);
  // The captions as they were at the start. Later steps compare against their times, texts and
  // ids.
  const lines = captionsOf(project.clips[0]!);
  return { app, page, standIn, saved, lines, kept, ...handsOn(app) };
}

/** Gets a title, at the second try, and words for the first three seconds. */
async function writeTitle({ page, standIn, kept, sees, press, chord, picture }: Walk) {
  await press('제목', 'tab');
  // The first request gets no answer at all, so the same button has to work again after the error.
  standIn.fail('/api/copy', 'drop', 1);
  await press('제목 5개 받기');
  await sees('AI에 닿지 못했어요');
  await press('제목 5개 받기');
  await page.locator('::-p-text(직접 해 봤어요)').click();
  await press('시작 문구 받기');
  await press('첫 3초에 넣기');
  // The chosen title becomes the second line, and the opening words are a layer that ends at
  // second three.
  await kept(([clip]) => [clip!.design.title?.line2, clip!.design.layers?.[0]?.to]).toEqual([
    '직접 해 봤어요',
    3,
  ]);
  await picture('titles');
  // Takes the opening words back. `writeTexts` compares the complete list of layers, so one left
  // over here would make it fail.
  await chord('KeyZ');
}

/** Gets a text for every caption, and takes them all back at once. */
async function writeTexts({ lines, page, kept, press, chord, picture }: Walk) {
  await press('요소', 'tab');
  await page.locator('::-p-text(AI 글자)').click();
  await press('많이', 'radio');
  await press('글자 써서 넣기');
  // There is one layer for each caption, in the same order, and each starts together with its
  // caption.
  await kept(([clip]) => clip!.design.layers?.map(({ from }) => from)).toEqual(
    lines.map(({ fromSeconds }) => fromSeconds),
  );
  await picture('texts');
  // A single undo has to remove all the layers, since they were put in by one press.
  await chord('KeyZ');
  await kept(([clip]) => clip!.design.layers ?? []).toEqual([]);
}

/** Gets words for the thumbnail, and music that suits the speech. */
async function askForTaste({ page, sees, press, picture }: Walk) {
  await press('마무리', 'tab');
  await press('AI에게 문구 받기');
  // This choice ends up as the title's second line, whose translation `copyInJapanese` expects.
  await page.locator('::-p-text(이 장면 보세요)').click();
  await picture('thumbnail');
  await press('소리', 'tab');
  await press('AI에게 고르게 하기');
  await sees('말의 빠르기와 잘 맞아요');
  await picture('music');
}

/** Types a request that only the server understands. */
async function sayIt({ standIn, keyboard, sees, picture }: Walk) {
  // Fixes what the server will understand, so the test checks that the step is carried out, not
  // how the sentence is read.
  standIn.texts.saySteps = [{ intent: 'caption-size', args: { change: 'up' } }];
  await keyboard.press('Slash');
  await keyboard.type('할머니도 읽기 좋게 해줘');
  await keyboard.press('Enter');
  await sees('자막을 키웠어요');
  await picture('typed');
  await keyboard.press('Escape');
}

/** The screen reports a failed translation, and also one that leaves out lines. */
async function translateBadly({ standIn, lines, sees, press, picture }: Walk) {
  await press('자막', 'tab');
  standIn.fail('/api/translate', 500, 1);
  await press('자막 번역하기');
  await sees('번역하지 못했어요');
  // A well-formed answer with one line only. That line is kept, and it's the reason why
  // `makeEnglishFilm` expects "First of all" for the first caption.
  standIn.fail('/api/translate', { json: { lines: [{ id: lines[0]!.captionId, text: 'First of all' }] } }, 1);
  await press('자막 번역하기');
  await sees('일부만 번역했어요');
  await picture('partial');
}

/** No film is made while a caption lacks its translation. The next press fetches it first. */
async function makeEnglishFilm({ page, standIn, saved, lines, kept, sees, chord, goTo, picture }: Walk) {
  // Second five at the source's 30 frames a second comes to 150, the position at which the film is
  // compared with the stage below.
  await goTo(5);
  // The key press tries to fetch the missing lines itself. This failure makes the first try stop,
  // and the second one finds the server working.
  standIn.fail('/api/translate', 500, 1);
  await chord('KeyE');
  await sees('번역이 빠진 자막이 있어요');
  await picture('held');
  await chord('KeyE');
  await sees('영상을 다 만들었어요');
  // Only the missing lines are fetched: the first keeps its earlier wording, and a fresh
  // translation of everything would have replaced it.
  const english = lines.map(({ text }, at) => (at === 0 ? 'First of all' : translationOf('en', text)));
  await kept(([clip]) => captionsOf(clip!).map(({ translation }) => translation?.text)).toEqual(english);
  const films = readdirSync(saved).filter((name) => name.endsWith('.mp4'));
  // Exactly one film also proves that the press that was held back left none behind.
  expect(films).toHaveLength(1);
  const film = createMediaProtocolUrl(join(saved, films[0]!));
  await expect.poll(async () => (await distanceToFilm(page, film, 150)).others).toBeLessThan(0.3);
  await picture('english');
}

/** Makes a copy of the clip in a language whose font can't be loaded, and takes it back. */
async function copyInJapanese({ page, lines, kept, sees, press, chord, picture }: Walk) {
  await page.select('select[aria-label="언어"]', 'ja');
  await press('번역한 클립 만들기');
  await press('열기');
  await sees('일본어 글꼴을 받지 못해서');
  await picture('no font');
  await kept(
    ([, copy]) =>
      copy && [
        copy.title,
        copy.design.captionBilingual,
        copy.design.title?.line2,
        captionsOf(copy).map(({ translation }) => translation?.text),
      ],
  ).toEqual([
    '할 일 이 장면 보세요 · 일본어',
    'only',
    translationOf('ja', '이 장면 보세요'),
    lines.map(({ text }) => translationOf('ja', text)),
  ]);
  // The copy is one step in the history, so one undo leaves the original clip alone.
  await chord('KeyZ');
  await kept((clips) => clips.length).toBe(1);
}

test('the server writes for a clip, reads a typed request and translates; no film lacks a line of its translation', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const walk = await startWalk(standIn);
  // Each step starts from the state in which the one before it left the editor, so they can't be
  // reordered freely.
  await writeTitle(walk);
  await writeTexts(walk);
  await askForTaste(walk);
  await sayIt(walk);
  await translateBadly(walk);
  await makeEnglishFilm(walk);
  await copyInJapanese(walk);
  await walk.app.quit();
}, 240_000);
