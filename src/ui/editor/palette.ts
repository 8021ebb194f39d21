// Everything that the editor can do, whether it can be done now, and how the command palette finds it.

import { type CutRule, cutRuleWhy } from '#editing/cuts/cut-commands.ts';
import { initialsOf, isInitials, jamo, jamoOfKeys } from '#editing/script/hangul.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { PANEL_TABS, type PanelTab } from './editor-store.ts';
import { type EditorAction, KEY_TABLE } from './keys.ts';
import { CONTROL_ALIASES, CONTROL_NAMES, OFF_TEXTS, PANEL_NAMES, TAB_ALIASES } from './ko-editor.ts';

export type ControlGroup = 'play' | 'cut' | 'edit' | 'view' | 'make';

/** In the order in which the palette lists them. */
export const CONTROLS = {
  play: { group: 'play', action: 'toggle-play' },
  skipBack: { group: 'play', action: 'second-back' },
  skipOn: { group: 'play', action: 'second-on' },
  splitCut: { group: 'cut', action: 'split' },
  trimBefore: { group: 'cut', action: 'trim-before' },
  trimAfter: { group: 'cut', action: 'trim-after' },
  removePick: { group: 'cut', action: 'remove' },
  pauseBatchRun: { group: 'cut', action: null },
  undo: { group: 'edit', action: 'undo' },
  redo: { group: 'edit', action: 'redo' },
  zoomIn: { group: 'view', action: 'zoom-in' },
  zoomOut: { group: 'view', action: 'zoom-out' },
  fitClip: { group: 'view', action: 'zoom-fit' },
  exportOne: { group: 'make', action: 'export' },
  preview: { group: 'make', action: null },
} as const satisfies Record<string, { group: ControlGroup; action: EditorAction | null }>;

export type Control = keyof typeof CONTROLS;

/**
 * A snapshot that the caller gathers once for all rows. controlWhy and paletteRows read nothing
 * else, so every reason in one list speaks of the same moment.
 */
export interface PaletteFacts {
  project: Project;
  clip: Clip | null;
  cutLocked: boolean;
  playhead: SourceSeconds;
  /** The cut that plays: the source moment alone may lie in two. */
  cutId: string | null;
  canPlay: boolean;
  playing: boolean;
  canUndo: boolean;
  canRedo: boolean;
  /** A film or a preview is being made. */
  busy: boolean;
  /** What keeps a film from being made. */
  renderWhy: string | null;
  removeWhy: string | null;
  pauseWhy: string | null;
}

/**
 * A control listed here is judged by cutRuleWhy and never reaches the switch in controlWhy.
 */
const CUT_RULES: Partial<Record<Control, CutRule>> = {
  splitCut: 'split-cut',
  trimBefore: 'trim-before',
  trimAfter: 'trim-after',
};

/** Why a control can't be used now; null when it can. */
export function controlWhy(control: Control, facts: PaletteFacts): string | null {
  const { project, clip, cutLocked, playhead, cutId } = facts;
  const rule = CUT_RULES[control];
  if (rule) {
    // The lock is tested first, so a locked clip gives the same reason whatever the playhead
    // stands on.
    if (cutLocked) return OFF_TEXTS.cutsLocked;
    const sentences = project.transcript?.sentences ?? [];
    const duration = project.source?.durationSeconds ?? 0;
    const why = cutRuleWhy(rule, clip, playhead, duration, sentences, cutId);
    // A null passes through unchanged and means that the cut is possible; only a real reason is
    // turned into text.
    return why && reasonText(why);
  }
  switch (control) {
    case 'play':
    case 'skipBack':
    case 'skipOn':
      return facts.canPlay ? null : OFF_TEXTS.noPlayback;
    // A missing clip and a clip without segments both give the reason, since `undefined` and 0 are
    // equally falsy.
    case 'fitClip':
      return clip?.segments.length ? null : OFF_TEXTS.noCuts;
    case 'undo':
      return facts.canUndo ? null : OFF_TEXTS.noUndo;
    case 'redo':
      return facts.canRedo ? null : OFF_TEXTS.noRedo;
    case 'removePick':
      return facts.removeWhy;
    case 'pauseBatchRun':
      return facts.pauseWhy;
    case 'preview':
    case 'exportOne':
      // While something is being made, that reason hides `renderWhy`, even when both apply.
      return facts.busy ? OFF_TEXTS.busy : facts.renderWhy;
    // zoomIn and zoomOut end here and can be used at any time. A control added to CONTROLS without
    // a case of its own or a cut rule would count as usable too.
    default:
      return null;
  }
}

// ── The palette ─────────────────────────────────────────────────────────────────────────────────────────

export interface PaletteRow {
  /**
   * The prefix keeps a tab and a control of the same name apart. The recent list refers to rows by
   * this id, so changing its form makes stored entries match nothing.
   */
  id: string;
  kind: 'tab' | 'control';
  target: PanelTab | Control;
  name: string;
  group: 'tab' | ControlGroup;
  keys: readonly string[] | null;
  action: EditorAction | null;
  /** Why it can't run now. */
  why: string | null;
  /** Other words that find it. */
  aliases: readonly string[];
}

/**
 * Tabs come first, then the controls in the order of CONTROLS. searchPalette keeps this order
 * between rows that are otherwise equal.
 */
