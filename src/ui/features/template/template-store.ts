import { useEffect } from 'react';
import type { KeptLook } from '#projects/keep-rules.ts';
import { numberedName } from '#shared/numbered-name.ts';
import { cleanTemplateName, MAX_TEMPLATE_NAME, MAX_TEMPLATES } from '#shared/project/looks/template-check.ts';
import { only, type Template, templateFromDesign } from '#shared/project/looks/templates.ts';
import { type Design, newId } from '#shared/project/project-types.ts';
import type { SaveAnswer } from '#templates/requests.ts';
import { KEEP_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { keepableLook } from '#ui/features/kept-look/kept-look.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { MENU, MINE, SAVE } from './ko-templates.ts';

interface TemplatesState {
  /** Ordered by last use; null until they are loaded. */
  mine: readonly Template[] | null;
  fault: 'corrupt' | 'unreadable' | null;
  keptLook: KeptLook | null;
  defaultId: string | null;
  isSaving: boolean;
}

export const templates = createStore<TemplatesState>({
  mine: null,
  fault: null,
  keptLook: null,
  defaultId: null,
  isSaving: false,
});

const shorts = () => qxDesktop!.shorts;
const orNull = <Answer>(call: Promise<Answer>) => call.catch(() => null);
export const sayFailure = (text: string) => editor.say(text, { tone: 'fail' });

let latestRead = 0;

/** Visible cards keep their order, and new ones come first, so that cards don't move under the pointer. */
function inShownOrder(list: Template[]): Template[] {
  const places = new Map(templates.get().mine?.map(({ id }, place) => [id, place]));
  return list.sort((one, other) => (places.get(one.id) ?? -1) - (places.get(other.id) ?? -1));
}

/** If the list can't be read, the last known one stays. */
async function readTemplates(order: (list: Template[]) => Template[]): Promise<readonly Template[]> {
  const read = ++latestRead;
  const [listed, kept] = await Promise.all([orNull(shorts().templates.list()), orNull(shorts().keep.get())]);
  const fault = listed?.ok ? null : listed?.reason === 'corrupt' ? 'corrupt' : 'unreadable';
  const lastSeen = (fault === 'unreadable' && templates.get().mine) || [];
  const mine = listed?.ok ? order(listed.templates.toReversed()) : lastSeen;
  if (read !== latestRead) return mine;
  templates.set({ mine, fault });
  if (kept?.ok) templates.set({ keptLook: kept.look, defaultId: kept.defaultTemplateId });
  return mine;
}

export const reloadTemplates = () => readTemplates(inShownOrder);

export function useTemplates(): TemplatesState {
  useEffect(() => void readTemplates((byUse) => byUse), []);
  return useStore(templates, (state) => state);
}

export const whyNoRoom = (mine: TemplatesState['mine']) =>
  (mine?.length ?? 0) >= MAX_TEMPLATES ? SAVE.full : null;

export function uniqueName(typed: string, others: readonly Template[]): string {
  const wanted = cleanTemplateName(typed) || MINE.title;
  return numberedName(wanted, others, cleanTemplateName(wanted, MAX_TEMPLATE_NAME - 4));
}

const REFUSALS: Record<string, string> = {
  limit: SAVE.full,
  'not-found': SAVE.gone,
  unreadable: MINE.unreadable,
};

/** Returns whether the change was saved. `after` may return another message, for a failure of its own. */
async function write(call: Promise<SaveAnswer>, done: string, after?: () => Promise<string | null>) {
  let failure: string | null | undefined;
  let isWritten = false;
  try {
    const answer = await call;
    isWritten = answer.ok;
    if (answer.ok) failure = await after?.();
    else failure = answer.key ? SAVE.wrongField(answer.key) : (REFUSALS[answer.reason ?? ''] ?? SAVE.failed);
  } catch (error) {
    failure = errorText(error) ?? SAVE.failed;
  }
  await reloadTemplates();
  if (failure) sayFailure(failure);
  else editor.say(done);
  return isWritten;
}

async function keepAsDefault(template: Template | null): Promise<boolean> {
  const look = template && keepableLook(template.design);
  return (
    (await orNull(shorts().keep.setLook({ look, defaultTemplateId: template?.id ?? null })))?.ok === true
  );
}

const save = (template: Template, done: string, asDefault = false) =>
  write(shorts().templates.save(template), done, async () =>
    !asDefault || (await keepAsDefault(template)) ? null : SAVE.savedOnly,
  );

/** The template stays on this computer, so it may refer to files of the library. */
export const ownDesignOf = (design: Design) =>
  templateFromDesign(design, { id: '', name: '' }, { keepAssets: true }).design;

/** Returns the new template's id; null when it wasn't saved. */
export async function saveDesignAsTemplate(
  design: Design,
  typed = '',
  asDefault = false,
): Promise<string | null> {
  if (templates.get().isSaving) return null;
  templates.set({ isSaving: true });
  const mine = await reloadTemplates();
  const template = {
    id: newId(),
    name: uniqueName(typed, mine),
    builtIn: false,
    design: ownDesignOf(design),
  };
  const why = whyNoRoom(mine);
  if (why) sayFailure(why);
  const isSaved = !why && (await save(template, SAVE.saved(template.name), asDefault));
  templates.set({ isSaving: false });
  return isSaved ? template.id : null;
}

const isDefault = ({ id }: Template) => templates.get().defaultId === id;

export const overwriteTemplate = (template: Template, design: Design) =>
  save({ ...template, design: ownDesignOf(design) }, MENU.overwritten(template.name), isDefault(template));

export async function toggleDefault(template: Template): Promise<void> {
  const next = isDefault(template) ? null : template;
  const isKept = await keepAsDefault(next);
  await reloadTemplates();
  if (isKept) editor.say(next ? MENU.madeDefault(next.name) : MENU.noDefault);
  else sayFailure(KEEP_TEXTS.failed);
}

export function duplicateTemplate(template: Template): Promise<boolean> {
  const name = uniqueName(MINE.copyOf(template.name), templates.get().mine ?? []);
  if (!template.builtIn)
    return write(shorts().templates.duplicate({ id: template.id, newId: newId(), name }), SAVE.saved(name));
  const copied = only(template, ['design', 'pinnedLayers', 'tag']);
  return save({ id: newId(), name, builtIn: false, ...copied }, SAVE.saved(name));
}

export async function renameTemplate({ id, name: before }: Template, typed: string): Promise<void> {
  const name = cleanTemplateName(typed);
  if (name && name !== before) await write(shorts().templates.rename({ id, name }), MENU.renamed);
}

/** New projects no longer begin with the look of a template that was removed. */
export function removeTemplate(template: Template): Promise<boolean> {
  const wasDefault = isDefault(template);
  return write(shorts().templates.remove({ id: template.id }), MENU.removed(template.name), async () =>
    !wasDefault || (await keepAsDefault(null)) ? null : KEEP_TEXTS.failed,
  );
}
