import type { ChurchDeps } from '#church/hub/church-deps.ts';
import { startFromAudio } from '#church/sermon/audio-start.ts';
import { fixScriptureTranscript } from '#church/sermon/scripture-refs.ts';
import { createSermonScreen } from '#church/sermon/sermon-screen.ts';
import { withExtraTerms } from '#church/sermon/transcribe-terms.ts';
import type { Core } from '../../core.ts';

/** Adapts the transcription, the downloads and the channel watch to sermons. */
export function plugSermons({ slots, frame }: Core, deps: ChurchDeps): void {
  slots.editionSpeech = { extendPrompt: withExtraTerms, polish: fixScriptureTranscript };
  slots.watchScreen = createSermonScreen(deps);
  const { downloads, transcribeJobs: jobs, heldStore } = slots;
  downloads.hearSound = startFromAudio({
    start: async (asker, body) => frame.trustedShortsHandlers.get('qx:shorts:transcribe:start')!(asker, body),
    jobs,
    dropHeld: heldStore.dropAll,
    probeVideo: deps.probeVideo,
  });
}
