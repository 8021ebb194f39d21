import { createAiCreateClient } from '#ai/create/ai-create-client.ts';
import { createAiFaces } from '#ai/create/ai-faces.ts';
import { registerAiChannels } from '#ai/create/create-channels.ts';
import { createSentFiles } from '#ai/create/sent-files.ts';
import { createLabelAiExport, sweepLabelTmp } from '#ai/made/label-export.ts';
import { createAiMadeStore } from '#ai/made/made-store.ts';
import { createAiPendingStore } from '#ai/made/pending-store.ts';
import { createSpokenVoices } from '#ai/voice/spoken-voices.ts';
import { createVoiceHandler } from '#ai/voice/voice-handler.ts';
import { MAX_DUBBED_LINES } from '#audio/narration/tts-cache.ts';
import { aiKindOfCreate } from '#diagnostics/telemetry/event-table.ts';
import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { sourceFileStats } from '#media/source-path.ts';
import type { Project } from '#shared/project/project-types.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';
import { devBlobPut, devStockFetch } from '../../dev-stock-fetch.ts';

/** Makes pictures, videos, sounds and voices on the server, and labels the films that use them. Needs the library. */
export function buildAiCreate(core: Core): Concern {
  const { slots, server, objectStore, inUserData, appTempDir } = core;
  const { library } = slots;
  const ffmpeg = async (args: string[]) =>
    runProcess(core.resolveMediaBinary('ffmpeg'), ['-hide_banner', '-loglevel', 'error', ...args], {
      timeoutMs: HANG_MS,
      killSignal: 'SIGINT',
    });

  const made = createAiMadeStore(inUserData('ai-made.json'));
  slots.aiMade = made;
  const aiLabelTmpDir = () => appTempDir('qx-ai-label');
  slots.labelAiExport = createLabelAiExport({
    made,
    productName: core.brand.productName,
    ffmpeg,
    tmpDir: aiLabelTmpDir,
    log: (message) => core.log('ai-label', message),
  });

  const pending = createAiPendingStore(inUserData('ai-jobs.json'), core.account.sessionUserId);
  const sentFiles = createSentFiles(inUserData('ai-uploads.json'), core.account.sessionUserId);
  const client = createAiCreateClient({
    server,
    account: core.account.sessionUserId,
    sentFiles,
    isResultUrl: objectStore.isResultUrl,
    downloadFetch: devStockFetch(core, objectStore.storeFetch),
    putImpl: devBlobPut(core),
    tmpDir: () => appTempDir('qx-ai'),
  });
  slots.aiCreateClient = client;

  const spoken = createSpokenVoices(inUserData('ai-voices.json'), core.account.sessionUserId);
  const said = createSpokenVoices(
    inUserData('ai-dub-lines.json'),
    core.account.sessionUserId,
    MAX_DUBBED_LINES,
  );
  const voiceHandler = createVoiceHandler({
    client,
    ledger: core.ledger,
    made,
    spoken,
    said,
    ffmpeg,
    soundStart: core.mediaProbe.soundStart,
    ttsDir: core.folders.getTtsDir(),
    tmpDir: () => appTempDir('qx-ai-voice'),
    async projectSource(id) {
      const loaded = await slots.projectStore.load({ id });
      const path = loaded.ok ? (loaded.project as Project).source?.path : undefined;
      return path && (await sourceFileStats(path)) ? path : null;
    },
  });

  let stopFetching = () => {};
  return {
    register(frame) {
      stopFetching = registerAiChannels(frame, {
        client,
        ledger: core.ledger,
        made,
        pending,
        voiceHandler,
        addLibraryFiles: library.addLibraryFiles,
        sticker: library.stickerFromFile,
        faces: createAiFaces(() => core.resolveMediaBinary('ffmpeg'), slots.faces.checkFaces),
        board: core.jobBoard,
        account: core.account.sessionUserId,
        log: (message) => core.log('ai', message),
        onUsed(asked) {
          const kind = aiKindOfCreate(asked);
          if (kind) core.capture('ai_used', { kind });
        },
      });
    },
    start() {
      void client.sweep();
      void sweepLabelTmp(aiLabelTmpDir());
    },
    stop() {
      stopFetching();
      client.close();
    },
    idle: () => Promise.all([made.idle(), pending.idle(), sentFiles.idle(), spoken.idle(), said.idle()]),
  };
}
