/** Makes one portrait, picture or clip, from its request to the file in the episode's folder. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { NEVER_RECEIVED } from '#ai/create/result-files.ts';
import { untilSettled } from '#ai/create/until-settled.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { orStopped } from '#scratch/run/materials/or-stopped.ts';
import { placeInto } from '#scratch/run/materials/place.ts';
import { failed } from '#shared/answer.ts';
import type { DramaStep, SendStatus } from '../drama-types.ts';
import type { Reference, StepBody } from '../server-steps.ts';
import { ask, clientOf, jobResult, stopIfOpen, wordOf } from './ask.ts';
import { type EpisodeWork, Stop } from './episode-work.ts';
import { isHeld, noteRedrawn, originsOf, type Usable, usable } from './steps.ts';

/**
 * Two scenes may need the same portrait at once, and a run may reach a step that a redraw has already sent. They then
 * share one upload.
 */
const joinUpload = createJoinedWork<string | null>();
const joinStep = createJoinedWork<boolean>();

async function uploaded(work: EpisodeWork, { file, token }: Usable): Promise<Reference | null> {
  const path = join(work.dir, file);
  const url = await joinUpload(path, async () => {
    const { signal, waits } = work;
    // The client sends a picture again only when the server has deleted its copy.
    const bytes = await readFile(path);
    const input = { kind: 'image' as const, mime: 'image/png', bytes, use: 'drama', signal };
    const answer = await untilSettled({ waits, signal }, () =>
      orStopped(signal, () => clientOf(work).upload(input), failed('canceled')),
    );
    if (answer.ok) return answer.url;
    stopIfOpen(work, answer);
    return null;
  });
  return url ? { url, imageToken: token } : null;
}

/**
 * Returns the reference portraits. The server identifies them by their order, so the list ends before a missing one.
 */
async function referencesOf(work: EpisodeWork, scene: number): Promise<Reference[]> {
  const refs: Reference[] = [];
  for (const member of work.item.plan!.scenes[scene]!.cast.slice(0, 2)) {
    const portrait = usable(work.item, 'cast', member);
    const reference = portrait && (await uploaded(work, portrait));
    if (!reference) break;
    refs.push(reference);
  }
  return refs;
}

/** Returns the request, or the reason why the step can't be sent. */
async function bodyOf(work: EpisodeWork, step: DramaStep): Promise<StepBody | { why?: string }> {
  const { item } = work;
  const { index, note } = step;
  const common = { requestId: step.req, plan: item.plan!, planToken: item.planToken!, try: step.try, note };
  if (step.step === 'cast') return { step: 'cast', ...common, cast: index };
  if (step.step === 'scene')
    return { step: 'scene', ...common, scene: index, refs: await referencesOf(work, index) };
  const picture = usable(item, 'scene', index);
  if (!picture) return { why: 'no-picture' };
  if (picture.fit === false && !step.asked) return { why: 'unfit' };
  const start = await uploaded(work, picture);
  return start ? { step: 'clip', ...common, scene: index, start } : {};
}

/** Returns false when the result can never be received. Otherwise the next run fetches it. */
async function fetchTo(
  work: EpisodeWork,
  { url, file, jobId }: { url: unknown; file: string; jobId?: string },
): Promise<boolean> {
  const { signal, waits } = work;
  const client = clientOf(work);
  const onOutage = () => waits.onWait('unavailable');
  const fetched = await orStopped(
    signal,
    () =>
      client.fetchResult(url, file.endsWith('.mp4') ? 'video' : 'image', { jobId, label: 'drama', onOutage }),
    failed('canceled'),
    () => client.cancel(jobId ?? ''),
  );
  if (fetched.ok) {
    const placed = await placeInto(work.dir, fetched.path, file);
    await client.discard(fetched.path);
    if (!placed.ok) throw new Stop(placed.reason === 'space' ? 'space' : 'files');
    return true;
  }
  if (NEVER_RECEIVED.includes(fetched.reason)) return false;
  stopIfOpen(work, fetched);
  throw new Stop('unavailable');
}

async function perform(work: EpisodeWork, step: DramaStep): Promise<boolean> {
  async function settle(outcome: Partial<DramaStep>): Promise<boolean> {
    Object.assign(step, outcome);
    await work.save();
    return step.status === 'done';
  }
  const fail = (why?: string) => settle({ status: 'failed', why });

  const isRepeat = isHeld(step.status, work.now(), step.sentAt);
  if (!isRepeat) Object.assign(step, { status: 'todo', jobId: undefined, from: originsOf(work.item, step) });
  let made: { [Field in 'jobId' | 'url' | 'imageToken' | 'fit']?: unknown } = { jobId: step.jobId };
  if (!step.jobId) {
    const body = await bodyOf(work, step);
    if (!('step' in body)) return fail(body.why);
    const note = (status: SendStatus) => settle({ status, sentAt: work.now() });
    const answer = await ask(work, body, { isRepeat, note }).catch(async (error) => {
      if (error instanceof Stop && error.nextId)
        await settle({ req: error.nextId, status: 'todo' }).catch(() => {});
      throw error;
    });
    if (!answer.ok) return fail(answer.reason);
    made = answer.body;
  }
  const jobId = wordOf(made.jobId);
  if (step.step === 'clip') {
    if (jobId !== step.jobId) await settle({ jobId });
    const job = await jobResult(work, jobId ?? '');
    if (!job.ok) return fail(job.reason);
    made = job;
  }
  const { url } = made;
  if (!url) return fail('upstream');
  const file = `${step.step}-${step.index}-${step.try}.${step.step === 'clip' ? 'mp4' : 'png'}`;
  if (!(await fetchTo(work, { url, file, jobId }))) return fail('fetch');
  const isUnfit = step.step === 'scene' && made.fit === false;
  Object.assign(step, {
    status: 'done',
    file,
    token: wordOf(made.imageToken),
    fit: isUnfit ? false : undefined,
  });
  // One write tells both, so that a redraw still gets into the video when the application is killed afterwards.
  if (work.item.status === 'done' && !step.after) noteRedrawn(work.item, step);
  await work.save();
  // The server is told only now, because it then deletes its copy. If the step were still stored as open, its result
  // could no longer be requested.
  if (jobId) await clientOf(work).ack(jobId);
  return true;
}

/** Returns whether the step was completed. */
export async function callStep(work: EpisodeWork, step: DramaStep): Promise<boolean> {
  if (step.status === 'done' || step.status === 'failed') return step.status === 'done';
  if (work.signal.aborted) throw new Stop('canceled');
  return joinStep(step.req, () => perform(work, step));
}

/** Adds another attempt to the episode. Its request id is stored when the step is called. */
export function addStep(work: EpisodeWork, fields: Omit<DramaStep, 'req' | 'status'>): DramaStep {
  const step: DramaStep = { ...fields, req: work.makeId(), status: 'todo' };
  work.item.steps.push(step);
  return step;
}
