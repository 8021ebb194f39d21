import { editor } from './editor-store.ts';
import { MAKE_TEXTS } from './ko-editor.ts';

/** Shows a finished file in its folder. It may have been moved or deleted since. */
export async function showOutput(path: string): Promise<void> {
  const answer = await qxDesktop!.shorts.showOutput(path).catch(() => null);
  if (!answer?.opened) editor.say(MAKE_TEXTS.notThere, { tone: 'fail' });
}
