import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { rename } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { MendBuiltInPaths } from '#media/built-in-paths.ts';
import { writeJsonAtomic } from '#projects/write-json.ts';
import { jsonOf } from '#server/http-call.ts';
import { type FailedAnswer, failed, type OkAnswer } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import {
  designSubsetProblem,
  isTemplateName,
  isTemplateShape,
  MAX_TEMPLATES,
  withoutBadTag,
} from '#shared/project/looks/template-check.ts';
import { only, type Template } from '#shared/project/looks/templates.ts';
import { asRecord } from '#shared/record.ts';
import type { SaveAnswer } from '../requests.ts';

const COPIED_FIELDS = ['design', 'pinnedLayers', 'tag', 'source', 'elements', 'motions', 'timing'] as const;

/** Ids with this prefix belong to the templates that ship with the application. */
const isOwnId = (id: unknown): id is string => isValidId(id) && !id.startsWith('builtin-');

export type TemplatesStore = ReturnType<typeof createTemplatesStore>;

/**
 * Stores the user's templates, with the one used last at the end. Nothing is kept in memory. Arguments come unchecked
 * from the page. Changes reject when the disk refuses.
 */
export function createTemplatesStore(filePath: string, mendBuiltInPaths: MendBuiltInPaths = (json) => json) {
  const inTurn = createSerialQueue();

  async function list(): Promise<OkAnswer<{ templates: Template[] }>> {
    let text: string;
    try {
      text = await readFile(filePath, 'utf8');
    } catch (error) {
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
      return isMissing ? { ok: true, templates: [] } : failed('unreadable');
    }
    const { version, templates } = asRecord(jsonOf(mendBuiltInPaths(text))) ?? {};
    if (version !== 1 || !Array.isArray(templates)) return failed('corrupt');
    return { ok: true, templates: templates.map(withoutBadTag).filter(isTemplateShape) };
  }

  /** `next` returns the new list, the same list when nothing has to be written, or the reason for a refusal. */
  const change = (next: (templates: Template[]) => Template[] | FailedAnswer): Promise<OkAnswer> =>
    inTurn(async () => {
      const read = await list();
      if (!read.ok && read.reason === 'unreadable') return read;
      const before = read.ok ? read.templates : [];
      const templates = next(before);
      if (!Array.isArray(templates)) return templates;
      if (templates === before) return { ok: true };
      // A damaged file is the only copy of its content. If it can't be kept as a backup, nothing is written.
      if (!read.ok) await rename(filePath, `${filePath}.bak`);
      await mkdir(dirname(filePath), { recursive: true });
      await writeJsonAtomic(filePath, { version: 1, templates });
      return { ok: true };
    });

  return {
    list,

    /**
     * With `fetched`, one more template than usual is allowed, because reading a design takes a minute in which the
     * list may become full. One that is there already stays as the user has changed it.
     */
    async save(template: unknown, { fetched = false } = {}): Promise<SaveAnswer> {
      if (!isTemplateShape(template)) {
        const key = designSubsetProblem(asRecord(template)?.design);
        return key ? { ok: false, reason: 'invalid', key } : failed('invalid');
      }
      if (template.builtIn || !isOwnId(template.id)) return failed('invalid');
      return change((templates) => {
        const place = templates.findIndex(({ id }) => id === template.id);
        if (place >= 0) return fetched ? templates : templates.with(place, template);
        return templates.length < MAX_TEMPLATES + Number(fetched)
          ? [...templates, template]
          : failed('limit');
      });
    },

    async remove(id: unknown): Promise<OkAnswer> {
      if (!isOwnId(id)) return failed(isValidId(id) ? 'invalid' : 'invalid-id');
      return change((templates) => templates.filter((template) => template.id !== id));
    },

    async rename(id: unknown, name: unknown): Promise<OkAnswer> {
      if (!isOwnId(id) || !isTemplateName(name)) return failed('invalid');
      return change((templates) => {
        const place = templates.findIndex((template) => template.id === id);
        return place < 0 ? failed('not-found') : templates.with(place, { ...templates[place]!, name });
      });
    },

    async duplicate(id: unknown, newId: unknown, name: unknown): Promise<OkAnswer<{ template: Template }>> {
      if (!isOwnId(newId) || !isTemplateName(name)) return failed('invalid');
      let template!: Template;
      const answer = await change((templates) => {
        if (templates.some((each) => each.id === newId)) return failed('invalid');
        const original = templates.find((each) => each.id === id);
        if (!original) return failed('not-found');
        template = { id: newId, name, builtIn: false, ...only(original, COPIED_FIELDS) };
        return templates.length < MAX_TEMPLATES ? [...templates, template] : failed('limit');
      });
      return answer.ok ? { ok: true, template } : answer;
    },

    touch: (id: unknown) =>
      change((templates) => {
        const used = templates.find((template) => template.id === id);
        if (!used) return failed('not-found');
        return used === templates.at(-1) ? templates : [...templates.filter((each) => each !== used), used];
      }),
  };
}
