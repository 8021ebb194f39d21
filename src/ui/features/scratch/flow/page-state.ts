// The page's input and script. They stay while the user is on other screens, and after a restart, until a video has been
// made from them.
import {
  EMPTY_INPUT,
  type ItemEntry,
  isEmptyInput,
  type ProductFacts,
  type ScratchInput,
  withItems,
} from '#editing/scratch/asking/input.ts';
import type { PlanQuestion, ScratchPlanRequest } from '#editing/scratch/asking/plan-request.ts';
import { FIRST_TEMPLATE, templateOf } from '#editing/scratch/ko-templates.ts';
import type { ScratchPlanned } from '#editing/scratch/plan/planned.ts';
import { prepareRun, type RunSettings } from '#editing/scratch/run/run-request.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { FitSeconds } from '#shared/scratch/plan.ts';
import { isLongText, keepInMindWhile } from '#ui/editor/project/activity.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';

const ITEMS = 5;

export interface Script {
  planned: ScratchPlanned;
  request: ScratchPlanRequest;
  input: ScratchInput;
  settings: Omit<RunSettings, 'voiceId'>;
  /** When it was written, in milliseconds. */
  at: number;
  /** Who spoke it when it was last shown or made into a film. An empty text is the plain voice. */
  voiceId?: string;
  /** Ids of requests for pictures and voices whose outcome is unknown, by user and request. */
  asked?: Readonly<Record<string, string>>;
  /** Its film is finished. Another one takes from it what still fits. */
  isMade?: true;
  /** The user has changed it, or had something made for it, such as a picture or its film. */
  isUsed?: true;
  /** It stood on a page that was emptied before the last start. */
  isLeft?: true;
  /** The flow of the film from which this one takes something. */
  from?: string;
  /** The files that its film showed when they were last taken over, by the `id` of their scene. */
  filmed?: Readonly<Record<number, string>>;
  /** The lines that the user had corrected in its film when they were last taken over, by the `id` of their scene. */
  corrected?: Readonly<Record<number, string>>;
}

/** After this time, the server draws no more pictures for a script. */
const SCRIPT_MS = 7 * 24 * 60 * 60_000;
export const isOld = ({ at }: Script): boolean => Date.now() - at > SCRIPT_MS;

export interface LostPlan extends Pick<Script, 'request' | 'input'> {
  /** The script that the page showed when this one was ordered. */
  shown?: ScratchPlanned;
}

/** A message is shown beside the button that caused it. */
export type Message = Outcome & { at: 'input' | 'settings' | 'plan' | number };

export const emptyPage = () => ({
  /** Identifies this content of the page. Responses for an earlier content are ignored. */
  draft: {},
  /** Who pays for what is ordered here. Null until somebody has signed in. */
  user: null as string | null,
  /** The run that makes a video from this content, unless the content has changed since. */
  flow: null as string | null,
  input: EMPTY_INPUT,
  linkProduct: undefined as ProductFacts | undefined,
  items: Array.from({ length: ITEMS }, (): ItemEntry => ({ name: '' })),
  template: FIRST_TEMPLATE,
  seconds: 30 as FitSeconds,
  voiceId: undefined as string | undefined,
  /** Increases with every change of the input. */
  revision: 0,
  reading: 0,
  message: null as Message | null,
  /** Whoever returns to the material that they were asked about finds them again. */
  questions: [] as readonly {
    topic: Pick<ScratchPlanRequest, 'template' | 'input'>;
    cards: readonly PlanQuestion[];
  }[],
  asking: null as 'questions' | 'plan' | null,
  script: null as Script | null,
  /** The scripts whose answers were lost. They are paid for, and may be waiting on the server. */
  lostPlans: [] as readonly LostPlan[],
  /** The scripts that newer ones have replaced, with the user's lines and the pictures drawn for them. */
  earlierScripts: [] as Earlier<Script>,
  /** The scene whose voice is loading, and the scenes whose pictures are. */
  listening: null as number | null,
  drawing: [] as readonly number[],
  /** The latest content couldn't be written to the disk. */
  isUnkept: false,
});

