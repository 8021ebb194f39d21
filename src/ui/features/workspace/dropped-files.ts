import { asRecord } from '#shared/record.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { DROP_TEXTS } from '#ui/editor/ko-editor.ts';
import { errorText, reasonText } from '#ui/kit/ko-reasons.ts';

/** The core takes no more from one call. */
const MAX_DROPPED = 20;

/** Hands dropped files to the library, and tells in one line how that went. */
export async function dropFilesOnEditor(files: readonly File[]): Promise<void> {
  const { getPathForFile, assets } = qxDesktop!.shorts;
  const fail = (why: string) => editor.say(DROP_TEXTS.failed(why), { tone: 'fail' });
  try {
    const paths = (await Promise.all(files.slice(0, MAX_DROPPED).map((file) => getPathForFile(file)))).filter(
      Boolean,
    );
    if (paths.length === 0) return fail(reasonText('unreadable'));
    const { added, failed, reason } = asRecord(await assets.addPaths({ paths })) ?? {};
    const count = Array.isArray(added) ? added.length : 0;
    if (count > 0) return editor.say(DROP_TEXTS.kept(count, files.length));
    const refused = Array.isArray(failed) ? asRecord(failed[0]) : null;
    fail(reasonText(String(refused?.reason ?? reason ?? 'unavailable')));
  } catch (error) {
    fail(errorText(error) ?? reasonText('failed'));
  }
}
