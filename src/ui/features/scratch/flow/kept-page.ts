// Has the core keep the page's material and script for the next start, because a second script would cost again.
import { FIRST_TEMPLATE, templateOf } from '#editing/scratch/ko-templates.ts';
import { createRevisionSender } from '#shared/changes.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { scratchFlowOf } from '#shared/scratch/ids.ts';
import {
  emptied,
  emptyPage,
  hasNoInput,
  isOld,
  type PageState,
  page,
  type Script,
  scratchBridge,
  scriptsNow,
} from './page-state.ts';
import { filmsOf, followUser, left } from './page-users.ts';
import { type Made, type RunState, runs, unfinishedFlow, writtenFeels } from './run-state.ts';

/** The scripts of what was emptied are paid for, so they lie behind those of the page at the next start. */
const earlierOf = ({ user, earlierScripts }: PageState): Script[] => {
  const own = emptied.get().pages.filter((each) => each.user === user);
  const left = own.flatMap(({ script }) => script ?? []);
  const scripts = own.flatMap((each) => [...each.earlierScripts, ...(each.script ? [each.script] : [])]);
  return [...new Set([...scripts, ...earlierScripts])].map((script) =>
    left.includes(script) ? { ...script, isLeft: true } : script,
  );
};

const contentOf = (state: PageState) => {
  const { flow, input, linkProduct, items, template, seconds, voiceId, questions } = state;
  const { user, revision, script, lostPlans } = state;
  const earlierScripts = earlierOf(state);
  const texts = { flow, input, linkProduct, items, template: template.id, seconds, voiceId, questions };
  return { ...texts, user, revision, script, earlierScripts, lostPlans };
};

/** This many emptied texts can still be taken back at the next start. */
const TYPED_KEPT = 10;

/**
 * What was typed on emptied pages and no script has. The photos and videos beside it are cleaned up, and the user can choose
 * them again.
 */
const typedBefore = () =>
  emptied
    .get()
    .pages.filter(({ input }) => !scriptsNow().some((script) => same(script.input, input)))
    .map((each) => ({ ...each, input: { ...each.input, photos: [], videos: [], pages: undefined } }))
    .filter((each) => !hasNoInput(each))
    .slice(-TYPED_KEPT)
    .map((each) => ({ ...contentOf(each), script: null, earlierScripts: [], lostPlans: [] }));

interface KeptFilm {
  made: Made & Required<Pick<Made, 'take'>>;
  /** Missing while its other versions are being written, and null if none were ordered. */
  feels?: unknown[] | null;
}

/** The last film, after those whose other versions were ordered. Only its result leads to these. */
const filmsIn = ({ made, feels, earlierFilms = [] }: Partial<RunState> = {}): KeptFilm[] =>
  [...earlierFilms, made].flatMap((film) => {
    if (!film?.take) return [];
    const written = writtenFeels.get(film.take.first.run);
    if (!written && film !== made) return [];
    return { made: { ...film, take: film.take }, feels: written ?? (feels ? undefined : null) };
  });

const runsIn = (state?: Partial<RunState>) => ({ films: filmsIn(state), unfinished: unfinishedFlow(state) });

const contentNow = () => ({
  ...contentOf(page.get()),
  emptied: typedBefore(),
  left: left.get().pages.map((each) => ({ ...contentOf(each), ...runsIn(filmsOf.get(each.user!)) })),
  ...runsIn(runs.get()),
});

const send = createRevisionSender((revision) => scratchBridge().keepPage(revision));
let last = contentNow();
let writing = Promise.resolve(true);

async function write(): Promise<boolean> {
  const { ok } = await send(last).catch(() => ({ ok: false }));
  page.set({ isUnkept: !ok });
  return ok;
}

function keep(): void {
  const content = contentNow();
  if (same(content, last)) return;
  last = content;
  writing = write();
}

/** Resolves when the page's present content is on the disk; to false if it can't be written. */
export const pageKept = () => writing;

const pageOf = (kept: Record<string, unknown>): PageState => ({
  ...emptyPage(),
  ...kept,
  template: templateOf(kept.template) ?? FIRST_TEMPLATE,
  // An old one that the user has left as it was written is of no use to him.
  earlierScripts: (listOf(kept.earlierScripts) as Script[]).filter((each) => each.isUsed || !isOld(each)),
});

function runsFrom({ films, unfinished }: Record<string, unknown>) {
  const kept = listOf(films) as KeptFilm[];
  const earlierFilms = kept.map(({ made, feels }) => {
    if (feels) writtenFeels.set(made.take.first.run, feels);
    return made;
  });
  const made = earlierFilms.pop() ?? null;
  // The next press fetches versions whose answer was lost.
  const isLost = made && kept.at(-1)!.feels === undefined;
  return {
    made,
    earlierFilms,
    feels: isLost ? ({ state: 'failed' } as const) : null,
    shownBefore: scratchFlowOf(unfinished),
  };
}

async function restore(): Promise<void> {
  const answer = await scratchBridge().keptPage();
  const { left: others, emptied: typed, films, unfinished, ...kept } = asRecord(answer.page) ?? {};
  const pages = listOf(others).map((each) => {
    const { films, unfinished, ...own } = asRecord(each) ?? {};
    const state = pageOf(own);
    filmsOf.set(state.user!, runsFrom({ films, unfinished }));
    return state;
  });
  left.set({ pages });
  if (answer.page) page.set(pageOf(kept));
  emptied.set({ pages: listOf(typed).map((each) => pageOf(asRecord(each) ?? {})) });
  runs.set(runsFrom({ films, unfinished }));
  last = contentNow();
  page.subscribe(keep);
  left.subscribe(keep);
  emptied.subscribe(keep);
  runs.subscribe(keep);
  followUser();
}

let restoring: Promise<void> | null = null;

/**
 * Fills the page with what it held at the end of the last run. It must not be shown before. Rejects when that can't be
 * read now; the next call tries again.
 */
export function restorePage(): Promise<void> {
  restoring ??= restore().catch((error) => {
    restoring = null;
    throw error;
  });
  return restoring;
}
