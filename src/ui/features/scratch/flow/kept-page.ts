// Keeps the page's texts and script on this computer for the next start, because a second script would cost again.
import type { ScratchInput } from '#editing/scratch/asking/input.ts';
import { FIRST_TEMPLATE, templateOf } from '#editing/scratch/ko-templates.ts';
import { asRecord } from '#shared/record.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import type { PageState, Script } from './page-state.ts';

const KEY = 'scratch-page';
/** After this time, the core deletes the pictures drawn for a script that no video was made from. */
const SCRIPT_MS = 7 * 24 * 60 * 60_000;

const hasFiles = ({ photos, videos, pages, doc }: ScratchInput) =>
  photos.length > 0 || videos.length > 0 || Boolean(pages?.length || doc?.pdf);

/**
 * The core accepts the user's files only in the run in which they were picked, and it stores a script itself once a video
 * is made from it.
 */
const canKeep = ({ flow, input, script, earlierScript }: PageState) =>
  flow === null && ![input, script?.input, earlierScript?.input].some((each) => each && hasFiles(each));

let isWritten = true;

/** Whether the next start can go on with this content. */
export const isKept = (state: PageState) => isWritten && canKeep(state);

export function keepPage(state: PageState): void {
  const { input, linkProduct, items, template, seconds, voiceId, questions, script, earlierScript } = state;
  const texts = { input, linkProduct, items, template: template.id, seconds, voiceId, questions };
  isWritten = writeKept(KEY, canKeep(state) ? { ...texts, script, earlierScript } : null);
}

export function readKeptPage(): Partial<PageState> {
  const kept = asRecord(readKept(KEY));
  if (!kept) return {};
  const fresh = (script: unknown) =>
    Date.now() - Number(asRecord(script)?.at) < SCRIPT_MS ? (script as Script) : null;
  return {
    ...kept,
    template: templateOf(kept.template) ?? FIRST_TEMPLATE,
    script: fresh(kept.script),
    earlierScript: fresh(kept.earlierScript),
  };
}
