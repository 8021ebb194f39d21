import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { preload, preloadSlots } from '#ui/places/placed.tsx';
import { registered } from '#ui/places/register.ts';
import { clipMenu, exportMenu, historyMenu } from './bar-menus.ts';

/** Loads the editor together with its first views, so that nothing moves and its keys work immediately. */
async function workspace() {
  const lanes = registered('lanes');
  const parts = [...lanes, ...registered('overlays'), ...registered('tabs').slice(0, 1)];
  const views = [...parts.map(({ view }) => view), ...lanes.map(({ grip }) => grip)];
  // A view that fails to load shows its own error message.
  const shown = Promise.allSettled(views.map((view) => view && preload(view)));
  const [{ DesktopShortsWorkspace }] = await Promise.all([
    import('./desktop-shorts-workspace.tsx'),
    shown,
    preloadSlots('under-stage', 'top-bar', 'export-menu', 'film-done'),
    // The export button shows the folder's name.
    makeJobs.readPlace(),
  ]);
  return DesktopShortsWorkspace;
}

const makeWhy = ({ project, clip }: PaletteFacts) =>
  makeJobs.get().running ? OFF_TEXTS.busy : renderWhy(project, clip);

export const feature: Feature = {
  screens: [{ id: 'editor', order: 0, view: workspace }],
  startUp: [
    { id: 'editor', order: 210, waits: 'user', run: () => preload(workspace) },
    {
      id: 'failed-exports',
      order: 211,
      waits: 'idle',
      run: async () => (await import('./failure-notices.ts')).noticeFailedExports(),
    },
  ],
  parts: [
    {
      id: 'outdated-text',
      slot: 'stage-notes',
      order: 145,
      view: async () => (await import('./outdated-row.tsx')).OutdatedRow,
    },
  ],
  controls: [
    {
      id: 'undo',
      order: 300,
      name: '되돌리기',
      group: 'edit',
      aliases: ['취소', 'undo'],
      keys: ['⌘Z'],
      repeats: true,
      why: ({ canUndo }) => (canUndo ? null : OFF_TEXTS.noUndo),
      takesBack: true,
      run: editor.undo,
    },
    {
      id: 'redo',
      order: 301,
      name: '다시 하기',
      group: 'edit',
      aliases: ['redo'],
      keys: ['⇧⌘Z', '⌘Y'],
      repeats: true,
      why: ({ canRedo }) => (canRedo ? null : OFF_TEXTS.noRedo),
      takesBack: true,
      run: editor.redo,
    },
    {
      id: 'history',
      order: 302,
      name: '편집 기록',
      group: 'edit',
      aliases: ['처음으로 되돌리기', '처음부터 다시', '예전 상태', 'history'],
      run: () => historyMenu.set({ isOpen: true }),
    },
    {
      id: 'unpick',
      order: 310,
      name: '고른 것 풀기',
      keys: ['Esc'],
      run: () => editor.pick(null),
    },
    // Works in fields, too, where the browser would otherwise offer to save the page.
    { id: 'save', order: 320, name: '저장하기', keys: ['⌘S'], inFields: true },
    { id: 'palette', order: 330, name: '할 일 찾기', keys: ['⌘K'] },
    {
      id: 'clips',
      order: 490,
      name: '다른 클립과 장면',
      group: 'make',
      aliases: [
        '클립 목록',
        '새 쇼츠',
        '쇼츠 하나 더',
        '클립 하나 더',
        '영상 하나 더',
        '클립 이름 바꾸기',
        '클립 복제',
        'clips',
      ],
      run: () => clipMenu.set({ isOpen: true }),
    },
    {
      id: 'filmQuality',
      order: 495,
      name: '영상 크기와 화질',
      group: 'make',
      aliases: ['해상도', '1080p', '720p', '고화질', '용량', '파일 크기', 'quality'],
      run: () => exportMenu.set({ isOpen: true }),
    },
    {
      id: 'exportOne',
      order: 500,
      name: '영상 만들기',
      group: 'make',
      aliases: ['내보내기', '저장', '내려받기', '다운로드', '완성', '추출', '뽑아내기', 'export', 'mp4'],
      keys: ['⌘E'],
      inFields: true,
      tellsWhy: true,
      why: makeWhy,
      reads: [makeJobs],
      run: () => makeJobs.exportOneClip(),
    },
    {
      id: 'exportElsewhere',
      order: 502,
      name: '다른 곳에 저장하기',
      group: 'make',
      aliases: ['다른 이름으로', '다른 폴더', 'save as'],
      inExportMenu: true,
      why: makeWhy,
      reads: [makeJobs],
      run: () => makeJobs.exportOneClip({ mode: 'dialog' }),
    },
    {
      id: 'preview',
      order: 510,
      name: '작은 영상으로 미리보기',
      group: 'make',
      aliases: ['미리보기', 'preview'],
      inExportMenu: true,
      why: makeWhy,
      reads: [makeJobs],
      run: makeJobs.renderFullPreview,
    },
  ],
};
