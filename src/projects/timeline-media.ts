/*
 * Prepares the thumbnails and waveform of a project's video and answers with their addresses and
 * data. A request is checked first, then waits for the lock on heavy media work, and only then
 * runs ffmpeg, while progress is pushed to the windows. A set of project ids, shared by all
 * requests to one handler, admits one run per project. The project can be deleted at any moment,
 * so its document is looked up before, during and after the work.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Answer, Handler } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { PushToWindows } from '#bridge/push.ts';
import type { HeavyLock } from '#kit/heavy-lock.ts';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { prepareTimeline, type TimelineProgress } from '#media/timeline/media-timeline.ts';
import { type TimelineRange, validTimelineRanges } from '#media/timeline/timeline-ranges.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { textOf } from '#shared/record.ts';
import { projectFile, timelineDir } from './project-id.ts';
import type { ProjectStore } from './project-store.ts';
import type { VideoFiles } from './sources/video-file.ts';

type Channel = 'qx:shorts:media:prepare-timeline';

interface TimelineMediaServices {
  projectsDir: string;
  projects: Pick<ProjectStore, 'dropIfGone'>;
  isTimelineSourceAllowed: VideoFiles['isTimelineSourceAllowed'];
  withHeavyMediaLock: HeavyLock['withHeavyLock'];
  probe: Pick<MediaProbe, 'sourceMediaInfo' | 'placeSourceAspect' | 'pictureEnd' | 'sourceColours'>;
  resolveMediaBinary: ResolveMediaBinary;
  push: PushToWindows;
}

/** Answers the page's requests for a project's thumbnails and waveform. */
export function createTimelineMedia(services: TimelineMediaServices): Handler<Channel> {
  const { projectsDir, projects, probe, resolveMediaBinary } = services;
  // Ids stay here while they wait for the lock, too, so a second request is refused at once
  // instead of queueing.
  const running = new Set<string>();

  // Must run while the lock is held and the id is in `running`. Errors are left to the caller,
  // which turns them into an answer.
  async function prepare(
    projectId: string,
    request: { videoPath: string; fingerprint: string; ranges?: TimelineRange[] },
  ): Promise<Answer<Channel>> {
    const outDir = timelineDir(projectsDir, projectId);
    const { videoPath } = request;
    const timeline = await prepareTimeline({
      ...request,
      outDir,
      async probe() {
        const info = await probe.sourceMediaInfo(videoPath);
        return {
          durationSeconds: info?.durationSeconds ?? null,
          aspect: await probe.placeSourceAspect(videoPath),
        };
      },
      pictureEnd: () => probe.pictureEnd(videoPath),
      sourceColours: () => probe.sourceColours(videoPath),
      // Reads the whole source, while the stage waits for single pictures of it.
      runFfmpeg: (args, listeners) =>
        runProcess(resolveMediaBinary('ffmpeg'), args, { ...listeners, givesWay: true }),
      // Unlike the run above, this one returns what ffmpeg writes to its output, and it doesn't
      // ask to give way.
      spawnFfmpeg: (args, listeners) => captureProcessOutput(resolveMediaBinary('ffmpeg'), args, listeners),
      onProgress: wholePercents((progress) =>
        services.push('qx:shorts:media:state', { projectId, ...progress }),
      ),
      // Lets the preparation find out that the project's document has disappeared since the run
      // began.
      stillWanted: () => existsSync(projectFile(projectsDir, projectId)),
    });
    return {
      ok: true,
      timeline,
      urls: { sprites: timeline.sprites.map(({ file }) => createMediaProtocolUrl(join(outDir, file))) },
      // The waveform's data is sent directly, because media addresses only serve pictures, videos and sounds.
      waveform: JSON.parse(await readFile(join(outDir, timeline.waveformFile), 'utf8')),
    };
  }

  // The id is checked before the source, because `isTimelineSourceAllowed` builds a file path from
  // it. A missing payload counts as an empty one and ends as "invalid-id".
  return async (_event, payload) => {
    const { projectId, videoPath, fingerprint, ranges } = payload ?? {};
    if (!isValidId(projectId)) return failed('invalid-id');
    if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
    if (ranges !== undefined && !validTimelineRanges(ranges)) return failed('invalid-range');
    if (!(await services.isTimelineSourceAllowed(projectId, videoPath))) return failed('invalid-path');
    // Two runs at once would write the same files.
    if (running.has(projectId)) return failed('busy');

    // Nothing is awaited between the look into the set and this line, so two requests can't both
    // get past it.
    running.add(projectId);
    const isGone = () => !existsSync(projectFile(projectsDir, projectId));
    try {
      // The `await` matters: without it, `finally` would release the id while the work was still
      // waiting or running, and `catch` would miss its errors.
      return await services.withHeavyMediaLock(() =>
        isGone()
          ? failed('not-found')
          : prepare(projectId, {
              videoPath,
              fingerprint: textOf(fingerprint),
              ...(ranges && { ranges }),
            }),
      );
    } catch (error) {
      // Deleting a project can make a running preparation fail, so the deletion is reported rather
      // than the error that it caused.
      if (isGone()) return failed('not-found');
      return { ...failed('failed'), detail: error instanceof Error ? error.message : String(error) };
    } finally {
      // Runs after refusals under the lock and after errors as well, or the project would stay
      // "busy". The clean-up below isn't awaited, so it neither delays nor changes the answer.
      running.delete(projectId);
      // If the project was deleted in the meantime, the new files are deleted, too.
      if (isGone()) void projects.dropIfGone(projectId).catch(() => {});
    }
  };
}

/** Reports progress only when the whole percentage changes, because sound is read in thousands of pieces. */
function wholePercents(report: (progress: TimelineProgress) => void) {
  let last = '';
  return (progress: TimelineProgress) => {
    // The phase is part of the comparison, so a new phase is reported even at an equal percentage.
    // Within one phase, 12.6 and 13.4 both give 13, and just the first is passed on.
    const step = `${progress.phase} ${Math.round(progress.progress)}`;
    if (step !== last) report(progress);
    last = step;
  };
}
