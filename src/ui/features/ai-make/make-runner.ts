// Sends AI requests, waits for long jobs, and takes what the core has fetched by itself.
import type { AiFeatures } from '#ai/create/ai-features.ts';
import type { AiAsset, AiCreateBody, AiCreatePushes, AiCreateResult } from '#ai/create/requests.ts';
import { failed } from '#shared/answer.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { noteChanged } from '#ui/features/library/library-store.ts';
import { giveBack } from '#ui/kit/state/kept-answers.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { type AiDraft, aiAssetRequest, FIRST_DRAFT, type ForClip, offeredKinds } from './ai-request.ts';
import { type AiResult, addComments, aiMake, isSeenBy, readAiFeatures, userNow } from './ai-store.ts';
import { AI_FAILURES, AI_TEXTS } from './ko-ai-make.ts';
import { type PicturePlace, pictureNote, putOrdered } from './placed-pictures.ts';

const ai = () => qxDesktop!.shorts.ai;
const broken = () => failed('failed');

export async function keepResult(answer: AiCreateResult, asked: Omit<AiResult, 'path'>): Promise<void> {
  if (!('asset' in answer)) return;
  const { kind, path } = answer.asset;
  await noteChanged([kind]);
  const { results } = aiMake.get();
  // A job can be reported twice: to the request that started it and to the code that resumes old jobs.
  const prompt = asked.prompt || (results.find((result) => result.path === path)?.prompt ?? '');
  aiMake.set({
    results: [{ ...asked, prompt, path }, ...results.filter((result) => result.path !== path)],
    outcome: { text: answer.keyFailed ? AI_TEXTS.keyFailed : AI_TEXTS.made },
  });
}

async function awaitJob(jobId: string): Promise<AiCreateResult> {
  aiMake.set({ run: { jobId } });
  const stopListening = ai().onProgress(
    (progress) => progress.jobId === jobId && aiMake.set({ run: progress }),
  );
  return ai().poll({ jobId }).catch(broken).finally(stopListening);
}

/** Returns a result or an error message. After a refusal, asks the user to sign in or to agree, and tries again. */
async function unlessRefused(
  ask: () => Promise<AiCreateResult>,
  mends = 2,
): Promise<AiCreateResult | string> {
  const answer = await ask();
  if (answer.ok) return answer;
  const known = AI_FAILURES[answer.reason];
  if (known || mends === 0) return known ?? reasonText(answer.reason);
  const refusal = await answerRefusal(answer.reason);
  return refusal.next === 'stop' ? refusal.text : unlessRefused(ask, mends - 1);
}

async function send(request: AiCreateBody): Promise<AiCreateResult | string> {
  const end = await unlessRefused(() => ai().create(request).catch(broken));
  const isJob = typeof end !== 'string' && end.ok && end.status === 'running';
  return isJob ? unlessRefused(() => awaitJob(end.jobId)) : end;
}

/** Sends a request. `clipId` is the clip that gets the comments. */
export async function makeWithAi(request: AiCreateBody, clipId?: string): Promise<AiCreateResult | string> {
  if (aiMake.get().run) return AI_TEXTS.busy;
  if (!request.prompt) return AI_TEXTS.needsPrompt;
  aiMake.set({ run: {}, outcome: null });
  const user = userNow();
  const { kind, option, prompt } = request;
  const end = await send({ ...request, madeFor: kind === 'comments' ? clipId : undefined });
  // Runs before the outcome is shown, because the user may then start the next request at once.
  await readAiFeatures();
  // Another user has signed in. What was ordered waits for the one who ordered it.
  if (!isSeenBy(user)) {
    void giveBack(end);
    aiMake.set({ run: null });
    return end;
  }
  if (typeof end === 'string') aiMake.set({ outcome: { text: end, failed: end !== AI_FAILURES.late } });
  else if ('comments' in end) {
    if (clipId) addComments(clipId, end.comments);
  } else await keepResult(end, { kind, option, prompt });
  aiMake.set({ run: null });
  return end;
}

/** Sends what the form shows. Where the user has typed nothing, that is what the clip suggests. */
export function makeFromForm(draft: AiDraft, features: AiFeatures, clip?: ForClip) {
  const prompt = draft.prompt.trim() || (clip?.suggestions[draft.kind] ?? '');
  const request = aiAssetRequest({ ...draft, prompt }, features, clip?.seconds);
  const language = draft.kind === 'comments' ? clip?.language : undefined;
  return makeWithAi({ ...request, language, projectId: clip?.projectId }, clip?.clipId);
}

/** Returns a picture, or an error message. */
async function orderPicture(prompt: string, place: PicturePlace): Promise<AiAsset | string> {
  const note = pictureNote(prompt);
  const features = await readAiFeatures();
  if (!features || !offeredKinds(features).includes('image')) return AI_TEXTS.off;
  if (aiMake.get().run) return AI_TEXTS.busy;
  note.order(place);
  const request = aiAssetRequest({ ...FIRST_DRAFT, prompt }, features);
  const end = await makeWithAi({ ...request, projectId: place.projectId });
  if (typeof end === 'string') return end;
  note.forget();
  return 'asset' in end ? end.asset : AI_FAILURES.failed!;
}

async function pictureFor(
  prompt: string,
  place: PicturePlace,
): Promise<{ picture: AiAsset; giveBack(): void } | { why: string }> {
  const note = pictureNote(prompt);
  const picture = (await note.takePicture()) ?? (await orderPicture(prompt, place));
  return typeof picture === 'string' ? { why: picture } : { picture, giveBack: () => note.keep(picture) };
}

let ordering: Promise<unknown> = Promise.resolve();

/**
 * Makes a picture for a clip with the server's simplest options. The caller lays it in, or calls `giveBack` if it has no
 * place any more. The next wish for this picture then gets it.
 */
export function makePicture(prompt: string, place: PicturePlace): ReturnType<typeof pictureFor> {
  const made = pictureFor(prompt, place);
  ordering = made.catch(() => {});
  return made;
}

/** Takes what the core has fetched by itself. */
export async function takeReceived({
  result,
  ...asked
}: AiCreatePushes['qx:shorts:ai:received']): Promise<void> {
  await keepResult(result, asked);
  if (!result.ok)
    aiMake.set({ outcome: { text: AI_FAILURES[result.reason] ?? reasonText(result.reason), failed: true } });
  // The same picture may have arrived with another press, which lays it in.
  await ordering;
  if ('asset' in result && asked.kind === 'image') await putOrdered(asked.prompt, result.asset);
  // The job no longer waits to be received.
  await readAiFeatures();
}

export const stopWaiting = (jobId: string) => ai().cancel({ jobId }).catch(broken);

export async function chooseShare(on: boolean): Promise<boolean> {
  const { ok } = await ai().share({ on }).catch(broken);
  await readAiFeatures();
  return ok;
}
