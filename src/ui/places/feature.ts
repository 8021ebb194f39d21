// Everything a feature can add to the page, listed in `features/NAME/NAME.feature.ts`. That file is loaded at startup,
// so it must load views and heavy code only on demand.
import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { Flavor } from '#shared/edition.ts';
import type { Layer, LayerKind } from '#shared/project/project-types.ts';
import type { SayIntent } from '#shared/say-types.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import type { EditorState } from '#ui/editor/project/editor-store.ts';
import type { Readable } from '#ui/kit/state/store.ts';
import type { Place } from './place.ts';
import type { LaneProps, OverlayProps, Painter, StageHost, StageSound } from './stage-parts.ts';
import type { EditRule, IntentRunner, NewClipStep, RenderStep } from './steps.ts';

/** A lazy import, such as `async () => (await import('./my-panel.tsx')).MyPanel`. */
export type Load<Thing> = () => Promise<Thing>;
export type View<Props = object> = Load<ComponentType<Props>>;

export interface Entry {
  /** Unique among the entries of its kind. */
  id: string;
  /** Entries with lower numbers come first. Leave gaps for later entries. */
  order: number;
  /** The entry is hidden while this is false, for example without a server, a sign-in or a setting. */
  when?: Readable<boolean>;
}

export interface Part<Props = object> extends Entry {
  view: View<Props>;
}

// ── The page ────────────────────────────────────────────────────────────────────────────────────────────

/** A screen of the application. `go({ screen: id })` opens it. */
export interface Screen extends Part<{ place: Place }> {
  pageClass?: string;
  /**
   * The screen's row in the home navigation. Each hundred of `order` is a group: 100 making, 200 materials, 300 help
   * and account.
   */
  row?: { name: string; icon: LucideIcon; help?: string };
  /**
   * The screen's tile on the church edition's home, with the same name as its row. `needsServer` names what doesn't
   * work without a server.
   */
  tile?: { text: string; needsServer?: string };
}

/** Opens the target of a notice whose screen is `id`. */
export interface NoticeTarget extends Entry {
  open(target: { screen: string; id?: string }, notice: { id: string; text: string }): unknown;
}

export interface StartUp extends Entry {
  /**
   * "idle" waits until the first screen is shown and the page has nothing to do. "user" also waits for the first
   * pointer move or key press, so that work for the editor doesn't slow down the start.
   */
  waits?: 'idle' | 'user';
  /** The first picture waits for this work, because its result decides the layout. */
  holdsPicture?: true;
  run(): unknown;
}

/**
 * Places for small parts. A feature that offers a place draws `<Slot name="…" />` and declares its name and props by
 * `declare module '#ui/places/feature.ts' { interface Slots { … } }` in its own file.
 */
export interface Slots {
  /** Beside the application's name in the home navigation. */
  'home-head': object;
  /** On the first screen, above the video import and between the import and the projects. */
  'home-top': object;
  'home-tiles': object;
  /** On the first screen, directly below the video import. */
  'home-intake': object;
  /** Among the buttons for a finished video. */
  'film-done': { filePath: string };
  /** Mounted while the editor is open: dialogs, handlers for dropped files and work that follows the open project. */
  editor: object;
  /** Export settings at the top of the menu beside 「영상 만들기」. */
  'export-menu': object;
  /** In the editor's top bar, to the left of undo. */
  'top-bar': object;
  /** Among the notes about what the exported video will lack. */
  'stage-notes': object;
  'under-stage': object;
}

export type SlotPart = { [Name in keyof Slots]: Part<Slots[Name]> & { slot: Name } }[keyof Slots];

// ── The editor ──────────────────────────────────────────────────────────────────────────────────────────

export interface TourStep {
  /** A CSS selector for the element that the balloon points at. */
  target: string;
  text: string;
}

/**
 * A tab of the editor. Typed requests refer to tabs by the ids in `SAY_NEAR_TABS`, so a tab listed there must use that
 * id.
 */
export interface Tab extends Entry {
  /** The tab's name under its icon: at most four letters. */
  name: string;
  icon: LucideIcon;
  /** Other words by which the command palette finds the tab. */
  aliases?: readonly string[];
  /** Other ids that open this tab. */
  alsoFor?: readonly string[];
  tour?: readonly TourStep[];
  /** Called when the command palette has found the tab by one of these words, to show what the word means. */
  onFound?: (word: string) => void | Promise<void>;
  /** Called when the user presses the open tab again, to return to its first view. */
  onAgain?: () => void | Promise<void>;
  /** Leave it out for a tab that consists of sections only. */
  view?: View;
}

