import { totalmem } from 'node:os';
import { join } from 'node:path';
import { fingerprintFile } from '#projects/fingerprint.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { createAudioChunks } from '#transcribe/audio-chunks.ts';
import { createDictionaryStore } from '#transcribe/dictionary/dictionary-store.ts';
import { registerExtractChannels } from '#transcribe/extract-channels.ts';
import { createGeminiTranscriber } from '#transcribe/gemini-transcribe.ts';
import { adultOnlyCloud, transcribeReady } from '#transcribe/server/consent.ts';
import { registerTranscribeChannels } from '#transcribe/transcribe-channels.ts';
import { createTranscribeController, fastTranscribeOn } from '#transcribe/transcribe-controller.ts';
import { createTranscribeJobs } from '#transcribe/transcribe-jobs.ts';
import { stopAllChildren } from '#transcribe/whisper/child-run.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { aheadWhyKey } from '../stores/speed-lines.ts';

/** What an edition knows about the speech in its videos. */
export interface EditionSpeech {
  /** Adds terms that the server's speech recognition should listen for. */
  extendPrompt(prompt: string): string;
  polish(transcript: Transcript): { transcript: Transcript };
}

function createCloud(core: Core) {
  if (!core.server.isConfigured || !fastTranscribeOn(core.env)) return undefined;
  return createGeminiTranscriber({
    ownServer: core.server,
    ffmpegPath: core.resolveMediaBinary('ffmpeg'),
    probe: core.mediaProbe.probeMediaPath,
    soundStart: core.mediaProbe.soundStart,
    cacheDir: core.inUserData('transcription-cache'),
    extendPrompt: (prompt) => core.slots.editionSpeech?.extendPrompt(prompt) ?? prompt,
  });
}

/** Turns speech into words with times. Needs the store of held results. */
export function buildTranscribe(core: Core): Concern {
  const { shell, os, env, slots, push, jobBoard, speed, queues, heavyMedia } = core;
  const held = slots.heldStore;

  const cloud = createCloud(core);
  const transcribe = createTranscribeController({
    // Speech can leave this machine only through this client, whoever started the transcription.
    cloud: cloud && adultOnlyCloud(cloud, () => core.consentGate.isConfirmed('adult')),
    userDataDir: core.inUserData(),
    totalMemoryBytes: totalmem(),
    platform: process.platform,
    arch: process.arch,
    resourcesPath: shell.resourcesDir,
    isPackaged: shell.isPackaged,
    devBinDir: core.toolsDir,
    ffmpegPath: core.resolveMediaBinary('ffmpeg'),
    tempDirFactory: core.tempFolders.createShortsTempDir,
    fetchImpl: os.fetch,
    env,
    wordWorkerPath: join(shell.appDir, 'core', 'word-worker.mjs'),
    renderActive: () => heavyMedia.shortRendersActive() > 0,
    retimeCacheDir: core.inUserData('retime-chunks'),
    retimeCacheKey: fingerprintFile,
    onRetimeChunk: ({ index, count, seconds, cached, ms }) =>
      core.log(
        'retime-chunk',
        `${cached ? 'cache' : 'heard'} ${index + 1}/${count} ${Math.round(seconds)}s ${Math.round(ms)}ms`,
      ),
    emit(channel, state) {
      push(channel, jobs.shownState(state));
      jobs.onControllerState(state);
    },
  });
  const jobs = createTranscribeJobs({
    transcribe,
    board: jobBoard,
    held,
    turn: queues.transcribeTurn,
    fingerprintOf: fingerprintFile,
    polish: (transcript) => slots.editionSpeech?.polish(transcript) ?? {},
    onDictGraft: (graft) => push('qx:shorts:transcribe:graft', graft),
    onDictProgress: (progress) => push('qx:shorts:transcribe:dict-progress', progress),
    onDictPass: ({ ok, ms, swaps, reason }) =>
      speed.writeSpeed('transcribe', {
        dictPass: true,
        ok,
        ms,
        swaps,
        busy: reason === 'busy',
        cancelled: reason === 'cancelled',
      }),
  });

  if (cloud) core.busyTests.set(cloud.hasUnwritten, 'unsaved');
  slots.transcribeJobs = jobs;
  slots.earlyRuns = transcribe;
  core.consentGate.setReadyCheck('qx:shorts:transcribe:start', transcribeReady(cloud, transcribe.hasEarly));

  return {
    register(frame) {
      registerExtractChannels(frame, {
        audio: createAudioChunks(core.resolveMediaBinary),
        probeMediaPath: core.mediaProbe.probeMediaPath,
        inWorkFolder: core.tempFolders.inWorkFolder,
        env,
      });
      registerTranscribeChannels(frame, {
        transcribe,
        dictionary: createDictionaryStore({ filePath: core.inUserData('dictionary.json') }),
        jobs,
        held,
        markHeld: jobBoard.markHeld,
        removedProjectIds: core.removedProjectIds,
        noteTranscribeSpeed: speed.noteTranscribeSpeed,
        writeSpeed: speed.writeSpeed,
        aheadWhyKey,
        notifyIfAway: core.notifyIfAway,
        aiUsed: (kind) => core.capture('ai_used', { kind }),
        autoDraftQuietFor: (projectId) => slots.autoDrafts.isQuiet(String(projectId)),
      });
    },
    stop() {
      // Waiting jobs are stopped first, because they would start as soon as the running one ends.
      jobs.stopAll();
      transcribe.shutdown();
      stopAllChildren();
    },
  };
}
