import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { captionsOf, translationCommands } from '#editing/translation/translate-captions.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Caption, newId, type Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { TranslateRequest } from '#shared/translation.ts';
import { createBake } from '#ui/editor/films/bake.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { TRANSLATE_TEXTS } from './ko-translate.ts';
import { feature } from './translate.feature.ts';
import { makeTranslatedCopy, translateClip, translateInto, translating } from './translate-clip.ts';
import { fillTranslationsBeforeBake, translateNewClips } from './translate-steps.ts';

const first = sampleProject.clips[0]!.id;
const both = edited(sampleProject, {
  type: 'duplicate-clip',
  clipId: first,
  newClipId: 'second',
  title: '둘째',
});
const other = (caption: Caption) => ({ ...caption, text: `${caption.text}!` });
const second = both.clips[1]!;
const segments = second.segments.map((cut) => ({ ...cut, captions: cut.captions.map(other) }));
let project = both;
beforeEach(() => {
  project = { ...both, id: newId(), clips: [both.clips[0]!, { ...second, segments }] };
});
const clipIds = [first, 'second'];
const languagesOf = ({ clips }: Project) =>
  clips.map((clip) => [
    clip.design.captionBilingual,
    ...new Set(captionsOf(clip).map(({ translation }) => translation?.language)),
  ]);

function serve(ok: boolean) {
  const translate = vi.fn(async ({ lines }: TranslateRequest) => ({ ok, lines }));
  vi.stubGlobal('qxDesktop', { shorts: { translate } });
  return translate;
}

afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
});

test('new clips are translated in the background, and a film waits for that without asking again', async () => {
  const translate = serve(true);
  const flow = { translate: { language: 'en' } };
  editor.open(edited(project, ...(await translateNewClips.commands!({ project, clipIds }, flow))));
  const work = { project: editor.get().project, clipIds };
  editor.dispatch({ type: 'rename-clip', clipId: first, title: '둘' });
  editor.undo();
  translateNewClips.start!(work, flow);
  // The film was asked for before they arrived, so it gets them, too.
  const { measured = [], held } = await fillTranslationsBeforeBake(work);
  expect(languagesOf(measured.reduce(applyCommand, work.project))).toEqual(Array(2).fill(['below', 'en']));
  expect([held, languagesOf(editor.get().project)]).toEqual([{}, Array(2).fill(['below', 'en'])]);
  // It came by itself, so neither undo nor redo knows of it.
  editor.redo();
  expect(editor.get().clip?.title).toBe('둘');
  editor.undo();
  expect(languagesOf(editor.get().project)).toEqual(Array(2).fill(['below', 'en']));
  expect(translate).toHaveBeenCalledTimes(2);
});

test('a batch has the clips of a closed project translated; a dead server is asked once and holds them all', async () => {
  const onTranslating = vi.fn();
  const work = { project, clipIds, translateTo: { [first]: 'en', second: 'es' }, onTranslating };
  serve(true);
  const { measured = [], commands = [] } = await fillTranslationsBeforeBake(work);
  expect(languagesOf([...measured, ...commands].reduce(applyCommand, project))).toEqual([
    ['below', 'en'],
    ['below', 'es'],
  ]);
  expect(onTranslating.mock.calls).toEqual([
    [1, 2],
    [2, 2],
  ]);

  const translate = serve(false);
  const next = { ...work, translateTo: { [first]: 'it', second: 'it' } };
  expect(Object.keys((await fillTranslationsBeforeBake(next)).held!)).toEqual(clipIds);
  expect(translate).toHaveBeenCalledTimes(1);
});

test('each translated clip lies in the project before the next one is asked for', async () => {
  editor.open(
    edited(
      project,
      ...(await translateNewClips.commands!({ project, clipIds }, { translate: { language: 'en' } })),
    ),
  );
  const seen: unknown[] = [];
  const translate = async ({ lines }: TranslateRequest) => {
    seen.push(languagesOf(editor.get().project)[0]![1]);
    return { ok: true, lines };
  };
  vi.stubGlobal('qxDesktop', { shorts: { translate } });
  await fillTranslationsBeforeBake({ project: editor.get().project, clipIds });
  expect(seen).toEqual([undefined, 'en']);
});

