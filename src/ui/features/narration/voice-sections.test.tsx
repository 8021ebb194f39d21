// @vitest-environment jsdom
import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { languageName } from '#editing/translation/ko-languages.ts';
import type { TtsVoice } from '#shared/speech.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { NARRATION_TEXTS, REVOICE_TEXTS, VOICE_TEXTS } from './ko-narration.ts';
import { manner, narrating } from './narration-store.ts';
import { NarrationView } from './narration-view.tsx';
import { ChangeFold, DubFold } from './own-voice-folds.tsx';
import { ownVoices } from './own-voices.ts';
import { removeNarration } from './remove-narration.ts';
import { VoiceSections } from './voice-sections.tsx';

beforeAll(() => void vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true));

/** Returns a function that presses a button of the view, or picks an option. */
async function show(view: ReactNode) {
  const place = document.createElement('div');
  const root = createRoot(place);
  await act(async () => root.render(view));
  onTestFinished(() => act(async () => root.unmount()));
  return (name: string) => {
    const named = [...place.querySelectorAll('button, option')].find(
      ({ textContent }) => textContent === name,
    );
    return act(async () => {
      if (!(named instanceof HTMLOptionElement)) return (named as HTMLElement).click();
      named.selected = true;
      named.closest('select')!.dispatchEvent(new Event('change', { bubbles: true }));
    });
  };
}

test('only a list that holds voices can say that the chosen one is gone', async () => {
  const other: TtsVoice = { key: 'other', label: '다른 목소리', tier: 'standard', gender: 'female' };
  const voices = vi.fn(async () => ({ sample: false, voices: [other] }));
  voices.mockResolvedValueOnce({ sample: false, voices: [] });
  vi.stubGlobal('qxDesktop', { shorts: { translateLanguages: async () => ({}), tts: { voices } } });
  manner.set({ voice: 'chosen' });
  const press = await show(<VoiceSections />);
  expect(manner.get().voice).toBe('chosen');
  await press(VOICE_TEXTS.reload);
  expect(manner.get().voice).toBe('w1');
});

test('a language gets back the voice that was chosen for it, since a dub by another one is paid for anew', async () => {
  const voicesOf = (lang: string) =>
    ['first', 'second'].map((name) => ({ key: `${lang} ${name}`, label: name, tier: 'hd', gender: 'male' }));
  const voices = async ({ lang }: { lang: string }) => ({ sample: false, voices: voicesOf(lang) });
  const translateLanguages = async () => ({ tts: ['ko', 'en'] });
  vi.stubGlobal('qxDesktop', { shorts: { translateLanguages, tts: { voices } } });
  manner.set({ lang: 'ko', voice: 'm1' });
  const press = await show(<VoiceSections />);
  await press(languageName('en'));
  expect(manner.get()).toMatchObject({ lang: 'en', voice: 'en first' });
  await press('second');
  await press(languageName('ko'));
  expect(manner.get()).toMatchObject({ lang: 'ko', voice: 'm1' });
  await press(languageName('en'));
  expect(manner.get()).toMatchObject({ lang: 'en', voice: 'en second' });
});

test('a voice that was removed from its clip can be had back there', async () => {
  vi.stubGlobal('qxDesktop', { shorts: { tts: { keep: async () => ({ kept: 1 }) } } });
  editor.open(sampleProject);
  const narration = { path: 'voice', from: 0, volume: 1 };
  editor.dispatch({ type: 'set-design', clipId: editor.get().clip!.id, design: { narration } });
  removeNarration();
  const press = await show(<NarrationView />);
  await press(NARRATION_TEXTS.earlierVoice);
  expect(editor.get().clip!.design.narration).toEqual(narration);
});

test('a clip’s speech is changed to the same voice again, whichever the list begins with by then', async () => {
  const mine = '0a1b2c3d-0000-4000-8000-00000000000f';
  const asked = new Set<unknown>();
  const voice = async ({ voiceId }: { voiceId: string }) => ({ ok: !asked.add(voiceId), reason: 'late' });
  const captions = async () => ({ timeMap: { spans: [], ids: [], playbackSpeed: 1 } });
  vi.stubGlobal('qxDesktop', { shorts: { ai: { voice }, stage: { captions } } });
  editor.open(sampleProject);
  for (const ids of [[mine], [], [mine.replace('0', '1'), mine]]) {
    await act(async () => ownVoices.set({ ids, isRead: ids.length > 0 }));
    const press = await show(<ChangeFold />);
    await press(REVOICE_TEXTS.changeNow);
    await act(() => vi.waitUntil(() => !narrating.get().busy));
  }
  expect([...asked]).toEqual([mine]);
});

test('a clip is dubbed into Korean unless Korean is spoken in it', async () => {
  const translate = vi.fn(async (_: { language: string }) => ({ ok: false }));
  vi.stubGlobal('qxDesktop', { shorts: { translate } });
  manner.set({ lang: 'ko' });
  // The server calls the speech of an English guest Korean, too.
  for (const [text, asked] of [
    ['정말 좋네요', []],
    ['We sold out', ['ko']],
  ] as const) {
    const cut = { id: text, sourceStart: 0, sourceEnd: 3 };
    const project = edited(
      { ...sampleProject, clips: [] },
      { type: 'set-transcript', transcript: transcriptOf(text) },
      { type: 'add-clip', clipId: 'clip', title: '', segments: [cut] },
    );
    await act(async () => editor.open(project));
    const press = await show(<DubFold option="hd" />);
    await press(REVOICE_TEXTS.dubNow);
    await act(() => vi.waitUntil(() => !narrating.get().busy));
    expect(translate.mock.calls.map(([{ language }]) => language)).toEqual(asked);
  }
});
