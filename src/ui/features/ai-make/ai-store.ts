// What the server offers and what it has made in this run. It outlives the tab and the screen that show it.
import type { AiComment } from '#ai/create/pick-job.ts';
import type { AiFeaturesAnswer } from '#ai/create/requests.ts';
import type { Outcome } from '#ui/kit/form.tsx';
import { readKept, writeKept } from '#ui/kit/page-storage.ts';
import { createStore } from '#ui/kit/store.ts';
import { type AiDraft, FIRST_DRAFT, offeredKinds } from './ai-request.ts';

export interface AiResult {
  kind: string;
  option: string;
  /** Empty for a job of an earlier run. */
  prompt: string;
  /** Of the library's file. */
  path: string;
}

export interface AiComments {
  clipId: string | undefined;
  comments: readonly AiComment[];
  isUsed: boolean;
}

const OFFERED_KEY = 'qx-ai-offered';
const offersNothing = (features: AiFeaturesAnswer | null) => !features || offeredKinds(features).length === 0;

export const aiMake = createStore({
  features: null as AiFeaturesAnswer | null,
  /**
   * It stays true, so that a moment without the server doesn't take the tab from under the user. It begins as it was in the
   * last run: what comes after the first picture would move its neighbours.
   */
  wasOffered: readKept(OFFERED_KEY) === true,
  draft: FIRST_DRAFT as AiDraft,
  /** The press that is under way. It has a job when the server takes long. */
  run: null as { jobId?: string; status?: 'queued' | 'running' } | null,
  isResuming: false,
  outcome: null as Outcome | null,
  /** The newest first. */
  results: [] as readonly AiResult[],
  comments: null as AiComments | null,
});

export async function readAiFeatures(): Promise<AiFeaturesAnswer | null> {
  const features = (await globalThis.qxDesktop?.shorts.ai.features().catch(() => null)) ?? null;
  if (!features) return null;
  const isOffered = !offersNothing(features);
  aiMake.set({ features, ...(isOffered && { wasOffered: true }) });
  writeKept(OFFERED_KEY, isOffered);
  return features;
}

/** The server may not have been reachable when it was asked. */
export function askAgain(): void {
  if (offersNothing(aiMake.get().features)) void readAiFeatures();
}
