import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { rename } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { MendBuiltInPaths } from '#media/built-in-paths.ts';
import { type FailedAnswer, failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';
import {
  favoriteColorOf,
  isKeptLook,
  isLastSpot,
  isMyStyle,
  isStyleKind,
  isTag,
  isTextStyle,
  type KeptLook,
  type LastSpot,
  MAX_FAVORITE_COLORS,
  MAX_PROJECT_TAGS,
  MAX_SPOTS,
  MAX_STYLES,
  MAX_TAGGED_PROJECTS,
  MAX_TEXT_STYLES,
  type MyStyle,
  type StyleKind,
  type TextStyle,
} from './keep-rules.ts';
import { writeJsonAtomic } from './write-json.ts';

/**
 * The content of the store. In lists of styles the newest comes first. Maps use project ids as keys, and the entry that
 * was changed longest ago comes first.
 */
interface KeepState {
  look: KeptLook | null;
  defaultTemplateId: string | null;
  textStyles: TextStyle[];
  titleStyles: MyStyle[];
  captionStyles: MyStyle[];
  projectTags: ReadonlyMap<string, string[]>;
  favoriteColors: string[];
  lastSpots: ReadonlyMap<string, LastSpot>;
}

/** The data for the page, without last positions, which it requests for one project at a time. */
export interface KeepView extends Omit<KeepState, 'projectTags' | 'lastSpots'> {
  ok: true;
  projectTags: Record<string, string[]>;
}

export type KeepStore = ReturnType<typeof createKeepStore>;

type Fault = 'corrupt' | 'unreadable' | null;

/**
 * Stores settings that apply to all projects in one small file. Nothing is kept in memory: each change reads the file,
 * changes it and writes it before the next one starts. Arguments come from the page and are checked. Changes reject
 * when the file can't be written.
 */
export function createKeepStore(filePath: string, mendBuiltInPaths: MendBuiltInPaths = (json) => json) {
  const inTurn = createSerialQueue();

  async function read(): Promise<{ state: KeepState; fault: Fault }> {
    let text = '{}';
    try {
      text = await readFile(filePath, 'utf8');
    } catch (error) {
      // Only a missing file counts as empty. One that can't be read may still be intact, so it must not be overwritten.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        return { state: stateFrom({}), fault: 'unreadable' };
      }
    }
    let record: Record<string, unknown> | null = null;
    try {
      record = asRecord(JSON.parse(mendBuiltInPaths(text)));
    } catch {
      // Invalid JSON counts as damaged, like a file with other content.
    }
    return { state: stateFrom(record ?? {}), fault: record ? null : 'corrupt' };
  }

  async function write(state: KeepState, wasCorrupt: boolean): Promise<void> {
    if (wasCorrupt) await rename(filePath, `${filePath}.bak`).catch(() => {});
    await mkdir(dirname(filePath), { recursive: true });
    await writeJsonAtomic(filePath, documentOf(state), '\n');
  }

  /** Applies a change. `next` returns the changed fields, null when nothing changes, or the reason for refusing. */
  function change(
    next: (state: KeepState, isCorrupt: boolean) => Partial<KeepState> | FailedAnswer | null,
  ): Promise<KeepView | FailedAnswer> {
    return inTurn(async () => {
      const { state, fault } = await read();
      if (fault === 'unreadable') return failed('unreadable');
      const isCorrupt = fault === 'corrupt';
      const changed = next(state, isCorrupt);
      if (!changed) return viewOf(state);
      if ('ok' in changed) return changed;
      const newState = { ...state, ...changed };
      await write(newState, isCorrupt);
      return viewOf(newState);
    });
  }

  const invalid = async () => failed('invalid');
  const withoutView = async (answer: Promise<KeepView | FailedAnswer>) => {
    const given = await answer;
    return given.ok ? { ok: true as const } : given;
  };

  return {
    async get(): Promise<KeepView | FailedAnswer> {
      const { state, fault } = await read();
      return fault === 'unreadable' ? failed('unreadable') : viewOf(state);
    },

    /** Stores the look for new projects, and the template it comes from, if any. Null for both removes the look. */
    setLook(look: unknown, defaultTemplateId: unknown = null) {
      if (look !== null && !isKeptLook(look)) return invalid();
      if (defaultTemplateId !== null && (look === null || !isValidId(defaultTemplateId))) return invalid();
      return change(() => ({ look, defaultTemplateId }));
    },

    /** Forgets a deleted template, but keeps its look. */
    forgetDefault: (id: unknown) =>
      change((state) =>
        isValidId(id) && id === state.defaultTemplateId ? { defaultTemplateId: null } : null,
      ),

    addTextStyle: (style: unknown) =>
      isTextStyle(style)
        ? change(({ textStyles }) => ({ textStyles: withNewest(textStyles, style, MAX_TEXT_STYLES) }))
        : invalid(),

    removeTextStyle: (id: unknown) =>
      isValidId(id) ? change(({ textStyles }) => ({ textStyles: without(textStyles, id) })) : invalid(),

    addStyle: (kind: unknown, style: unknown) =>
      isStyleKind(kind) && isMyStyle(kind, style)
        ? change((state) => ({ [listOf(kind)]: withNewest(state[listOf(kind)], style, MAX_STYLES) }))
        : invalid(),

    removeStyle: (kind: unknown, id: unknown) =>
      isStyleKind(kind) && isValidId(id)
        ? change((state) => ({ [listOf(kind)]: without(state[listOf(kind)], id) }))
        : invalid(),

    /** Sets a project's tags. An empty list removes the project's entry. */
    setProjectTags(id: unknown, tags: unknown) {
      if (!isValidId(id) || !Array.isArray(tags) || !tags.every(isTag)) return invalid();
      const distinct = [...new Set(tags)];
      if (distinct.length > MAX_PROJECT_TAGS) return invalid();
      const entry = distinct.length > 0 ? distinct : null;
      return change(({ projectTags }) => ({
        projectTags: withEntry(projectTags, id, entry, MAX_TAGGED_PROJECTS),
      }));
    },

    forgetProjectTags: (id: unknown) =>
      change(({ projectTags }) =>
        isValidId(id) && projectTags.has(id)
          ? { projectTags: withEntry(projectTags, id, null, MAX_TAGGED_PROJECTS) }
          : null,
      ),

    /**
     * Waits for running changes, so that an editor that opens gets the position that the closing one has just stored.
     */
    async getSpot(id: unknown) {
      if (!isValidId(id)) return failed('invalid');
      return inTurn(async () => {
        const { state, fault } = await read();
        if (fault === 'unreadable') return failed('unreadable');
        return { ok: true as const, spot: state.lastSpots.get(id) ?? null };
      });
    },

    async setSpot(id: unknown, spot: unknown) {
      if (!isValidId(id) || !isLastSpot(spot)) return failed('invalid');
      return withoutView(
        change(({ lastSpots }, isCorrupt) =>
          // The editor stores the position automatically. A damaged file may be set aside only when the user asks for a
          // change, so nothing is written here.
          isCorrupt || same(lastSpots.get(id), spot)
            ? null
            : { lastSpots: withEntry(lastSpots, id, spot, MAX_SPOTS) },
        ),
      );
    },

    forgetSpot: (id: unknown) =>
      withoutView(
        change(({ lastSpots }) =>
          isValidId(id) && lastSpots.has(id)
            ? { lastSpots: withEntry(lastSpots, id, null, MAX_SPOTS) }
            : null,
        ),
      ),

    addFavoriteColor(hex: unknown) {
      const color = favoriteColorOf(hex);
      if (!color) return invalid();
      return change(({ favoriteColors }) => {
        if (favoriteColors.includes(color)) return null;
        if (favoriteColors.length >= MAX_FAVORITE_COLORS) return failed('full');
        return { favoriteColors: [...favoriteColors, color] };
      });
    },

    removeFavoriteColor(hex: unknown) {
      const color = favoriteColorOf(hex);
      if (!color) return invalid();
      return change(({ favoriteColors }) =>
        favoriteColors.includes(color)
          ? { favoriteColors: favoriteColors.filter((kept) => kept !== color) }
          : null,
      );
    },
  };
}