export type PageState = ReturnType<typeof emptyPage>;
export const page = createStore<PageState>(emptyPage());
keepInMindWhile(page, ({ script, isUnkept }) => script && isUnkept, 'script');
keepInMindWhile(
  page,
  ({ script, input, isUnkept }) => !script && isLongText(input.text) && isUnkept,
  'typed',
);

/** What was emptied, by the user or after a film was made from it. */
export const emptied = createStore({ pages: [] as Earlier<PageState> });

/**
 * Photos that are switched off are still there. Items count under every template, since the user may have typed them before
 * choosing another one.
 */
export const hasNoInput = ({ input, items }: PageState) =>
  input.photos.length === 0 && isEmptyInput(withItems(input, items));

/** The scripts that the user can take back are paid for like the one that he sees, with all that was ordered for them. */
export const scriptsNow = () =>
  [page.get(), ...emptied.get().pages].flatMap(({ script, earlierScripts }) =>
    script ? [script, ...earlierScripts] : earlierScripts,
  );

/** The page's content, if there is something to lose. */
export const contentNow = () => (hasNoInput(page.get()) && !page.get().script ? null : page.get());

/** What the user sees of the page. The earlier scripts, such as those of his films, never leave it. */
function contentToEmpty(): PageState | null {
  const now = contentNow();
  return now && { ...now, earlierScripts: [] };
}

/** `kept` stays on the page. */
export function emptyWithUndo(kept: Partial<PageState> = {}): void {
  const { user, earlierScripts } = page.get();
  emptied.set({ pages: withReplaced(emptied.get().pages, contentToEmpty()) });
  page.set({ ...emptyPage(), user, earlierScripts, ...kept });
}

const isOwn = ({ user }: PageState) => user === null || user === page.get().user;
export const mayUndoEmptying = () => emptied.get().pages.some(isOwn);

export function undoEmptying(): void {
  const { pages } = emptied.get();
  const now = contentToEmpty();
  const { latest, earlier } = takeBack(pages.filter(isOwn), now);
  emptied.set({ pages: [...pages.filter((each) => !isOwn(each)), ...earlier] });
  if (!latest) return;
  const { lostPlans } = page.get();
  const earlierScripts = page.get().earlierScripts.filter((each) => each !== latest.script);
  // An empty page can't be taken back, so what was lost there moves on.
  const lost = now ? [] : lostPlans;
  const isOfFilm = ({ settings }: Script) => settings.flow === latest.flow;
  page.set({
    ...latest,
    // The film that was made from it has put its script behind the others.
    earlierScripts: [...earlierScripts.filter((each) => !isOfFilm(each)), ...earlierScripts.filter(isOfFilm)],
    lostPlans: [...new Set([...lost, ...latest.lostPlans])],
    draft: {},
    flow: null,
  });
  if (!latest.script && earlierScripts.some(isOfFilm)) backToEarlierScript();
}

/**
 * What the page shows beside a script. Where it has been emptied, it gets back the material from which the script was
 * written, since the film leaves out photos that the page doesn't have. In another voice than its own, all of its lines
 * would be paid for again.
 */
export function materialFor({ input, request, planned, ...known }: Script): Partial<PageState> {
  const { revision, script, input: before } = page.get();
  const own = known.voiceId ?? planned.voices?.at(-1)?.voiceId;
  const voice = own === undefined ? {} : { voiceId: own || undefined };
  // The user has typed nothing since it came with the script that is shown.
  const isOfScript = revision === 0 && same(before, script?.input);
  if (!hasNoInput(page.get()) && !isOfScript) return voice;
  return {
    ...voice,
    input,
    // Nobody remembers which of these facts were typed. Kept beside another link, they would tell the wrong price.
    linkProduct: input.link && input.product,
    template: templateOf(request.template) ?? FIRST_TEMPLATE,
    seconds: request.seconds,
  };
}

export const withVoice = (script: Script): Script => ({ ...script, voiceId: page.get().voiceId ?? '' });

export function backToEarlierScript(): void {
  const { script, earlierScripts } = page.get();
  const { latest = script, earlier } = takeBack(earlierScripts, script && withVoice(script));
  page.set({
    script: latest,
    earlierScripts: earlier,
    flow: null,
    message: null,
    ...(latest && materialFor(latest)),
  });
}