test('a translation that is not shown holds no film', async () => {
  serve(false);
  const off = edited(project, {
    type: 'set-design',
    clipId: first,
    design: { translation: { language: 'en' } },
  });
  expect(await fillTranslationsBeforeBake({ project: off, clipIds })).toEqual({
    measured: [],
    commands: [],
    held: {},
  });
});

test('a clip that was deleted while it was translated has the translation when it returns', async () => {
  const translate = serve(true);
  editor.open(project);
  for (const [order, language] of [
    [translateClip, 'fr'],
    [makeTranslatedCopy, 'de'],
  ] as const) {
    translate.mockImplementationOnce(async ({ lines }) => {
      editor.dispatch({ type: 'remove-clip', clipId: first });
      return { ok: true, lines };
    });
    await order(language);
    expect(translating.get().outcome).toEqual({ text: TRANSLATE_TEXTS.changed, failed: true });
    editor.undo();
    expect(languagesOf(editor.get().project)).toEqual([
      [undefined, language],
      [undefined, undefined],
    ]);
    editor.open(project);
  }
});

test('a line that a split has given a new id keeps its translation, and what is still missing is told', async () => {
  const translate = serve(true);
  editor.open(project);
  const [cut] = editor.get().clip!.segments;
  const [caption] = cut!.captions;
  const split = async ({ lines }: TranslateRequest) => {
    const captions = [
      { ...caption!, captionId: 'anew' },
      { ...caption!, captionId: 'typed', text: '새 줄' },
    ];
    const [clip, ...others] = editor.get().project.clips;
    const segments = clip!.segments.with(0, { ...cut!, captions });
    editor.open({ ...project, clips: [{ ...clip!, segments }, ...others] });
    return { ok: true, lines };
  };
  translate.mockImplementationOnce(split);
  await translateClip('es');
  const translated = captionsOf(editor.get().clip!).filter(({ translation }) => translation);
  expect(translated.map(({ captionId }) => captionId)).toContain('anew');
  expect(translating.get().outcome?.text).toBe(TRANSLATE_TEXTS.partial);
  editor.open(project);
  translate.mockImplementationOnce(split);
  await makeTranslatedCopy('sv');
  expect(captionsOf(editor.get().project.clips.at(-1)!)[0]!.translation?.language).toBe('sv');
  editor.open(project);
  translate.mockImplementationOnce(split);
  const work = { project, clipIds: [first], translateTo: { [first]: 'fi' } };
  await fillTranslationsBeforeBake(work);
  await fillTranslationsBeforeBake(work);
  expect(translate.mock.lastCall![0].lines.map(({ text }) => text)).not.toContain(caption!.text);
});

test('a film and a second panel that want a translation under way send no line again', async () => {
  const translate = serve(true);
  editor.open(project);
  const work = { project: editor.get().project, clipIds: [first], translateTo: { [first]: 'it' } };
  const [, { held }] = await Promise.all([translateClip('it'), fillTranslationsBeforeBake(work)]);
  expect([translate.mock.calls.length, held]).toEqual([1, {}]);
  const [clip] = project.clips;
  const again = translateInto({ projectId: project.id, clip: clip! }, captionsOf(clip!), 'it');
  expect([await again, translate.mock.calls.length]).toEqual([null, 1]);
});

test('a translation that a dub has ordered only has to be shown, and the press after that brings another one', async () => {
  const translate = serve(true);
  editor.open(project);
  await translateClip('en');
  const ordered = translate.mock.calls.length;
  editor.dispatch({ type: 'set-design', clipId: first, design: { captionBilingual: null } });
  await translateClip('en');
  expect([languagesOf(editor.get().project)[0], translate.mock.calls.length]).toEqual([
    ['below', 'en'],
    ordered,
  ]);
  await translateClip('en');
  expect(translate.mock.calls.length).toBeGreaterThan(ordered);
});