const listOf = (kind: StyleKind) => `${kind}Styles` as const;

function without<Style extends { id: string }>(styles: readonly Style[], id: string): Style[] {
  return styles.filter((style) => style.id !== id);
}

function withNewest<Style extends { id: string }>(styles: readonly Style[], style: Style, max: number) {
  return [style, ...without(styles, style.id)].slice(0, max);
}

/** Sets an entry and makes it the newest; null removes it. When there are too many, the oldest are dropped. */
function withEntry<Value>(entries: ReadonlyMap<string, Value>, id: string, value: Value | null, max: number) {
  const others = [...entries].filter(([key]) => key !== id);
  return new Map((value === null ? others : [...others, [id, value] as const]).slice(-max));
}

function viewOf({ lastSpots: _, projectTags, ...state }: KeepState): KeepView {
  return { ok: true, ...state, projectTags: Object.fromEntries(projectTags) };
}

/**
 * The content of the file. Empty lists and maps are left out, so that the file doesn't change when new features are
 * added.
 */
function documentOf(state: KeepState): Record<string, unknown> {
  const list = <Item>(items: readonly Item[]) => (items.length > 0 ? items : undefined);
  const map = (entries: ReadonlyMap<string, unknown>) =>
    entries.size > 0 ? Object.fromEntries(entries) : undefined;
  return {
    version: 1,
    look: state.look ?? undefined,
    defaultTemplateId: (state.look && state.defaultTemplateId) ?? undefined,
    textStyles: state.textStyles,
    titleStyles: list(state.titleStyles),
    captionStyles: list(state.captionStyles),
    projectTags: map(state.projectTags),
    favoriteColors: list(state.favoriteColors),
    lastSpots: map(state.lastSpots),
  };
}