/** Puts a script aside whose film was stopped. Whoever wants to correct it takes it back. */
export function putScriptAside(flow: string): void {
  const { script, earlierScripts } = page.get();
  if (script?.settings.flow === flow)
    page.set({ script: null, earlierScripts: withReplaced(earlierScripts, script) });
}

const MADE_KEPT = 10;

/** Adds the script of a finished film. Whoever corrects one usually corrects the last, so it comes back first. */
function withMade(earlier: Earlier<Script>, made: Script): Earlier<Script> {
  const oldest = earlier.filter(({ isMade }) => isMade).slice(0, 1 - MADE_KEPT);
  return [...earlier.filter((each) => !oldest.includes(each)), { ...made, isMade: true }];
}

/** Takes a script away whose film is made, also where the page was emptied meanwhile, and puts it behind the others. */
export function putMadeScriptAside(flow: string): void {
  const isOther = ({ settings }: Script) => settings.flow !== flow;
  const without = (state: PageState) => ({
    ...state,
    script: state.script && isOther(state.script) ? state.script : null,
    earlierScripts: state.earlierScripts.filter(isOther),
  });
  const pages = [page.get(), ...emptied.get().pages];
  // Those from before a scene was taken out are of the same flow, and lie behind it.
  const known = [
    ...pages.flatMap((each) => each.earlierScripts),
    ...pages.flatMap(({ script }) => script ?? []),
  ];
  const made = known.findLast((each) => !isOther(each));
  const now = without(page.get());
  page.set(made ? { ...now, earlierScripts: withMade(now.earlierScripts, made) } : now);
  emptied.set({ pages: emptied.get().pages.map(without) });
}

/** Returns a function that tells whether the page still has its current content. */
export function thisDraft(): () => boolean {
  const { draft } = page.get();
  return () => page.get().draft === draft;
}

export const scratchBridge = () => qxDesktop!.shorts.scratch;

export const sayFailure = (at: Message['at'], text: string) =>
  page.set({ message: { at, text, failed: true } });

export const changeInput = (change: Partial<PageState>) =>
  page.set({ ...change, flow: null, revision: page.get().revision + 1 });

export const editInput = (change: Partial<ScratchInput>) =>
  changeInput({ input: { ...page.get().input, ...change } });

export const wholeInput = ({ input, items, template }: PageState) =>
  template.hasItems ? withItems(input, items) : input;

/** Scenes must not be reordered while a voice or picture for one of them is loading. */
export const isPreviewing = ({ listening, drawing }: PageState) => listening !== null || drawing.length > 0;

/** Something is still on its way to this content of the page, and would be lost with it. */
export const isAwaiting = (state: PageState) =>
  state.asking !== null || state.reading > 0 || isPreviewing(state);

export function editPlan(edit: (planned: ScratchPlanned) => ScratchPlanned): void {
  const { script } = page.get();
  if (script) page.set({ script: { ...script, planned: edit(script.planned), isUsed: true } });
}

/** Removes scenes. The script with their lines and their paid pictures stays within reach. */
export function cutPlan(edit: (planned: ScratchPlanned) => ScratchPlanned): void {
  const { script, earlierScripts } = page.get();
  editPlan(edit);
  if (script?.planned !== page.get().script?.planned)
    page.set({ earlierScripts: withReplaced(earlierScripts, script), message: null });
}

/** Shows the scene's picture from before it was drawn again. The one that it replaces comes round after all others. */
export function backToEarlierPicture(scene: number): void {
  editPlan((planned) => {
    const [shown, ...others] = (planned.previews ?? []).filter((each) => each.scene === scene);
    const ofOthers = planned.previews?.filter((each) => each.scene !== scene) ?? [];
    return shown ? { ...planned, previews: [...ofOthers, ...others, shown] } : planned;
  });
}

/**
 * A photo that the user removed after the script was written stays in its scene, but isn't used elsewhere. One that he has
 * entered again is shown as he has it now.
 */
export function preparedRun(
  { planned, request, input, settings }: Script,
  now: Pick<PageState, 'input' | 'voiceId'>,
) {
  const photos = input.photos.map(
    (photo) => now.input.photos.find(({ base64 }) => base64 === photo.base64) ?? { ...photo, use: false },
  );
  return prepareRun(
    planned,
    request,
    { photos, videos: input.videos },
    { ...settings, voiceId: now.voiceId },
  );
}
