/*
 * Adds two export commands for other editing programs, which differ in the method they pass to
 * `saveTimeline`.
 */
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import type { Control, Feature } from '#ui/places/feature.ts';

/**
 * The method's name also serves as the control's id.
 */
const timeline = (method: 'exportXml' | 'exportFcpxml') =>
  ({
    id: method,
    group: 'make',
    inExportMenu: true,
    why: ({ project, clip }) => renderWhy(project, clip),
    // The export code is loaded only when a command is run.
    run: async () => (await import('./save-files.ts')).saveTimeline(method),
  }) satisfies Partial<Control>;

export const feature: Feature = {
  controls: [
    {
      ...timeline('exportXml'),
      order: 560,
      name: '프리미어·다빈치로 보내기',
      aliases: ['편집점', '타임라인', 'premiere', 'davinci', 'resolve', 'xml'],
    },
    {
      ...timeline('exportFcpxml'),
      order: 570,
      name: '파이널컷으로 보내기',
      aliases: ['편집점', '타임라인', 'final cut', 'fcpxml'],
    },
  ],
};
