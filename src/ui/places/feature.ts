// What a feature can bring to the page. It lists it in `features/NAME/NAME.feature.ts`; no other file has to know of it.
//
// That file is read at the start, so it stays light: views and longer work are loaded when they are first needed.
import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { Flavor } from '#shared/edition.ts';
import type { Layer, LayerKind } from '#shared/project/project-types.ts';
import type { SayIntent } from '#shared/say-types.ts';
import type { EditorState } from '#ui/editor/editor-store.ts';
import type { PaletteFacts } from '#ui/editor/palette.ts';
import type { Readable } from '#ui/kit/store.ts';
import type { Place } from './place.ts';
import type { LaneProps, OverlayProps, Painter, StageHost, StageSound } from './stage-parts.ts';
import type { EditRule, IntentRunner, NewClipStep, RenderStep } from './steps.ts';

/** `async () => (await import('./my-panel.tsx')).MyPanel` */
export type Load<Thing> = () => Promise<Thing>;
export type View<Props = object> = Load<ComponentType<Props>>;

export interface Entry {
  /** Unique among the entries of its kind. */
  id: string;
  /** Lower ones come first. Leave gaps for those who come later. */
  order: number;
  /** While it is false the entry isn't there: for what needs a server, a sign-in or a setting. */
  when?: Readable<boolean>;
}

export interface Part<Props = object> extends Entry {
  view: View<Props>;
}

// ── The page ────────────────────────────────────────────────────────────────────────────────────────────

/** `go({ screen: id })` opens it. */
export interface Screen extends Part<{ place: Place }> {
  /** The class of the page's root while it is shown. */
  pageClass?: string;
  /** Its row in the home navigation. Each hundred of `order` is a group: 100 making, 200 materials, 300 help and account. */
  row?: { name: string; icon: LucideIcon; help?: string };
  /** Its tile on the church edition's home, named as its row. `needsServer` names what is off without one. */
  tile?: { text: string; needsServer?: string };
  /** It stands beside the home navigation without a row of its own. Those with a row always do. */
  inHome?: true;
}

/** Where a notice leads whose target names the screen `id`. */
export interface NoticeTarget extends Entry {
  open(target: { screen: string; id?: string }, notice: { id: string; text: string }): unknown;
}

/** Runs once for the life of the page. */
export interface StartUp extends Entry {
  /**
   * It waits until the first screen stands and the page has nothing to do. With "user" also for the first move of pointer
   * or keys: nobody opens a project before that, and a start must not pay for the editor.
   */
  waits?: 'idle' | 'user';
  /** It learns what decides where things stand, so the first picture waits for it: nothing moves under the pointer. */
  holdsPicture?: true;
  run(): unknown;
}

/**
 * Where small things stand. A feature that offers such a place draws `<Slot name="…" />` and adds its name, with what the
 * parts are given, by `declare module '#ui/places/feature.ts' { interface Slots { … } }` in its own file.
 */
export interface Slots {
  /** Beside the application's name in the home navigation. */
  'home-head': object;
  /** On the first screen: above the way in for a video, and between that and the projects. */
  'home-top': object;
  'home-tiles': object;
  /** Right under that way in. */
  'home-intake': object;
  /** Among the buttons of a film that has just been made. */
  'film-done': { filePath: string };
  /** Mounted for as long as the editor is: its dialogs, what follows the open project, dropped files. */
  editor: object;
  /** How films are written: over the ways to export, in the menu beside 「영상 만들기」. */
  'export-menu': object;
  /** In the editor's top bar, before undo. */
  'top-bar': object;
  /** Among the notes on what the film will lack. */
  'stage-notes': object;
  'under-stage': object;
  /** Behind the timeline's tools for cutting. */
  'timeline-tools': object;
}

export type SlotPart = { [Name in keyof Slots]: Part<Slots[Name]> & { slot: Name } }[keyof Slots];

// ── The editor ──────────────────────────────────────────────────────────────────────────────────────────

export interface TourStep {
  /** A selector of what the balloon points at. */
  target: string;
  text: string;
}