test('another press after a restart brings another translation, though the core first repeats the earlier one', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const translate = serve(true);
  editor.open(project);
  await translateClip('en');
  translate.mockImplementationOnce(async ({ lines }) => ({ ok: true, lines, isRepeated: true }));
  translate.mockImplementationOnce(async ({ lines }) => ({
    ok: true,
    lines: lines.map(({ id }) => ({ id, text: 'sea' })),
  }));
  const first = captionsOf(editor.get().clip!);
  await translateClip('en');
  expect(new Set(captionsOf(editor.get().clip!).map(({ translation }) => translation?.text))).toEqual(
    new Set(['sea']),
  );

  // The first one was paid for, too, and both are there after another restart.
  const saved = editor.get().project;
  vi.resetModules();
  const { editor: next } = await import('#ui/editor/project/editor-store.ts');
  const { takeTranslationBack } = await import('./earlier-translations.ts');
  next.open(saved);
  const shown = () => captionsOf(next.get().clip!);
  takeTranslationBack(next.get().clip!, 'en');
  expect(shown()).toEqual(first);
  takeTranslationBack(next.get().clip!, 'en');
  expect(shown()[0]!.translation?.text).toBe('sea');
});

test('lines that have meanwhile come in one language are still translated into the other', async () => {
  serve(true);
  editor.open(project);
  const asked = { projectId: project.id, clip: project.clips[0]! };
  const english = translateInto(asked, captionsOf(asked.clip), 'en');
  await Promise.all([english, makeTranslatedCopy('fr')]);
  expect(languagesOf(editor.get().project)).toEqual([
    [undefined, 'en'],
    [undefined, undefined],
    ['only', 'fr'],
  ]);
});

test('a new clip that the user has translated into another language meanwhile keeps that translation', async () => {
  const translate = serve(true);
  const flow = { translate: { language: 'en' } };
  editor.open(edited(project, ...(await translateNewClips.commands!({ project, clipIds }, flow))));
  translateNewClips.start!({ project: editor.get().project, clipIds }, flow);
  editor.openClip('second');
  await translateClip('pt');
  await fillTranslationsBeforeBake({ project: editor.get().project, clipIds });
  expect(languagesOf(editor.get().project)).toEqual([
    ['below', 'en'],
    ['below', 'pt'],
  ]);
  expect(translate).toHaveBeenCalledTimes(2);
});

test('a film keeps the language that it was asked for in, and one whose clip was deleted meanwhile gives it back', async () => {
  const translate = serve(true);
  editor.open(project);
  await translateClip('da');
  const asked = editor.get().project;
  await translateClip('nl');
  translate.mockClear();
  const { measured = [] } = await fillTranslationsBeforeBake({ project: asked, clipIds: [first] });
  expect(languagesOf(measured.reduce(applyCommand, asked))[0]).toEqual(['below', 'da']);
  expect(translate).not.toHaveBeenCalled();

  translate.mockImplementationOnce(async ({ lines }) => {
    editor.dispatch({ type: 'remove-clip', clipId: 'second' });
    return { ok: true, lines };
  });
  await fillTranslationsBeforeBake({ project: asked, clipIds: ['second'], translateTo: { second: 'sv' } });
  editor.undo();
  expect(languagesOf(editor.get().project)[1]).toEqual([undefined, 'sv']);
});

