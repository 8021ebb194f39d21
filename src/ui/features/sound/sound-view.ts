import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';

type SoundKind = 'music' | 'effects' | 'narration' | 'source';

export const soundView = createStore<{ kind: SoundKind }>({ kind: 'music' });

export function openSound(kind: SoundKind): void {
  soundView.set({ kind });
  editor.openTab('audio');
}
