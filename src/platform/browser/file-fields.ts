import type { CDPSession } from 'puppeteer-core';
import type { OpenDialogOptions } from '../types.ts';

/**
 * Opens the system's dialog for the page's file fields, because the browser's own dialog uses the browser's language.
 */
export async function answerFileFields(
  session: CDPSession,
  choose: (options: OpenDialogOptions) => Promise<{ filePaths: string[] }>,
  /** Called when the field didn't get the chosen files, for example because it is gone. */
  onFailed: () => void,
): Promise<void> {
  /** The browser's own dialog would send the field this event, too. */
  const tellCancelled = (objectId?: string) =>
    session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })); }",
    });
  const fill = async (backendNodeId: number, several: boolean) => {
    const { object } = await session.send('DOM.resolveNode', { backendNodeId });
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: object.objectId,
      functionDeclaration: 'function () { return [this.title, this.accept]; }',
      returnByValue: true,
    });
    const [title, accept] = result.value as [string, string];
    const extensions = accept.split(',').flatMap((each) => /^\s*\.(\S+)/.exec(each)?.[1] ?? []);
    const name = extensions.join(', ').toUpperCase();
    const filters = extensions.length > 0 ? [{ name, extensions }] : [];
    let isFilled = false;
    try {
      const { filePaths } = await choose({ title, several, filters });
      if (filePaths.length === 0) return;
      await session.send('DOM.setFileInputFiles', { files: filePaths, backendNodeId });
      isFilled = true;
    } finally {
      if (!isFilled) await tellCancelled(object.objectId);
    }
  };
  session.on('Page.fileChooserOpened', ({ backendNodeId, mode }) => {
    if (backendNodeId) fill(backendNodeId, mode === 'selectMultiple').catch(onFailed);
  });
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
}