test.each([
  ['the user', () => translateClip('fr')],
  [
    'a film',
    () =>
      fillTranslationsBeforeBake({
        project: editor.get().project,
        clipIds: [first],
        translateTo: { [first]: 'fr' },
      }),
  ],
])(
  'a clip gets the language back that %s replaced without another request, also after a restart',
  async (_, replace) => {
    const kept = new Map<string, string>();
    vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
    const translate = serve(true);
    // It was translated before the page was opened.
    const [clip] = project.clips;
    const captions = captionsOf(clip!);
    const entries = captions.map(({ captionId, text }) => ({
      captionId,
      language: 'en',
      text: `sea ${text}`,
    }));
    editor.open(edited(project, ...translationCommands(clip, captions, entries)));
    await replace();
    const replaced = editor.get().clip!;
    expect(captionsOf(replaced)[0]!.translation?.language).toBe('fr');
    await translateClip('en');
    const shown = captionsOf(editor.get().clip!).map(({ translation }) => translation?.text);
    expect([translate.mock.calls.length, shown]).toEqual([1, entries.map(({ text }) => text)]);
    vi.resetModules();
    const { formerTranslation } = await import('./earlier-translations.ts');
    const [back] = formerTranslation(project.id, replaced, 'en');
    expect(back?.entries.map(({ text }) => text)).toEqual(shown);
  },
);

test('a line that lacks its translation for a film gets a new one, and not one that the user has rejected', async () => {
  const translate = serve(true);
  editor.open(project);
  for (const name of ['rejected', 'newest']) {
    translate.mockImplementation(async ({ lines }) => ({
      ok: true,
      lines: lines.map(({ id }) => ({ id, text: name })),
    }));
    await translateClip('en');
  }
  const { id: segmentId, sourceStart, sourceEnd } = editor.get().clip!.segments[1]!;
  for (const end of [sourceEnd - 2, sourceEnd])
    editor.dispatch({ type: 'trim-segment', clipId: first, segmentId, sourceStart, sourceEnd: end });
  const lacking = editor.get().project;
  expect(captionsOf(lacking.clips[0]!).filter(({ translation }) => !translation)).toHaveLength(1);
  const { measured = [] } = await fillTranslationsBeforeBake({ project: lacking, clipIds: [first] });
  const film = measured.reduce(applyCommand, lacking).clips[0]!;
  expect(new Set(captionsOf(film).map(({ translation }) => translation?.text))).toEqual(new Set(['newest']));
});

test('pauses that are cut before a film cost no line its translation, nor does the way back from another language', async () => {
  const translate = serve(true);
  const levels = Array.from({ length: 600 }, (_, step) => (step % 30 < 15 ? 0.7 : 0));
  const getAudioLevels = async () => ({ step: LEVEL_STEP_SECONDS, levels });
  vi.stubGlobal('qxDesktop', { shorts: { translate, getAudioLevels } });
  registerFeatures([feature]);
  const pauseAuto = { overSeconds: 0.4, keepSeconds: 0.1 };
  editor.open(edited(project, { type: 'set-design', clipId: first, design: { pauseAuto } }));
  await translateClip('en');
  const bake = createBake(editor, () => qxDesktop);
  const film = await bake.prepareClipsForBake(editor.get().project, [first]);
  expect([film.held, translate.mock.calls.length]).toEqual([{}, 1]);
  const shown = captionsOf(film.project.clips[0]!).map(({ text, translation }) => [text, translation?.text]);
  expect(shown.slice(0, 4)).toEqual([
    ['오늘은', '오늘은 바다에 왔어요'],
    ['바다에', '오늘은 바다에 왔어요'],
    ['왔어요', '오늘은 바다에 왔어요'],
    ['정말', '정말 좋네요'],
  ]);

  const english = captionsOf(editor.get().clip!);
  await translateClip('es');
  await translateClip('en');
  expect([captionsOf(editor.get().clip!), translate.mock.calls.length]).toEqual([english, 2]);

  // What is left of a sentence doesn't say any more what its translation says.
  const { segments } = editor.get().clip!;
  editor.dispatch({ type: 'remove-segment', clipId: first, segmentId: segments[1]!.id });
  await bake.prepareClipsForBake(editor.get().project, [first]);
  const sent = translate.mock.lastCall![0].lines.map(({ text }) => text);
  expect(sent).toEqual(['오늘은', '왔어요']);
  registerFeatures([]);
});