export function paletteRows(facts: PaletteFacts): PaletteRow[] {
  const tabs = PANEL_TABS.map(
    (tab): PaletteRow => ({
      id: `tab:${tab}`,
      kind: 'tab',
      target: tab,
      name: PANEL_NAMES[tab],
      group: 'tab',
      keys: null,
      action: null,
      why: null,
      aliases: TAB_ALIASES[tab],
    }),
  );
  const controls = Object.entries(CONTROLS).map(([name, { group, action }]): PaletteRow => {
    const control = name as Control;
    // While the clip plays, the play row bears the stop name and is searched by it. Its id stays
    // `control:play`, so its place among the recent rows isn't lost.
    return {
      id: `control:${control}`,
      kind: 'control',
      target: control,
      name: control === 'play' && facts.playing ? CONTROL_NAMES.stop : CONTROL_NAMES[control],
      group,
      keys: action && KEY_TABLE[action],
      action,
      why: controlWhy(control, facts),
      aliases: CONTROL_ALIASES[control] ?? [],
    };
  });
  return [...tabs, ...controls];
}

export interface PaletteHit {
  row: PaletteRow;
  /** The alias that was found, when the name wasn't. */
  matched: string | null;
  /** Of the whole list; null in a searched one. */
  section: 'recent' | PaletteRow['group'] | null;
}

/** `recent`: ids of rows, the latest first. */
export function searchPalette(
  rows: readonly PaletteRow[],
  query: string,
  recent: readonly string[],
): PaletteHit[] {
  const wanted = fold(query);
  // A query of nothing but spaces folds to an empty string and also shows the whole list.
  if (!wanted) {
    // The Set keeps the first, latest place of a repeated id, and an id without a row drops out.
    // With `control:undo`, `control:redo`, `control:undo`, the undo row comes first, then redo.
    const first = [...new Set(recent)].flatMap((id) => rows.find((row) => row.id === id) ?? []);
    const others = rows.filter((row) => !first.includes(row));
    return [
      ...first.map((row) => ({ row, matched: null, section: 'recent' as const })),
      ...others.map((row) => ({ row, matched: null, section: row.group })),
    ];
  }
  const byInitials = isInitials(wanted);
  const form = jamo(wanted);
  // Any needle may match. The second one reads the query as keys pressed, and is left out when the
  // query consists of initials.
  const needles = byInitials ? [form] : [form, jamoOfKeys(wanted)];
  // A row that wasn't used lately ranks behind all that were: with three recent ids the latest
  // gets 0, the oldest 2 and every other row 3.
  const placeOf = (id: string) => (recent.includes(id) ? recent.indexOf(id) : recent.length);
  // The tier decides first and recent use only breaks ties. The sort is stable, so rows equal in
  // both keep their order in `rows`.
  return rows
    .flatMap((row) => {
      const found = tierOf(row, wanted, form, needles, byInitials);
      return found ? { row, ...found } : [];
    })
    .sort((one, other) => one.tier - other.tier || placeOf(one.row.id) - placeOf(other.row.id))
    .map(({ row, matched }) => ({ row, matched, section: null }));
}

/**
 * Query, names and aliases must all pass through here before they are compared. NFC joins Hangul
 * that arrives in separate parts, and dropping spaces lets "Zoom In" and "zoomin" meet.
 */
const fold = (text: string) => text.normalize('NFC').toLowerCase().replace(/\s+/g, '');

/** How well a row fits: the lower the better. */
function tierOf(
  { name, aliases }: PaletteRow,
  wanted: string,
  form: string,
  needles: readonly string[],
  byInitials: boolean,
): { tier: number; matched: string | null } | null {
  const own = jamo(fold(name));
  const begins = (text: string) => needles.some((needle) => text.startsWith(needle));
  const holds = (text: string) => needles.some((needle) => text.includes(needle));
  if (begins(own)) return { tier: 0, matched: null };
  if (holds(own)) return { tier: 1, matched: null };
  // Only `form` counts as a whole alias. A match through the keys reading alone gets tier 3 at
  // best.
  const tests: [tier: number, test: (alias: string) => boolean][] = [
    [2, (alias) => jamo(alias) === form],
    [3, (alias) => begins(jamo(alias))],
    [4, (alias) => holds(jamo(alias))],
  ];
  // The tiers form the outer loop, so an alias that equals the query wins over one listed earlier
  // that merely begins with it.
  for (const [tier, test] of tests) {
    const matched = aliases.find((alias) => test(fold(alias)));
    if (matched !== undefined) return { tier, matched };
  }
  if (!byInitials) return null;
  // Initials are compared with the folded query itself, not with its jamo form, and may stand
  // anywhere in the name.
  if (initialsOf(fold(name)).includes(wanted)) return { tier: 5, matched: null };
  const matched = aliases.find((alias) => initialsOf(fold(alias)).includes(wanted));
  return matched === undefined ? null : { tier: 6, matched };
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
/** What the input method reports while it puts a syllable together. */
const COMPOSING = 229;

/**
 * Null leaves the key to the text field, while 'stay' names a key that the palette claims without
 * moving or running anything.
 */
export function paletteKeyAction(press: PaletteKeyPress): 'next' | 'prev' | 'run' | 'close' | 'stay' | null {
  const { key, code, keyCode, isComposing, shiftKey, altKey, metaKey, ctrlKey } = press;
  // These keys belong to the input method while a syllable is open; otherwise the Enter that
  // completes it would also run a row. Escape and Tab still get their action.
  if ((isComposing || keyCode === COMPOSING) && /^(?:ArrowDown|ArrowUp|Enter)$/.test(key)) return null;
  // `code` names the physical key, so the shortcut also works while a Hangul layout reports
  // another letter in `key`. Testing `key` covers layouts that have K elsewhere.
  const isK = code === 'KeyK' || key === 'k' || key === 'K';
  if (isK && (metaKey || ctrlKey) && !shiftKey && !altKey) return 'close';
  return PALETTE_KEYS[key] ?? null;
}
