import { createSpeech, registerNarrationChannels } from '#audio/narration/narration-channels.ts';
import { createNarrationFiles } from '#audio/narration/narration-files.ts';
import { retimeMp3, wavToMp3 } from '#audio/narration/speech-sound.ts';
import { pruneSentences, removeStaleStyleTemps } from '#audio/narration/tts-cache.ts';
import { createTtsClient } from '#audio/narration/tts-client.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Records spoken sentences and joins them into narration tracks. Needs the library. */
export function buildNarration({
  server,
  slots,
  folders,
  resolveMediaBinary,
  noteSpeech,
  capture,
  busyTests,
}: Core): Concern {
  const dir = folders.getTtsDir();
  const encoder = { ffmpegPath: () => resolveMediaBinary('ffmpeg'), dir };
  const client = createTtsClient({ server, dir, toMp3: wavToMp3(encoder), retime: retimeMp3(encoder) });
  busyTests.set(client.hasUnkept, 'unsaved');
  const speech = createSpeech(client, (seconds) => {
    noteSpeech(seconds);
    capture('ai_used', { kind: 'voice' });
  });
  const files = createNarrationFiles({ getTtsDir: folders.getTtsDir, resolveMediaBinary });
  slots.narrationFiles = files;
  const { sweeps, pathsInUse } = slots.library;
  sweeps.push(() => pruneSentences(dir, pathsInUse));
  return {
    register: (frame) => registerNarrationChannels(frame, { speech, files }),
    start: () => void removeStaleStyleTemps(dir),
  };
}
