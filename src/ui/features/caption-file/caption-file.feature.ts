import { editorDialog } from '#ui/editor/controls/editor-dialog.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import type { Feature } from '#ui/places/feature.ts';
import { CAPTION_FILE_TEXTS } from './ko-caption-file.ts';

const dialog = editorDialog(
  'captionFile',
  async () => (await import('./save-dialog.tsx')).SaveCaptionsDialog,
);

export const feature: Feature = {
  parts: [dialog.part],
  sections: [
    {
      id: 'captionList',
      tab: 'caption',
      order: 900,
      view: async () => (await import('./caption-list.tsx')).CaptionList,
    },
  ],
  controls: [
    {
      id: 'captionFile',
      order: 550,
      name: '자막 파일 저장',
      group: 'make',
      aliases: ['자막 내보내기', 'srt', 'vtt', 'txt'],
      inExportMenu: true,
      why: ({ project, clip }) =>
        renderWhy(project, clip) ??
        (clip?.segments.some(({ captions }) => captions.length > 0) ? null : CAPTION_FILE_TEXTS.none),
      run: dialog.open,
    },
  ],
};
