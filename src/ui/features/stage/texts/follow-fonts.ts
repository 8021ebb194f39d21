import type { EditorState } from '#ui/editor/project/editor-store.ts';
import { fontShelf } from '#ui/features/fonts/font-shelf.ts';
import { fontsUsedKey } from '#ui/features/fonts/font-use.ts';
import type { Readable } from '#ui/kit/state/store.ts';

/**
 * Calls back when the stage may lack a font, because the project uses other fonts or the user's have changed. Returns a
 * function that ends this.
 */
export function followFonts(
  editor: Readable<Pick<EditorState, 'project'>>,
  onChange: () => void,
): () => void {
  let { project } = editor.get();
  let key = fontsUsedKey(project);
  let { mine, translationFonts } = fontShelf.get();
  const look = () => {
    const before = [key, mine, translationFonts];
    if (editor.get().project !== project) key = fontsUsedKey(editor.get().project);
    ({ project } = editor.get());
    ({ mine, translationFonts } = fontShelf.get());
    if ([key, mine, translationFonts].some((now, at) => now !== before[at])) onChange();
  };
  const ends = [editor.subscribe(look), fontShelf.subscribe(look)];
  return () => {
    for (const end of ends) end();
  };
}
