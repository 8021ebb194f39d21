// What the editor remembers about each project between sessions: the open clip, the open panel and its width, the
// bookmarks and the playhead.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const PANELS_KEY = 'editor-panels';
const MAX_PROJECTS = 40;
export const PANEL_WIDTH = { min: 320, usual: 392, max: 560 } as const;

interface PanelMemory {
  /** The time of the last save. */
  at: number;
  clipId?: string;
  tab?: string;
  ctxWidth?: number;
  bookmarks?: readonly SourceSeconds[];
  playhead?: { clipId: string; segmentId: string | null; sourceSeconds: SourceSeconds };
}

const isSecond = (value: unknown): value is SourceSeconds => typeof value === 'number' && value >= 0;

function cleanPlayhead(value: unknown): PanelMemory['playhead'] {
  const { clipId, segmentId, sourceSeconds } = asRecord(value) ?? {};
  if (typeof clipId !== 'string' || !isSecond(sourceSeconds)) return undefined;
  return { clipId, segmentId: typeof segmentId === 'string' ? segmentId : null, sourceSeconds };
}

type Panels = Record<string, PanelMemory>;

function readPanels(): Panels {
  return Object.fromEntries(
    Object.entries(asRecord(readKept(PANELS_KEY)) ?? {}).flatMap(([projectId, value]) => {
      const { at, clipId, tab, ctxWidth, bookmarks, playhead: last } = asRecord(value) ?? {};
      const playhead = cleanPlayhead(last);
      if (typeof at !== 'number') return [];
      const memory: PanelMemory = {
        at,
        ...(typeof clipId === 'string' && { clipId }),
        ...(typeof tab === 'string' && { tab }),
        ...(typeof ctxWidth === 'number' && { ctxWidth: heldWidth(ctxWidth) }),
        ...(Array.isArray(bookmarks) && { bookmarks: [...new Set(bookmarks.filter(isSecond))] }),
        ...(playhead && { playhead }),
      };
      return [[projectId, memory]];
    }),
  );
}

export const heldWidth = (width: number) => Math.round(clamp(width, PANEL_WIDTH.min, PANEL_WIDTH.max));

export const panelMemory = (projectId: string): PanelMemory | null => readPanels()[projectId] ?? null;

/** `ctxWidth: null` deletes the saved width. */
export function rememberPanel(
  projectId: string,
  {
    clipId,
    tab,
    ctxWidth,
    bookmarks,
    playhead,
  }: Omit<PanelMemory, 'at' | 'ctxWidth'> & { ctxWidth?: number | null },
  now: number,
): void {
  const panels = readPanels();
  const { ctxWidth: before, ...kept } = panels[projectId] ?? {};
  const width = ctxWidth === undefined ? before : ctxWidth;
  panels[projectId] = {
    ...kept,
    at: now,
    ...(clipId && { clipId }),
    ...(tab && { tab }),
    ...(bookmarks && { bookmarks }),
    ...(playhead && { playhead }),
    ...(typeof width === 'number' && { ctxWidth: heldWidth(width) }),
  };
  const newest = Object.entries(panels).sort(([, one], [, other]) => other.at - one.at);
  // Bookmarks are the user's work and outlast what only saves him a few clicks.
  const lasting = newest.flatMap(([id, memory], place): [string, PanelMemory][] => {
    const { at, bookmarks } = memory;
    if (place < MAX_PROJECTS) return [[id, memory]];
    return bookmarks?.length ? [[id, { at, bookmarks }]] : [];
  });
  writeKept(PANELS_KEY, Object.fromEntries(lasting));
}