/** A typed request points at tabs by the ids of `SAY_NEAR_TABS`: a tab that is one of those takes its name. */
export interface Tab extends Entry {
  /** Up to four letters fit under the icon. */
  name: string;
  icon: LucideIcon;
  /** Other words by which the palette finds it. */
  aliases?: readonly string[];
  /** Other ids that open it. */
  alsoFor?: readonly string[];
  tour?: readonly TourStep[];
  /** The open tab was pressed again: back to what it shows first. */
  onAgain?: () => void | Promise<void>;
  /** Without one the tab holds only sections. */
  view?: View;
}

/** Stands in any feature's tab: under that tab's own view, or above it with an order below 0. */
interface Section extends Part {
  tab: string;
  /** Words by which the palette finds its tab. */
  aliases?: readonly string[];
}

export type ControlGroup = 'play' | 'cut' | 'edit' | 'view' | 'make';

/** Something that the editor does. Its key, its tools and its row in the palette all read this one record. */
export interface Control extends Entry {
  name: string | ((facts: PaletteFacts) => string);
  /** Where the palette lists it; without a group it isn't listed. */
  group?: ControlGroup;
  aliases?: readonly string[];
  /** "S", "⇧⌘Z", "←": ⌘ stands for Ctrl wherever there is no ⌘ key. The first one is shown. */
  keys?: readonly string[];
  /** Whether the key is this control's now. Of several controls with one key, the first that claims it gets it. */
  claimsKey?(): boolean;
  /** A held key does it again and again. */
  repeats?: true;
  /** Its key also works while one types in a field. */
  inFields?: true;
  /** Its key says why it does nothing. With other controls one sees that. */
  tellsWhy?: true;
  /** It is a row of the menu beside the export button. */
  inExportMenu?: true;
  /** Why it can't be used now; null when it can. It is asked many times a second while the clip plays. */
  why?(facts: PaletteFacts): string | null;
  /** The stores that `why` reads, beside the editor and the playhead. */
  reads?: readonly Readable<unknown>[];
  /** Without it, a part of the editor does it while it is shown (`actions.provide`). */
  run?(): unknown;
}

export interface Lane extends Part<LaneProps> {
  /** Stands in its grip. */
  name: string;
  /** In pixels. At 0 the lane isn't shown. */
  height: number | ((state: EditorState) => number);
  /** What its grip holds beside the name. */
  grip?: View;
  /** The lock that its grip offers. */
  lock?: 'cutsLocked' | 'layersLocked';
}

/** A card of the tab 요소. It opens its picker, or adds something at once; both end in `insertLayer`. */
export interface ElementKind extends Entry {
  name: string;
  icon: LucideIcon;
  help?: string;
  picker?: View;
  /** The card is busy until it has answered. */
  add?(): unknown;
}

/** Shown in the tab 요소 for the picked layer of this kind, above its time. A kind may have several. */
type LayerSettings = {
  [Kind in LayerKind]: Part<{ layer: Extract<Layer, { kind: Kind }> }> & { kind: Kind };
}[LayerKind];

export interface Loaded<Thing> extends Entry {
  load: Load<Thing>;
}

export type Intent = {
  [Name in SayIntent]: Loaded<IntentRunner<Name>> & {
    id: Name;
    /** Where the user can do the same by hand. */
    tabs: readonly string[];
  };
}[SayIntent];

export interface Feature {
  /** All of it is there in this edition only. */
  edition?: Flavor;
  screens?: readonly Screen[];
  /** At the foot of the home navigation. */
  homeLines?: readonly Part[];
  noticeTargets?: readonly NoticeTarget[];
  startUp?: readonly StartUp[];
  /** Mounted over every screen; each draws nothing until it has something to show. */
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
  /** Over the picture and its texts, inside the film's frame; ordered by `OVERLAY_ORDER`. */
  overlays?: readonly Part<OverlayProps>[];
  sounds?: readonly Loaded<(host: StageHost) => StageSound>[];

  intents?: readonly Intent[];
  editRules?: readonly Loaded<EditRule>[];
  /** Ordered by `RENDER_ORDER`. */
  renderSteps?: readonly Loaded<RenderStep>[];
  /** Ordered by `NEW_CLIP_ORDER`. */
  newClipSteps?: readonly Loaded<NewClipStep>[];
}
