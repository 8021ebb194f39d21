import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ebookFontCss, ownPictureReader } from '#exports/ebook/ebook-embed.ts';
import { createEbookPdfService } from '#exports/ebook/ebook-pdf.ts';
import { createSaveDialog } from '#exports/save-dialog.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { isolatedSubdir } from '../start/isolated-run.ts';

/** Saves the books as PDF. */
export function buildEbooks(core: Core): Concern {
  const { shell, os, folders, args } = core;
  const askSavePath = createSaveDialog({
    saveDialog: os.saveDialog,
    smokeOutputDir: folders.ebookPdfDevDir() || null,
  });
  const service = createEbookPdfService({
    pickTarget: (fileName) =>
      askSavePath({
        title: '저장할 곳',
        dir: isolatedSubdir(args.userDataDir, 'Downloads') ?? shell.getPath('downloads'),
        nameIn: () => fileName,
        kind: 'PDF',
        extension: 'pdf',
      }),
    fontCss: () =>
      ebookFontCss(({ folder, file }) =>
        readFile(join(folder === 'fonts' ? folders.getBuiltInFontsDir() : folders.getEbookFontsDir(), file)),
      ),
    readImage: ownPictureReader(shell.appDir),
    tmpDir: folders.shortsTempRoot,
    createWindow(options) {
      if (core.env.QX_DEV_EBOOK_PDF_FAIL === '1') throw new Error('asked to fail');
      return shell.createWindow(options);
    },
  });
  core.busyTests.set(service.isBusy, 'file');

  return {
    register({ registerTrustedShortsHandle: handle }) {
      handle('qx:ebook:pdf', async (_event, payload) => {
        const answer = await service.handle(payload);
        if ('canceled' in answer) return answer;
        core.log('ebook-pdf', answer.ok ? 'saved' : `not saved ${answer.reason}`);
        if (!answer.ok) return answer;
        return { ok: true, path: (await core.slots.madeFiles.remember(answer.path)) ?? answer.path };
      });
    },
  };
}
