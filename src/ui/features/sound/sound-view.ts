/*
 * Keeps which view of the sound panel is open, and lets other parts of the editor lead to one.
 */
import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';

type SoundKind = 'music' | 'effects' | 'narration' | 'source';

/** Words by which the command palette finds the tab, by the view that they lead to. */
export const SOUND_WORDS: Record<SoundKind, readonly string[]> = {
  music: ['배경음악', '음악', '브금', 'bgm', 'music', 'sound'],
  effects: ['효과음', '삐 소리'],
  narration: ['나레이션', '읽어 주기', '더빙'],
  source: ['볼륨', '목소리', '잡음', '소음', '노이즈', '음소거', '에코'],
};

export const soundView = createStore<{ kind: SoundKind }>({ kind: 'music' });

export function showFoundSound(word: string): void {
  // The word must equal an entry exactly. A word that isn't listed leaves the view as it is.
  const kind = (Object.keys(SOUND_WORDS) as SoundKind[]).find((each) => SOUND_WORDS[each].includes(word));
  if (kind) soundView.set({ kind });
}

export function openSound(kind: SoundKind): void {
  // Set before the tab opens, so the panel starts with the right view.
  soundView.set({ kind });
  editor.openTab('audio');
}
