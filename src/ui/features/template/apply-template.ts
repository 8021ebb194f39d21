import { CAPTION_FONT_METRICS } from '#captions/caption-font-table.ts';
import { FONT_PRESET_ORDER } from '#media/shorts-font-presets.ts';
import { BUILT_IN_TEMPLATES, type Template } from '#shared/project/looks/templates.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { APPLY, LOST_NAMES, PART_NAMES, SAVE } from './ko-templates.ts';
import {
  lookOnly,
  type Present,
  partOf,
  type TemplatePart,
  wholeFor,
  withoutLost,
} from './template-parts.ts';
import { reloadTemplates, sayFailure } from './template-store.ts';

/** Ids of the templates that apply everything they contain. Others apply only their look. */
export const directions = createStore({ whole: [] as readonly string[] });

export function toggleDirection(id: string): void {
  const { whole } = directions.get();
  directions.set({ whole: whole.includes(id) ? whole.filter((other) => other !== id) : [...whole, id] });
}

export async function readPresent(): Promise<Present> {
  const { assets, backgrounds, stickers, fonts, listBgmTracks } = qxDesktop!.shorts;
  const setOf = (names: Promise<string[]>) =>
    names.then(
      (all) => new Set(all),
      () => null,
    );
  const builtInFonts = [...FONT_PRESET_ORDER, ...CAPTION_FONT_METRICS.keys()];
  const [paths, families, tracks] = await Promise.all([
    setOf(
      Promise.all([assets.listAll(), backgrounds.list(), stickers.list(), qxDesktop!.church?.assets()]).then(
        ([own, grounds, small, church]) =>
          [...own, ...grounds.backgrounds, ...small.stickers, ...small.emoji, ...(church?.marks ?? [])].map(
            ({ path }) => path,
          ),
      ),
    ),
    setOf(fonts.list().then((own) => [...builtInFonts, ...own.flatMap(({ family }) => family ?? [])])),
    setOf(listBgmTracks().then((all) => all.map(({ id }) => id))),
  ]);
  return { paths, fonts: families, tracks };
}

/** The message belongs to one undo step, so the next edit removes it. */
function sayUntilEdited(text: string): void {
  editor.say(text, { undo: true });
  const { notice, project } = editor.get();
  const end = editor.subscribe(() => {
    const now = editor.get();
    if (now.notice === notice && now.project === project) return;
    end();
    if (now.notice === notice) editor.hush();
  });
}

interface ApplyOptions {
  allClips?: boolean;
  part?: TemplatePart;
}

function putOn(chosen: Template, present: Present | null, { allClips, part }: ApplyOptions): void {
  const { project, clip } = editor.get();
  const isWhole = directions.get().whole.includes(chosen.id);
  const directed = isWhole ? chosen : lookOnly(chosen);
  const wanted = part ? partOf(directed, part, {}) : directed;
  const { template, lost } = present ? withoutLost(wanted, present) : { template: wanted, lost: [] };
  const clips = allClips ? project.clips : [clip!];
  // All clips of a channel share its brand colour, even those in which it was never chosen.
  const brandColor = project.clips.find(({ design }) => design.brand?.color)?.design.brand?.color;
  const changed = editor.dispatchAll(
    clips.map(({ id, design }) => ({
      type: 'apply-template',
      clipId: id,
      template: part ? partOf(template, part, design) : isWhole ? wholeFor(template, design) : template,
      brandColor,
    })),
  );
  const where = clips.length > 1 ? APPLY.all(clips.length) : APPLY.one;
  const done = changed ? APPLY.done(where, template.name, part && PART_NAMES[part]) : APPLY.already;
  const text =
    lost.length > 0 ? `${done}. ${APPLY.lost(lost.map((what) => LOST_NAMES[what]).join(', '))}` : done;
  if (changed) sayUntilEdited(text);
  else editor.say(text);
}

/** One of the user's templates is read again first, because it may have been changed or deleted. */
export async function applyTemplateById(id: string, options: ApplyOptions = {}): Promise<void> {
  const clipId = editor.get().clip?.id;
  if (!clipId) return;
  const builtIn = BUILT_IN_TEMPLATES.find((template) => template.id === id);
  if (builtIn) return putOn(builtIn, null, options);
  const [mine, present] = await Promise.all([reloadTemplates(), readPresent()]);
  if (editor.get().clip?.id !== clipId) return;
  const template = mine.find((each) => each.id === id);
  if (!template) return sayFailure(SAVE.gone);
  putOn(template, present, options);
  await qxDesktop!.shorts.templates.touch({ id }).catch(() => {});
}
