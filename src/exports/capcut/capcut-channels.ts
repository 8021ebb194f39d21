import { readFile } from 'node:fs/promises';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { replaceFile } from '#kit/atomic-file.ts';
import type { Os } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import { readPayloadIn } from '#shared/render/read-payload.ts';
import { askOpenPath } from '../open-dialog.ts';
import { causeOf } from '../save-failure.ts';
import { sourceNameIn } from '../timelines/timeline.ts';
import { parseRecord } from './capcut-draft.ts';
import {
  type CapcutPlaces,
  draftsRootCandidates,
  findDraftsRoot,
  forcedDraftsRoot,
  listProjects,
  publicProject,
} from './capcut-projects.ts';
import { isCapcutRunning } from './capcut-store.ts';
import { type CapcutWayServices, exportCapcutDraft, exportCapcutVideo } from './capcut-ways.ts';

export interface CapcutServices extends CapcutWayServices {
  places: CapcutPlaces;
  /** The path of the file that stores the drafts folder chosen by the user. */
  capcutRootFile: string;
  os: Pick<Os, 'openDialog' | 'showItem'>;
  smokeOutputDir: string | null;
}

export function registerCapcutChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: CapcutServices,
): void {
  const { places, capcutRootFile, os } = services;
  const isSmokeRun = services.smokeOutputDir !== null;
  /** The files that these exports wrote in this run. They never include CapCut's own files. */
  const capcutShownPaths = new Set<string>();
  let capcutBusy = false;

  async function capcutCandidates(): Promise<string[]> {
    const root = parseRecord(await readFile(capcutRootFile, 'utf8').catch(() => ''))?.root;
    return draftsRootCandidates(places, typeof root === 'string' ? root : null);
  }

  async function pickRoot(): Promise<void> {
    const picked = await askOpenPath(os, { title: 'CapCut 폴더 고르기', folder: true });
    const root = picked && (await findDraftsRoot([picked]));
    if (root) await replaceFile(capcutRootFile, JSON.stringify({ root }));
  }

  handle('qx:shorts:capcut:projects', async (_event, request) => {
    if (request?.pick === true && !forcedDraftsRoot(places) && !isSmokeRun) await pickRoot().catch(() => {});
    const root = await findDraftsRoot(await capcutCandidates());
    const running = await isCapcutRunning(services.store);
    const all = root ? await listProjects(root) : [];
    const projects = all.map(publicProject).filter(({ empty }) => empty);
    const hint = all
      .map(({ reason }) => reason)
      .find((reason) => reason === 'encrypted' || reason === 'not-capcut');
    return { root, running, projects, ...(projects.length === 0 && hint && { hint }) };
  });

  handle('qx:shorts:export-capcut', async (event, request) => {
    const way = request?.way === 'video' ? 'video' : 'draft';
    if (!asRecord(request?.payload) || capcutBusy) return { ok: false, way, reason: 'failed' };
    capcutBusy = true;
    try {
      const payload = readPayloadIn(request);
      const answer =
        way === 'video'
          ? await exportCapcutVideo(services, event, payload, request?.scratchAi === true)
          : await exportCapcutDraft(services, payload, {
              candidates: await capcutCandidates(),
              folder: request?.folder,
              sourceName: sourceNameIn(request),
            });
      if (!answer.ok) return { ...answer, way };
      for (const path of [answer.way === 'video' && answer.videoPath, answer.captionsPath, answer.readmePath])
        if (path) capcutShownPaths.add(path);
      return answer;
    } catch (error) {
      console.warn('[export-capcut]', error instanceof Error ? error.message : error);
      return { ok: false, way, reason: 'failed', ...causeOf(error) };
    } finally {
      capcutBusy = false;
    }
  });

  handle('qx:shorts:capcut:show', (_event, path) => {
    if (typeof path !== 'string' || !capcutShownPaths.has(path)) return { opened: false };
    if (!isSmokeRun) os.showItem(path);
    return { opened: true, shellSkipped: isSmokeRun };
  });
}
