/**
 * Stores what a photo video was made from, by its project's id, so that it can be opened again. Other files in the
 * folder are left alone.
 */
import { randomBytes } from 'node:crypto';
import { lstat, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { readPlainFile } from '#kit/read-plain-file.ts';
import { asRecord } from '#shared/record.ts';
import { discard } from './files.ts';
import type { RecipeRow } from './requests.ts';

const ID = '[A-Za-z0-9-]{1,80}';
const ID_PATTERN = new RegExp(`^${ID}$`);
const RECIPE_NAME = new RegExp(`^(${ID})\\.json$`);
const COVER_NAME = new RegExp(`^(${ID})\\.cover\\.jpg$`);
const TEMP_NAME = new RegExp(`^\\.${ID}\\.json\\.tmp-[0-9a-f]+$`);
const RECIPE_MAX_BYTES = 1024 * 1024;
const COVER_MAX_BYTES = 256 * 1024;
const LIST_LIMIT = 5;
/** Recipes younger than this are never removed, because the list of projects may be incomplete for a moment. */
const SWEEP_AGE_MS = 7 * 24 * 60 * 60_000;

const isId = (id: unknown): id is string => typeof id === 'string' && ID_PATTERN.test(id);

/**
 * Reads the only fields of a recipe that the core needs. `photo` is the picked path of its first photo. Throws for
 * invalid JSON.
 */
function headOf(text: string): { templateId: string | null; photo: unknown } {
  const { templateId, content } = asRecord(JSON.parse(text)) ?? {};
  const media = asRecord(content)?.media;
  if (!Array.isArray(media)) return { templateId: null, photo: null };
  return {
    templateId: (typeof templateId === 'string' && templateId) || null,
    photo: media.find((cell) => cell?.kind === 'photo' && typeof cell.id === 'string')?.id,
  };
}

export function createRecipeStore(dir: string) {
  const recipePath = (id: string) => join(dir, `${id}.json`);
  const coverPath = (id: string) => join(dir, `${id}.cover.jpg`);
  const names = () => readdir(dir).catch(() => []);
  const changedAt = (path: string) =>
    lstat(path).then(
      ({ mtime }) => mtime,
      () => null,
    );
  const write = (id: string, path: string, content: string | Buffer) =>
    replaceFile(path, content, {
      temporaryPath: join(dir, `.${id}.json.tmp-${randomBytes(6).toString('hex')}`),
    });

  async function saveCover(id: string, from: string): Promise<void> {
    const jpeg = await readPlainFile(from, COVER_MAX_BYTES);
    await (typeof jpeg === 'string' ? discard(coverPath(id)) : write(id, coverPath(id), jpeg));
  }

  /** Returns the cover as a data address, because the page may not load files from this folder. */
  async function coverData(id: string): Promise<string | null> {
    const jpeg = await readPlainFile(coverPath(id), COVER_MAX_BYTES);
    return typeof jpeg === 'string' ? null : `data:image/jpeg;base64,${jpeg.toString('base64')}`;
  }

  async function load(id: unknown): Promise<string | null> {
    const bytes = isId(id) ? await readPlainFile(recipePath(id), RECIPE_MAX_BYTES) : 'failed';
    return typeof bytes === 'string' ? null : bytes.toString();
  }

  return {
    load,

    /** `thumbOf` returns the small copy of a photo for the cover. When there is none, the earlier cover stays. */
    async save(id: unknown, text: unknown, thumbOf: (photo: unknown) => string | undefined): Promise<void> {
      if (!isId(id)) throw new Error('레시피 이름이 맞지 않아요');
      if (typeof text !== 'string' || Buffer.byteLength(text) > RECIPE_MAX_BYTES)
        throw new Error('레시피 글이 맞지 않아요');
      const thumb = thumbOf(headOf(text).photo);
      await mkdir(dir, { recursive: true });
      await write(id, recipePath(id), text);
      if (thumb) await saveCover(id, thumb).catch(() => {});
    },

    /** Returns the newest first. */
    async list(): Promise<RecipeRow[]> {
      const ids = (await names()).flatMap((name) => RECIPE_NAME.exec(name)?.[1] ?? []).sort();
      const dated = await Promise.all(ids.map(async (id) => ({ id, at: await changedAt(recipePath(id)) })));
      const rows: RecipeRow[] = [];
      for (const { id, at } of dated.sort((one, other) => Number(other.at) - Number(one.at))) {
        const head = await load(id)
          .then((text) => headOf(text ?? ''))
          .catch(() => null);
        if (!at || !head?.templateId) continue;
        rows.push({
          projectId: id,
          templateId: head.templateId,
          savedAt: at.toISOString(),
          cover: await coverData(id),
        });
        if (rows.length === LIST_LIMIT) break;
      }
      return rows;
    },

    /** Removes recipes without a project, and leftovers of interrupted writes. */
    async sweep(liveProjectIds: readonly string[]): Promise<void> {
      for (const name of await names()) {
        const owner = (RECIPE_NAME.exec(name) ?? COVER_NAME.exec(name))?.[1];
        if (owner ? liveProjectIds.includes(owner) : !TEMP_NAME.test(name)) continue;
        const at = await changedAt(join(dir, name));
        if (at && Date.now() - at.getTime() > SWEEP_AGE_MS) await rm(join(dir, name)).catch(() => {});
      }
    },
  };
}