/** A section that a feature adds to any tab: below the tab's own view, or above it when `order` is negative. */
interface Section extends Part {
  tab: string;
  /** Words by which the command palette finds the section's tab. */
  aliases?: readonly string[];
}

export type ControlGroup = 'play' | 'cut' | 'edit' | 'view' | 'make';

/** An editor command. Its keyboard shortcut, its buttons and its row in the command palette all use this record. */
export interface Control extends Entry {
  name: string | ((facts: PaletteFacts) => string);
  /** The command's group in the command palette. Without a group it isn't listed there. */
  group?: ControlGroup;
  aliases?: readonly string[];
  /** Shortcuts such as "S", "⇧⌘Z" or "←". ⌘ means Ctrl on Windows and Linux. The first one is shown to the user. */
  keys?: readonly string[];
  /**
   * Whether this command should handle the key now. When several commands share a key, the first that returns true gets
   * it.
   */
  claimsKey?(): boolean;
  /** Holding the key repeats the command. */
  repeats?: true;
  /** The shortcut also works while the user types in a field. */
  inFields?: true;
  /**
   * The shortcut also works beside an open popover, and in a field unless that holds typed text which the project doesn't
   * have yet. The browser takes back such text.
   */
  takesBack?: true;
  /** When the command can't run, pressing its key shows the reason. Other commands show it only on their buttons. */
  tellsWhy?: true;
  /** Lists the command in the menu beside the export button. */
  inExportMenu?: true;
  /**
   * Returns why the command can't be used now, or null. It must be fast: it runs many times a second during playback.
   */
  why?(facts: PaletteFacts): string | null;
  /** Stores that `why` reads besides the editor and the playhead. */
  reads?: readonly Readable<unknown>[];
  /** Without `run`, a mounted part of the editor handles the command (`actions.provide`). */
  run?(): unknown;
}

export interface Lane extends Part<LaneProps> {
  name: string;
  /** The lane's height in pixels. A lane with height 0 is hidden. */
  height: number | ((state: EditorState) => number);
  /** Controls in the lane's header beside the name. */
  grip?: View;
  lock?: 'cutsLocked' | 'layersLocked';
}

/** A card of the tab 요소. Pressing it opens a picker or adds a layer at once; both call `insertLayer`. */
export interface ElementKind extends Entry {
  name: string;
  /** Other words by which the command palette finds the element. */
  aliases?: readonly string[];
  icon: LucideIcon;
  help?: string;
  picker?: View;
  /** The card shows that it is busy until the returned promise settles. */
  add?(): unknown;
}

/** Settings for a selected layer of this kind, shown in the tab 요소 above its time. A kind may have several. */
type LayerSettings = {
  [Kind in LayerKind]: Part<{ layer: Extract<Layer, { kind: Kind }> }> & { kind: Kind };
}[LayerKind];

export interface Loaded<Thing> extends Entry {
  load: Load<Thing>;
}

export type Intent = {
  [Name in SayIntent]: Loaded<IntentRunner<Name>> & {
    id: Name;
    /** Tabs in which the user can do the same by hand. */
    tabs: readonly string[];
  };
}[SayIntent];

export interface Feature {
  /** Set for a feature that exists in one edition only. */
  edition?: Flavor;
  screens?: readonly Screen[];
  /** Lines at the bottom of the home navigation. */
  homeLines?: readonly Part[];
  noticeTargets?: readonly NoticeTarget[];
  startUp?: readonly StartUp[];
  /** Mounted over every screen. Each renders nothing until it has something to show. */
  dialogs?: readonly Part[];
  parts?: readonly SlotPart[];

  tabs?: readonly Tab[];
  sections?: readonly Section[];
  controls?: readonly Control[];
  lanes?: readonly Lane[];
  elements?: readonly ElementKind[];
  layerSettings?: readonly LayerSettings[];
  /** Ordered by `PAINT_ORDER`. */
  painters?: readonly Loaded<(host: StageHost) => Painter>[];
  /** Drawn over the picture and its texts, inside the video's frame; ordered by `OVERLAY_ORDER`. */
  overlays?: readonly Part<OverlayProps>[];
  sounds?: readonly Loaded<(host: StageHost) => StageSound>[];

  intents?: readonly Intent[];
  editRules?: readonly Loaded<EditRule>[];
  /** Ordered by `RENDER_ORDER`. `pictureOnly`: the step changes neither words nor times. */
  renderSteps?: readonly (Loaded<RenderStep> & { pictureOnly?: true })[];
  /** Ordered by `NEW_CLIP_ORDER`. */
  newClipSteps?: readonly Loaded<NewClipStep>[];
}
