/**
 * Keeps what the user has collected and had written for a video, until the video is made. Beside it stand the user's
 * files that it names, since the page may only name files that were picked.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { sweepKilledCopies } from '#kit/atomic-file.ts';
import { fileExists } from '#kit/file-facts.ts';
import { createJournal } from '#kit/journal.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { revised, UNKNOWN_BASE, type Version } from '#shared/changes.ts';
import { asRecord, isText, listOf } from '#shared/record.ts';
import { isFlowFile, scratchFlowOf } from '#shared/scratch/ids.ts';
import { allPicked, type PickedPaths } from '../intake/picked-paths.ts';
import { writeFailure } from '../run/materials/place.ts';
import { loadRun, runPathOf } from '../run/record/run-file.ts';

type Fields = Record<string, unknown>;

/** This user's page, and those of others who have signed in. */
const pagesIn = (page: Fields) => [page, ...listOf(page.left).map((each) => asRecord(each) ?? {})];

/** The photos or videos in the material on the page and in that of its scripts, also of those on their way, as paths. */
function pathsIn(page: Fields, kind: 'photos' | 'videos'): unknown[] {
  const holders = pagesIn(page).flatMap((each) => [
    each,
    each.script,
    ...listOf(each.earlierScripts),
    ...listOf(each.lostPlans),
  ]);
  const inputs = holders.map((holder) => asRecord(asRecord(holder)?.input));
  const files = inputs.flatMap((input) => listOf(input?.[kind]).map(asRecord));
  return files.flatMap((file) => [file, ...listOf(file?.slices).map(asRecord)]).map((file) => file?.path);
}

/**
 * What was made for the page's scripts, by their flow: pictures and voices that were made ahead, and the record of a film.
 * Without that, whoever comes back to a script after weeks would pay for its film again.
 */
const madeIn = (page: Fields): [flow: string, file: string][] =>
  pagesIn(page)
    .flatMap(({ script, earlierScripts }) => [script, ...listOf(earlierScripts)])
    .flatMap((script) => {
      const { settings, planned } = asRecord(script) ?? {};
      const flow = scratchFlowOf(asRecord(settings)?.flow);
      const { previews, voices } = asRecord(planned) ?? {};
      const files = [...listOf(previews), ...listOf(voices)].map((made) => asRecord(made)?.file);
      return flow ? ['run.json', ...files.filter(isFlowFile)].map((file) => [flow, file]) : [];
    });

/** The paths that were picked, also of files on a drive that isn't connected now. */
const pickedAmong = async (picked: ReadonlySet<string>, paths: readonly unknown[]) => [
  ...new Set([
    ...(await allPicked(picked, paths)),
    ...paths.filter(isText).filter((path) => picked.has(path)),
  ]),
];

const firstFlowOf = (film: unknown) =>
  ['made', 'take', 'first', 'run', 'flow'].reduce<unknown>((part, field) => asRecord(part)?.[field], film);

export type KeptPage = ReturnType<typeof createKeptPage>;

export function createKeptPage(root: string, { scratchPickedPhotos, scratchPickedVideos }: PickedPaths) {
  const journal = createJournal(join(root, 'page.json'));
  const inTurn = createSerialQueue();
  let held: Version | null = null;
  let written: Version | null = null;

  async function write(version: Version): Promise<void> {
    const page = asRecord(version.value) ?? {};
    const photos = await pickedAmong(scratchPickedPhotos, pathsIn(page, 'photos'));
    const videos = await pickedAmong(scratchPickedVideos, pathsIn(page, 'videos'));
    await mkdir(root, { recursive: true });
    await journal.write({ version: 1, page, photos, videos });
    written = version;
  }

  async function read() {
    await sweepKilledCopies(root);
    const kept = await journal.read();
    const [photos, videos] = [kept?.photos, kept?.videos].map((paths) => listOf(paths).filter(isText));
    return { page: kept?.version === 1 ? asRecord(kept.page) : null, photos: photos!, videos: videos! };
  }

  async function hasRun(flow: unknown): Promise<boolean> {
    const id = scratchFlowOf(flow);
    return id !== null && fileExists(runPathOf(join(root, id)));
  }

  async function statusOf(flow: unknown) {
    const id = scratchFlowOf(flow);
    return id === null ? undefined : (await loadRun(join(root, id)))?.status;
  }

  const flowOfScript = (script: unknown) => asRecord(asRecord(script)?.settings)?.flow;
  /** The film may have been finished without the page. Its record takes no corrections any more. */
  async function withFilm(script: unknown): Promise<unknown> {
    const isMade = (await statusOf(flowOfScript(script))) === 'done';
    return isMade ? { ...asRecord(script), isMade } : script;
  }

  async function unmade(page: Fields): Promise<Fields> {
    // The pictures for a film's other versions lie with the run of its first one, which is removed some time after its project.
    const kept = await Promise.all(
      listOf(page.films).map(async (film) => ((await hasRun(firstFlowOf(film))) ? [film] : [])),
    );
    const films = kept.flat();
    const scripts = listOf(page.earlierScripts).filter(asRecord);
    // The user is correcting the script of a film that is stopped or finished.
    const flow = flowOfScript(page.script);
    const isTakenBack = asRecord(page.script)?.isMade === true || (await statusOf(flow)) === 'paused';
    // Once its film is begun, a script lies behind the others. Whoever wants to correct it takes it back.
    const isBegun = !isTakenBack && (await hasRun(flow));
    const earlierScripts = await Promise.all([...scripts, ...(isBegun ? [page.script] : [])].map(withFilm));
    // Until the film is there, its user may still want to change what he has typed.
    if ((await statusOf(page.flow)) === 'done')
      return {
        user: page.user,
        lostPlans: listOf(page.lostPlans),
        earlierScripts,
        films,
        emptied: listOf(page.emptied),
      };
    return { ...page, script: isBegun ? null : await withFilm(page.script), earlierScripts, films };
  }

  return {
    /** Answers once this or a newer version is on the disk. */
    async keep(revision: unknown): Promise<OkAnswer> {
      const version = revised(held, revision);
      if (!version) return failed(UNKNOWN_BASE);
      held = version;
      return inTurn(async () => {
        const newest = held!;
        if (newest !== written) await write(newest);
        return { ok: true as const };
      }).catch(writeFailure);
    },

    /**
     * Returns what was kept, and accepts the user's files in it again. Rejects when it can't be read, since an empty page
     * would then be written over it.
     */
    async load(): Promise<Fields | null> {
      const { page, photos, videos } = await inTurn(read);
      for (const path of photos) scratchPickedPhotos.add(path);
      for (const path of videos) scratchPickedVideos.add(path);
      if (!page) return null;
      const left = await Promise.all(listOf(page.left).map((each) => unmade(asRecord(each) ?? {})));
      return { ...(await unmade(page)), left };
    },

    /** The files that the page still needs. Rejects when that can't be told. */
    files: async (): Promise<string[]> => {
      const { page, photos, videos } = await inTurn(read);
      return [...photos, ...videos, ...madeIn(page ?? {}).map((made) => join(root, ...made))];
    },

    idle: () => inTurn(() => {}),
  };
}
