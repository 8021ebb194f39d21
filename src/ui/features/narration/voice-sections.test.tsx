// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { TtsVoice } from '#shared/speech.ts';
import { VOICE_TEXTS } from './ko-narration.ts';
import { manner } from './narration-store.ts';
import { VoiceSections } from './voice-sections.tsx';

test('only a list that holds voices can say that the chosen one is gone', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const other: TtsVoice = { key: 'other', label: '다른 목소리', tier: 'standard', gender: 'female' };
  const voices = vi.fn(async () => ({ sample: false, voices: [other] }));
  voices.mockResolvedValueOnce({ sample: false, voices: [] });
  vi.stubGlobal('qxDesktop', { shorts: { translateLanguages: async () => ({}), tts: { voices } } });
  manner.set({ voice: 'chosen' });
  const place = document.createElement('div');
  await act(async () => createRoot(place).render(<VoiceSections />));
  expect(manner.get().voice).toBe('chosen');
  const reload = [...place.querySelectorAll('button')].find((one) => one.textContent === VOICE_TEXTS.reload)!;
  await act(async () => reload.click());
  expect(manner.get().voice).toBe('w1');
});
