/*
 * Adds the scheduling sheet and the top-bar button that opens it. The button appears only for
 * projects that are automatic drafts, and it follows the run in the shared sheetRun store.
 */
import { CalendarClock } from 'lucide-react';
import { createElement } from 'react';
import { editorDialog } from '#ui/editor/controls/editor-dialog.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useIsAutoDraft } from '#ui/features/home/draft-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { sheetRun } from './sheet-store.ts';

const TEXTS = {
  open: '예약 올리기',
  running: '예약하는 중',
  other: '다른 초안을 예약하고 있어요. 끝나면 열 수 있어요',
};

/**
 * The sheet's code is imported inside the function, so it isn't loaded with this module.
 */
const sheet = editorDialog('draft-sheet', async () => (await import('./draft-sheet.tsx')).DraftSheet);

function SheetButton() {
  const projectId = useEditor(({ project }) => project.id);
  // False while nothing is running, otherwise the project of the run. That project's button shows
  // a spinner and still opens the sheet; in another project it is off and says why.
  const runningFor = useStore(sheetRun, ({ context, working }) => working.length > 0 && context?.projectId);
  if (!useIsAutoDraft(projectId)) return null;
  const isOwn = runningFor === projectId;
  const icon = isOwn ? createElement(Spinner) : createElement(CalendarClock, { size: 15 });
  const off = runningFor && !isOwn ? TEXTS.other : null;
  return createElement(Button, { icon, off, onClick: sheet.open }, isOwn ? TEXTS.running : TEXTS.open);
}

export const feature: Feature = {
  parts: [
    sheet.part,
    { id: 'draft-sheet-button', slot: 'top-bar', order: 40, view: async () => SheetButton },
  ],
};
