/*
 * Connects the page's requests to the stores that hold projects and shared settings. Each handler
 * unpacks the payload, calls one service and returns its answer, so most checks of the values
 * happen in the services. Creating, saving and copying a project, as well as storing a look, run
 * inside `usageWrite`, while the other settings go straight to the keep store. The project list
 * also reads each project's timeline folder to find a cover.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { LibraryWrites } from '#media/library-writes.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { fingerprintFile } from './fingerprint.ts';
import type { KeepStore } from './keep-store.ts';
import { timelineDir } from './project-id.ts';
import type { RemoveProject } from './project-removal.ts';
import type { ProjectStore } from './project-store.ts';
import type { ProjectRow } from './requests.ts';

interface ProjectServices {
  projectsDir: string;
  projects: ProjectStore;
  removeProject: RemoveProject;
  writes: LibraryWrites;
  /** Called for every new project, however it was made. */
  onCreated(): void;
}

type Registrar = Pick<RequestFrame, 'registerTrustedShortsHandle'>;

export function registerProjectChannels(
  { registerTrustedShortsHandle: handle }: Registrar,
  { projectsDir, projects, removeProject, writes, onCreated }: ProjectServices,
): void {
  const { usageWrite, noteAssetActivity } = writes;

  handle('qx:shorts:project:list', async () =>
    Promise.all(
      (await projects.list()).map(async (row) => {
        // A null cover adds no fields, so a project without thumbnails still gets its row.
        // `coverOf` catches its own errors, because a single rejection would make `Promise.all`
        // reject the whole list.
        return { ...row, ...(await coverOf(timelineDir(projectsDir, row.id))) };
      }),
    ),
  );
  handle('qx:shorts:project:create', async (_event, payload) => {
    const answer = await usageWrite(() => projects.create(payload ?? {}));
    // A refused or rejected creation must not count as a new project, so this runs only after an
    // ok answer.
    if (answer.ok) onCreated();
    return answer;
  });
  handle('qx:shorts:project:save', (_event, payload) => usageWrite(() => projects.save(payload ?? {})));
  handle('qx:shorts:project:save-revision', (_event, payload) =>
    usageWrite(() => projects.saveRevision(payload ?? {})),
  );
  handle('qx:shorts:project:load', (_event, payload) => {
    noteAssetActivity();
    return projects.load(payload ?? {});
  });
  handle('qx:shorts:project:remove', (_event, payload) => removeProject(payload ?? {}));
  handle('qx:shorts:project:copy-files', (_event, payload) =>
    usageWrite(() => projects.copyFiles(payload ?? {})),
  );
  handle('qx:shorts:project:fingerprint', async (_event, payload) =>
    typeof payload?.path === 'string'
      ? { fingerprint: await fingerprintFile(payload.path) }
      : failed('invalid-path'),
  );
}

/** The cover of a project. It is the first sheet of thumbnails, which begins with the video's first picture. */
async function coverOf(dir: string): Promise<Pick<ProjectRow, 'coverUrl' | 'coverAspect'> | null> {
  try {
    const timeline = asRecord(JSON.parse(await readFile(join(dir, 'timeline.json'), 'utf8')));
    const [first] = listOf(timeline?.sprites);
    const file = asRecord(first)?.file;
    if (typeof file !== 'string' || !file) return null;
    // A width of 90 and a height of 160 give 0.5625. If either is missing, the division gives NaN,
    // which becomes undefined, and the cover is shown without a known aspect.
    const coverAspect = Number(timeline?.thumbWidth) / Number(timeline?.thumbHeight) || undefined;
    return { coverUrl: createMediaProtocolUrl(join(dir, file)), coverAspect };
  } catch {
    // A missing or unparsable timeline.json simply means that there is no cover.
    return null;
  }
}

export function registerKeepChannels(
  { registerTrustedShortsHandle: handle }: Registrar,
  { keep, writes }: { keep: KeepStore; writes: Pick<LibraryWrites, 'usageWrite'> },
): void {
  // Reads the file without waiting for queued changes, unlike `get-spot`, so a change that is
  // still running may not be included.
  handle('qx:shorts:keep:get', () => keep.get());
  // `usageWrite` is needed only here, because looks are the only stored settings that can name library files.
  handle('qx:shorts:keep:set-look', (_event, payload) => {
    // Missing fields remove the look, but an invalid payload changes nothing.
    if (!asRecord(payload)) return failed('invalid');
    // A template id without a look is refused: `{ defaultTemplateId: 'a' }` arrives as null and
    // 'a', which `setLook` answers with "invalid".
    return writes.usageWrite(() => keep.setLook(payload?.look ?? null, payload?.defaultTemplateId ?? null));
  });
  handle('qx:shorts:keep:add-text-style', (_event, payload) => keep.addTextStyle(payload?.style));
  handle('qx:shorts:keep:remove-text-style', (_event, payload) => keep.removeTextStyle(payload?.id));
  handle('qx:shorts:keep:add-style', (_event, payload) => keep.addStyle(payload?.kind, payload?.style));
  handle('qx:shorts:keep:remove-style', (_event, payload) => keep.removeStyle(payload?.kind, payload?.id));
  handle('qx:shorts:keep:set-project-tags', (_event, payload) =>
    keep.setProjectTags(payload?.id, payload?.tags),
  );
  handle('qx:shorts:keep:add-favorite-color', (_event, payload) => keep.addFavoriteColor(payload?.color));
  handle('qx:shorts:keep:remove-favorite-color', (_event, payload) =>
    keep.removeFavoriteColor(payload?.color),
  );
  handle('qx:shorts:keep:get-spot', (_event, payload) => keep.getSpot(payload?.id));
  // The answer is a plain ok without the settings. It is also ok when nothing was written, because
  // the position is unchanged or the settings file is damaged.
  handle('qx:shorts:keep:set-spot', (_event, payload) => keep.setSpot(payload?.id, payload?.spot));
}
