// The user's own AI voices. Creating one takes three steps: a spoken consent, its check, and a longer recording.
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { asRecord } from '#shared/record.ts';
import { keepInMind } from '#ui/editor/project/activity.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { OWN_VOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { failure, manner, runJob } from './narration-store.ts';
import { base64Of, type VoiceRecording } from './record-voice.ts';
import { askVoice } from './speak-line.ts';

type Making =
  | { step: 'consent'; consentId: string; sentence: string }
  /** `unsent` is kept until the voice was created, so that the user needn't record a minute of speech again. */
  | { step: 'sample'; consentTicket: string; unsent?: VoiceRecording };

export const ownVoices = createStore({
  ids: [] as readonly string[],
  /** Whether the list has been read. Until then, a voice that it lacks may exist. */
  isRead: false,
  making: null as Making | null,
});

let letGo: (() => void) | null = null;
ownVoices.subscribe(() => {
  const { making } = ownVoices.get();
  if (making?.step === 'sample' && making.unsent) letGo ??= keepInMind('recording');
  else {
    letGo?.();
    letGo = null;
  }
});

const idOf = (voice: unknown) => [asRecord(voice)?.id].filter((id) => typeof id === 'string');

/** The list loads automatically, so failures are silent and no sign-in is requested. Voices known before then stay. */
export async function readOwnVoices(): Promise<void> {
  const answer = await qxDesktop!.shorts.ai.voice({ step: 'list' }).catch(() => null);
  const voices = answer?.ok && 'answer' in answer && answer.answer.voices;
  if (Array.isArray(voices)) ownVoices.set({ ids: voices.flatMap(idOf), isRead: true });
}

/** The voice may have been made, and only its answer been lost. It is then in the list. */
export function stopMaking(): void {
  ownVoices.set({ making: null });
  void readOwnVoices();
}

async function askBody(request: AiVoiceRequest): Promise<{ body: Record<string, unknown>; why: string }> {
  const answer = await askVoice(request);
  if (!answer.ok) return { body: {}, why: answer.failure };
  return { body: 'answer' in answer ? answer.answer : {}, why: VOICE_FAILURES.retry! };
}

export const startConsent = () =>
  runJob('own', 'own', async () => {
    const { ids, isRead } = ownVoices.get();
    await readOwnVoices();
    const made = isRead && ownVoices.get().ids.find((id) => !ids.includes(id));
    // It was made from the last recording, and only its answer was lost. Another one would take a second place.
    if (made) {
      manner.set({ voice: made });
      return { text: TEXTS.made };
    }
    const { body, why } = await askBody({ step: 'consent-start' });
    const { consentId, sentence } = body;
    if (typeof consentId !== 'string' || typeof sentence !== 'string') return failure(why);
    ownVoices.set({ making: { step: 'consent', consentId, sentence } });
    return null;
  });

export const sendRecording = (recording: VoiceRecording | null) =>
  runJob('own', 'own', async () => {
    const { making } = ownVoices.get();
    if (!making || !recording) return failure(TEXTS.nothingHeard);
    const { blob, seconds } = recording;
    const [sound, mime] = [await base64Of(blob), blob.type];
    if (making.step === 'consent') {
      const { consentId } = making;
      const { body, why } = await askBody({ step: 'consent-check', consentId, audioBase64: sound, mime });
      const { ok, consentTicket } = body;
      if (typeof consentTicket !== 'string') return failure(ok === false ? TEXTS.notMatched : why);
      ownVoices.set({ making: { step: 'sample', consentTicket } });
      return null;
    }
    const { consentTicket } = making;
    const { body, why } = await askBody({
      step: 'create',
      consentTicket,
      seconds,
      mime,
      sampleBase64: sound,
    });
    const [voice] = idOf(body.voice);
    if (!voice) {
      ownVoices.set({ making: { ...making, unsent: recording } });
      return failure(why);
    }
    ownVoices.set({ making: null, ids: [...new Set([...ownVoices.get().ids, voice])] });
    manner.set({ voice });
    return { text: TEXTS.made };
  });

/** Keeps a long recording that wasn't sent because the user has left the panel. */
export function keepRecording(recording: VoiceRecording): void {
  const { making } = ownVoices.get();
  if (making?.step === 'sample') ownVoices.set({ making: { ...making, unsent: recording } });
}

export const deleteOwnVoice = (voiceId: string) =>
  runJob(`own ${voiceId}`, 'own', async () => {
    const answer = await askVoice({ step: 'delete', voiceId });
    if (!answer.ok) return failure(answer.failure);
    ownVoices.set({ ids: ownVoices.get().ids.filter((id) => id !== voiceId) });
    return null;
  });
