import type { Page } from '../types.ts';
import type { Tab } from './page.ts';

const EDIT_COMMANDS: Record<Parameters<Page['edit']>[0], string> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  pastePlain: 'pasteAndMatchStyle',
  delete: 'delete',
  selectAll: 'selectAll',
};

type Calls = Pick<Page, 'toggleInspector' | 'edit' | 'capture' | 'releaseMemory' | 'printPdf'>;

/** What the browser does with a page by itself, whatever document it shows. */
export function createPageCalls(
  tab: Promise<Tab>,
  later: (job: (tab: Tab) => Promise<unknown>) => void,
): Calls {
  return {
    toggleInspector() {
      later(({ browser, targetId }) => browser.send('Target.openDevTools' as never, { targetId } as never));
    },
    edit(command) {
      later(({ session }) =>
        session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [EDIT_COMMANDS[command]] }),
      );
    },
    async capture({ transparent = false, format = 'png', quality } = {}) {
      const { session } = await tab;
      if (transparent) {
        await session.send('Emulation.setDefaultBackgroundColorOverride', {
          color: { r: 0, g: 0, b: 0, a: 0 },
        });
      }
      const { data } = await session.send('Page.captureScreenshot', { format, quality });
      if (transparent) await session.send('Emulation.setDefaultBackgroundColorOverride');
      return Buffer.from(data, 'base64');
    },
    async releaseMemory() {
      await (await tab).session.send('Memory.simulatePressureNotification', { level: 'critical' });
    },
    async printPdf() {
      const { session } = await tab;
      const { data } = await session.send('Page.printToPDF', {
        printBackground: true,
        preferCSSPageSize: true,
        generateDocumentOutline: true,
        generateTaggedPDF: true,
        marginTop: 0,
        marginBottom: 0,
        marginLeft: 0,
        marginRight: 0,
      });
      return Buffer.from(data, 'base64');
    },
  };
}