/** Reads the state from the file's content. Invalid entries are dropped one by one. */
function stateFrom(document: Record<string, unknown>): KeepState {
  const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  const styles = (kind: StyleKind) =>
    list(document[listOf(kind)])
      .filter((style) => isMyStyle(kind, style))
      .slice(0, MAX_STYLES);
  const look = isKeptLook(document.look) ? document.look : null;
  const colors = list(document.favoriteColors)
    .map(favoriteColorOf)
    .filter((color) => color !== null);
  return {
    look,
    defaultTemplateId: look && isValidId(document.defaultTemplateId) ? document.defaultTemplateId : null,
    textStyles: list(document.textStyles).filter(isTextStyle).slice(0, MAX_TEXT_STYLES),
    titleStyles: styles('title'),
    captionStyles: styles('caption'),
    projectTags: new Map(
      entriesOf(document.projectTags)
        .map(([id, tags]) => [id, tagsOf(tags)] as const)
        .filter(([, tags]) => tags.length > 0)
        .slice(0, MAX_TAGGED_PROJECTS),
    ),
    favoriteColors: [...new Set(colors)].slice(0, MAX_FAVORITE_COLORS),
    lastSpots: new Map(
      entriesOf(document.lastSpots)
        .filter((entry): entry is [string, LastSpot] => isLastSpot(entry[1]))
        .slice(-MAX_SPOTS),
    ),
  };
}

const entriesOf = (value: unknown) => Object.entries(asRecord(value) ?? {}).filter(([id]) => isValidId(id));

function tagsOf(value: unknown): string[] {
  const tags = Array.isArray(value) ? value.filter(isTag) : [];
  return [...new Set(tags)].slice(0, MAX_PROJECT_TAGS);
}
