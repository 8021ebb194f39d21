/**
 * Handles the page's requests for dramas. Nothing here is logged, because the requests contain the words of a sermon.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { countDown } from '#kit/count-down.ts';
import { isFile } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf, textOf } from '#shared/record.ts';
import { safe } from '../hub/channel-handlers.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { buildDrama } from './assembly/build-drama.ts';
import { keptSound, soundOf } from './assembly/episode-sound.ts';
import { DRAMA_FOLDER, type DramaProgress } from './drama-types.ts';
import { pickBodyOf } from './page-fields.ts';
import { pickStories } from './pick-stories.ts';
import type { ShownEpisode } from './requests.ts';
import { createDramaRunner } from './run/drama-runner.ts';
import { stopReasonOf } from './run/episode-work.ts';
import type { EpisodeSummary } from './run/summaries.ts';

type Fields = Record<string, unknown>;

const runIdOf = ({ runId }: Fields) => String(runId ?? '');
const episodeOf = (request: Fields) => [runIdOf(request), Number(request.item) || 0] as const;

const failureOf = (error: unknown) => failed(stopReasonOf(error));

function bindRunner(deps: ChurchDeps, onProgress: (event: DramaProgress) => void) {
  return createDramaRunner({
    dir: join(deps.userDataDir, DRAMA_FOLDER),
    client: () => deps.aiParts()?.client ?? null,
    account: deps.account,
    build: ({ item, dir, scenes, onProgress }) =>
      deps.heavyLock(async () =>
        buildDrama({
          ...(await soundOf(item, dir, deps.runFfmpeg)),
          scenes,
          seconds: item.segment.seconds,
          midEnd: item.midEnd,
          outPath: join(dir, `drama-${Date.now()}.mp4`),
          fontPath: deps.fontPath(),
          ffmpegPath: deps.ffmpegPath(),
          run: deps.runFfmpeg,
          sourceColours: deps.sourceColours,
          onProgress,
        }),
      ),
    keepSound: async (item, dir) => (await keptSound(item, dir, deps.runFfmpeg)) !== null,
    async persist(path) {
      const { filePath } = await deps.persistMoved(path);
      // This entry makes every export from the episode carry the AI label.
      await deps.aiParts()?.made.put(filePath, { kind: 'video', at: new Date().toISOString() });
      return filePath;
    },
    windowSeen: deps.windowSeen,
    countDown,
    notify: deps.notifyIfAway,
    onProgress,
    makeId: randomUUID,
    now: Date.now,
  });
}

export const registerDramaIpc: ChurchStep = ({ deps }) => {
  const { registerHandle: handle } = deps;
  const urlOf = (path: string | null) => (path ? deps.mediaUrl(path) : null);
  /** The window that started the latest work receives the updates of all runs. */
  let target: AskerEvent | null = null;
  const runner = bindRunner(deps, (event) => {
    const shown = 'video' in event ? { ...event, videoUrl: urlOf(event.video) } : event;
    if (target) pushToAsker(target, 'church:drama-progress', shown);
  });
  deps.busyTests.set(runner.isDriving, 'late');
  deps.sourceUsers.set('drama', runner.usedSources);
  deps.onProjectRemoved(runner.projectRemoved);

  const shownEpisode = async ({
    sceneFiles,
    clipFiles,
    cast,
    ...episode
  }: EpisodeSummary): Promise<ShownEpisode> => ({
    ...episode,
    videoUrl: episode.video && (await isFile(episode.video)) ? urlOf(episode.video) : null,
    cast: cast.map(({ name, file }) => ({ name, url: urlOf(file) })),
    scenes: sceneFiles.map(urlOf),
    clips: clipFiles.map(urlOf),
  });

  async function pick(request: Fields) {
    const client = deps.aiParts()?.client;
    const body = pickBodyOf(request);
    if (!client || !body) return failed(client ? 'invalid' : 'off');
    return pickStories(client, body);
  }

  async function start(request: Fields, event: AskerEvent) {
    if (!deps.aiParts()) return failed('off');
    const items = listOf(request.items);
    for (const item of items) {
      const { projectId, source } = asRecord(item) ?? {};
      const isNamed = isValidId(projectId) && typeof source === 'string' && source !== '';
      if (!isNamed || !(await deps.sourceAllowed(projectId, source))) return failed('source');
    }
    target = event;
    return runner.start(items);
  }

  async function runs(_request: Fields, event: AskerEvent) {
    target ??= event;
    const listed = await runner.list();
    const shown = listed.map(async (run) => ({
      ...run,
      items: await Promise.all(run.items.map(shownEpisode)),
    }));
    return { ok: true as const, runs: await Promise.all(shown) };
  }

  async function stop(request: Fields) {
    await runner.stop(runIdOf(request));
    return { ok: true as const };
  }

  async function resume(request: Fields, event: AskerEvent) {
    target = event;
    return runner.resume(runIdOf(request));
  }

  async function redraw(request: Fields, event: AskerEvent) {
    const { what, index, note } = request;
    target = event;
    const answer = await runner.redraw(...episodeOf(request), what, index, textOf(note));
    return answer.ok ? { ...answer, url: urlOf(answer.file), videoUrl: urlOf(answer.video) } : answer;
  }

  async function rebuild(request: Fields, event: AskerEvent) {
    target = event;
    const { scene } = request;
    const answer = await runner.rebuild(...episodeOf(request), typeof scene === 'number' ? scene : undefined);
    return answer.ok ? { ok: true as const, videoUrl: urlOf(answer.video) } : answer;
  }

  async function material(request: Fields) {
    const found = await runner.material(...episodeOf(request));
    return found
      ? { ok: true as const, material: { ...found, videoUrl: urlOf(found.video) } }
      : { ok: false as const };
  }

  const castOk = async (request: Fields) => ({
    ok: request.isAsked === true ? runner.lookOn(...episodeOf(request)) : runner.castOk(runIdOf(request)),
  });
  const made = (request: Fields) =>
    runner.made(...episodeOf(request), request.projectId, textOf(request.video));

  handle('church:drama-pick', safe(pick));
  handle('church:drama-start', safe(start, failureOf));
  handle('church:drama-runs', safe(runs, failureOf));
  handle('church:drama-cast-ok', safe(castOk, failureOf));
  handle('church:drama-stop', safe(stop, failureOf));
  handle('church:drama-resume', safe(resume, failureOf));
  handle('church:drama-redraw', safe(redraw, failureOf));
  handle('church:drama-rebuild', safe(rebuild, failureOf));
  handle('church:drama-material', safe(material, failureOf));
  handle('church:drama-made', safe(made, failureOf));
  handle('church:drama-open', () => ({ ok: false }));
  handle('church:drama-drop', () => ({ ok: false }));

  void runner.fetchClips();
  return { cancel: runner.stopAll, idle: runner.idle };
};
