// The rows of the command palette: all commands of the editor, whether each can run now, and the search.

import { initialsOf, isInitials, jamo, jamoOfKeys } from '#editing/script/hangul.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { searchKey } from '#shared/letters.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { Control, ControlGroup } from '#ui/places/feature.ts';
import { registered } from '#ui/places/register.ts';

export interface PaletteFacts {
  project: Project;
  clip: Clip | null;
  cutLocked: boolean;
  playhead: SourceSeconds;
  /** The cut that is playing, because the same source moment may be in two cuts. */
  cutId: string | null;
  canPlay: boolean;
  playing: boolean;
  canUndo: boolean;
  canRedo: boolean;
}

/** Returns why a control is disabled; null when it isn't. */
export const controlWhy = ({ why }: Control, facts: PaletteFacts): string | null => why?.(facts) ?? null;

export const controlName = ({ name }: Control, facts: PaletteFacts): string =>
  typeof name === 'string' ? name : name(facts);

// ── The palette ─────────────────────────────────────────────────────────────────────────────────────────

export interface PaletteRow {
  id: string;
  kind: 'tab' | 'control';
  target: string;
  name: string;
  group: 'tab' | ControlGroup;
  keys: readonly string[] | null;
  why: string | null;
  aliases: readonly string[];
}

const GROUPS: readonly ControlGroup[] = ['play', 'cut', 'edit', 'view', 'make'];

/** The tab that shows the registered elements as cards. */
const ELEMENTS_TAB = 'layer';

/** A tab is also found by the names of its contents, whichever feature has added them. */
const contentsOf = (tab: string): string[] => [
  ...registered('sections').flatMap((section) => (section.tab === tab && section.aliases) || []),
  ...(tab === ELEMENTS_TAB
    ? registered('elements').flatMap(({ name, aliases = [] }) => [name, ...aliases])
    : []),
];

export function paletteRows(facts: PaletteFacts): PaletteRow[] {
  const tabs = registered('tabs').map(
    ({ id, name, aliases = [] }): PaletteRow => ({
      id: `tab:${id}`,
      kind: 'tab',
      target: id,
      name,
      group: 'tab',
      keys: null,
      why: null,
      aliases: [...aliases, ...contentsOf(id)],
    }),
  );
  const controls = GROUPS.flatMap((group) =>
    registered('controls')
      .filter((control) => control.group === group)
      .map(
        (control): PaletteRow => ({
          id: `control:${control.id}`,
          kind: 'control',
          target: control.id,
          name: controlName(control, facts),
          group,
          keys: control.keys ?? null,
          why: controlWhy(control, facts),
          aliases: control.aliases ?? [],
        }),
      ),
  );
  return [...tabs, ...controls];
}

export interface PaletteHit {
  row: PaletteRow;
  /** The alias that matches the search, when the name doesn't. */
  matched: string | null;
  /** The section of the full list; null in search results. */
  section: 'recent' | PaletteRow['group'] | null;
}

/** `recent`: ids of recently used rows, latest first. */
export function searchPalette(
  rows: readonly PaletteRow[],
  query: string,
  recent: readonly string[],
): PaletteHit[] {
  const wanted = searchKey(query);
  if (!wanted) {
    const first = [...new Set(recent)].flatMap((id) => rows.find((row) => row.id === id) ?? []);
    const others = rows.filter((row) => !first.includes(row));
    return [
      ...first.map((row) => ({ row, matched: null, section: 'recent' as const })),
      ...others.map((row) => ({ row, matched: null, section: row.group })),
    ];
  }
  const byInitials = isInitials(wanted);
  const form = jamo(wanted);
  const needles = byInitials ? [form] : [form, jamoOfKeys(wanted)];
  const parts = query
    .trim()
    .split(/\s+/)
    .map((part) => jamo(searchKey(part)));
  const placeOf = (id: string) => (recent.includes(id) ? recent.indexOf(id) : recent.length);
  return rows
    .flatMap((row) => {
      const found = tierOf(row, wanted, form, needles, byInitials) ?? tierByParts(row, parts);
      return found ? { row, ...found } : [];
    })
    .sort((one, other) => one.tier - other.tier || placeOf(one.row.id) - placeOf(other.row.id))
    .map(({ row, matched }) => ({ row, matched, section: null }));
}

/** Returns how well a row matches; lower values are better. */
function tierOf(
  { name, aliases }: PaletteRow,
  wanted: string,
  form: string,
  needles: readonly string[],
  byInitials: boolean,
): { tier: number; matched: string | null } | null {
  const own = jamo(searchKey(name));
  const begins = (text: string) => needles.some((needle) => text.startsWith(needle));
  const holds = (text: string) => needles.some((needle) => text.includes(needle));
  if (begins(own)) return { tier: 0, matched: null };
  if (holds(own)) return { tier: 1, matched: null };
  const tests: [tier: number, test: (alias: string) => boolean][] = [
    [2, (alias) => jamo(alias) === form],
    [3, (alias) => begins(jamo(alias))],
    [4, (alias) => holds(jamo(alias))],
  ];
  for (const [tier, test] of tests) {
    const matched = aliases.find((alias) => test(searchKey(alias)));
    if (matched !== undefined) return { tier, matched };
  }
  if (!byInitials) return null;
  if (initialsOf(searchKey(name)).includes(wanted)) return { tier: 5, matched: null };
  const matched = aliases.find((alias) => initialsOf(searchKey(alias)).includes(wanted));
  return matched === undefined ? null : { tier: 6, matched };
}

/** Matches searches such as 「자막 색」, in which each word matches the name or an alias. */
function tierByParts({ name, aliases }: PaletteRow, parts: readonly string[]) {
  const texts = [name, ...aliases];
  const found = parts.map((part) => texts.find((text) => jamo(searchKey(text)).startsWith(part)));
  if (parts.length < 2 || found.includes(undefined)) return null;
  return { tier: 7, matched: found.find((text) => text !== name) ?? null };
}

type PaletteKeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'isComposing' | 'shiftKey' | 'altKey' | 'metaKey' | 'ctrlKey'
>;

const PALETTE_KEYS: Record<string, 'next' | 'prev' | 'run' | 'close' | 'stay'> = {
  ArrowDown: 'next',
  ArrowUp: 'prev',
  Enter: 'run',
  Escape: 'close',
  Tab: 'stay',
};
/** The key code that browsers report while an input method composes a syllable. */
const COMPOSING = 229;

export function paletteKeyAction(press: PaletteKeyPress): 'next' | 'prev' | 'run' | 'close' | 'stay' | null {
  const { key, code, keyCode, isComposing, shiftKey, altKey, metaKey, ctrlKey } = press;
  if ((isComposing || keyCode === COMPOSING) && /^(?:ArrowDown|ArrowUp|Enter)$/.test(key)) return null;
  const isK = code === 'KeyK' || key === 'k' || key === 'K';
  if (isK && (metaKey || ctrlKey) && !shiftKey && !altKey) return 'close';
  return PALETTE_KEYS[key] ?? null;
}
