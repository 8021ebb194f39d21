import { createKeepStore } from '#projects/keep-store.ts';
import { registerKeepChannels, registerProjectChannels } from '#projects/project-channels.ts';
import { createProjectRemoval } from '#projects/project-removal.ts';
import { createProjectStore } from '#projects/project-store.ts';
import { registerSourceChannels } from '#projects/sources/source-channels.ts';
import { createSourceLibrary } from '#projects/sources/source-library.ts';
import { sweepSideCopies } from '#projects/sources/source-place.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Manages the user's projects, the videos that they use, and settings shared by all projects. */
export function buildProjects(core: Core): Concern {
  const { os, slots, folders, inUserData, jobBoard, mediaProbe, soundMeasures, mendBuiltInPaths } = core;
  const projectsDir = folders.getProjectsRootDir();
  const sourceMediaDir = folders.getSourceMediaDir();

  const projects = createProjectStore({
    rootDir: projectsDir,
    trash: os.trash,
    mendBuiltInPaths,
    sourceMediaDir,
    async shownSizeOf(videoPath) {
      const { width, height } = (await mediaProbe.sourceMediaInfo(videoPath)) ?? {};
      return width && height ? { width, height } : null;
    },
  });
  const keep = createKeepStore(inUserData('keep.json'), mendBuiltInPaths);
  const library = createSourceLibrary({
    sourceMediaDir,
    userDataDir: inUserData(),
    projectsDir,
    refFiles: [inUserData('keep.json'), inUserData('templates.json')],
    shortsTempRoot: folders.shortsTempRoot,
    resolveMediaBinary: core.resolveMediaBinary,
    sourceMediaInfo: mediaProbe.sourceMediaInfo,
    async onTaken({ filePath }) {
      const info = await mediaProbe.sourceMediaInfo(filePath);
      if (!info?.hasAudio) return;
      await soundMeasures.ensureSilenceMap(filePath, info.durationSeconds, { queued: true });
      await soundMeasures.ensureAudioLevels(filePath);
    },
  });
  slots.projectStore = projects;
  slots.keepStore = keep;
  slots.sourceLibrary = library;

  const removeProject = createProjectRemoval({
    projectsDir,
    store: projects,
    sources: library.sources,
    followers: [
      ({ id }) => slots.transcribeJobs.cancel(id),
      ({ id }) => slots.heldStore.dropAll(id),
      ({ id }) => core.removedProjectIds.add(id),
      ({ id }) => {
        for (const row of jobBoard.snapshot()) if (row.projectId === id) jobBoard.seen(row.id);
      },
      ({ id }) => keep.forgetProjectTags(id),
      ({ id }) => keep.forgetSpot(id),
      (removed) => Promise.allSettled([...core.removalFollowers].map(async (follow) => follow(removed))),
    ],
  });

  return {
    register(frame) {
      registerProjectChannels(frame, {
        projectsDir,
        projects,
        removeProject,
        writes: core.libraryWrites,
        onCreated: () => core.capture('project_created'),
      });
      registerKeepChannels(frame, { keep, writes: core.libraryWrites });
      registerSourceChannels(frame, {
        ...library,
        os,
        writes: core.libraryWrites,
        downloadStops: core.downloadStops,
        probe: mediaProbe,
        intake: () => slots.fileIntake,
      });
    },
    start() {
      void sweepSideCopies(sourceMediaDir).then((removed) => {
        if (removed > 0) core.log('source-sweep', `removed ${removed}`);
      });
    },
    stop: library.stop,
    idle: projects.idle,
  };
}
