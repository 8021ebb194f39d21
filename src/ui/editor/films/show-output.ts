import { MAKE_TEXTS } from '../controls/ko-editor.ts';
import { editor } from '../project/editor-store.ts';

/** Shows an exported file in its folder, or a message if it was moved or deleted. */
export async function showOutput(path: string): Promise<void> {
  const answer = await qxDesktop!.shorts.showOutput(path).catch(() => null);
  if (!answer?.opened) editor.say(MAKE_TEXTS.notThere, { tone: 'fail' });
}
