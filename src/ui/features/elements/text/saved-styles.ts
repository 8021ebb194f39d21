// The user's saved text styles for all projects, last used first.
import type { TextLook } from '#editing/layers/text-styles.ts';
import type { TextStyle } from '#projects/keep-rules.ts';
import { newId } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { createListStore } from '#ui/kit/state/list-store.ts';
import { TEXT_TEXTS } from '../ko-elements.ts';

export const savedStyles = createListStore<TextStyle>(() => ({
  async list() {
    const kept = await qxDesktop!.shorts.keep.get();
    return kept.ok && kept.textStyles;
  },
}));

async function changed(request: Promise<{ ok: boolean }>): Promise<boolean> {
  const answer = await request.catch(() => null);
  await savedStyles.reload();
  if (!answer?.ok) editor.say(TEXT_TEXTS.failed, { tone: 'fail' });
  return answer?.ok === true;
}

export function saveStyle(name: string, look: TextStyle['look']): Promise<boolean> {
  const id = savedStyles.get().find((style) => style.name === name)?.id ?? newId();
  return changed(qxDesktop!.shorts.keep.addTextStyle({ style: { id, name, look } }));
}

export const forgetStyle = (id: string) => changed(qxDesktop!.shorts.keep.removeTextStyle({ id }));

/** Returns the style's look and moves the style to the front of the list. */
export function takeStyle(style: TextStyle): TextLook {
  if (savedStyles.get()[0] !== style) void changed(qxDesktop!.shorts.keep.addTextStyle({ style }));
  return style.look as TextLook;
}
