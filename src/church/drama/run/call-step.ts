/** Makes one portrait, picture or clip, from its request to the file in the episode's folder. */
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createJoinedWork } from '#kit/joined-work.ts';
import { rename } from '#kit/patient-files.ts';
import { placeInto } from '#scratch/run/materials/place.ts';
import { text } from '#shared/project/checks/fields.ts';
import type { DramaStep } from '../drama-types.ts';
import type { Reference, StepBody } from '../server-steps.ts';
import { ask, clientOf, UNSURE_REASONS } from './ask.ts';
import { type EpisodeWork, Stop } from './episode-work.ts';
import { type Usable, usable } from './steps.ts';

const FETCH_RETRIES = 2;
/** These reasons say nothing about the result. It is paid for and still available on the server. */
const PAUSING_REASONS = ['canceled', 'space', 'auth', 'off'];

const wordOf = (value: unknown) => text(1)(value) ?? undefined;
/**
 * Two scenes may need the same portrait at once, and a run may reach a step that a redraw has already sent. They then
 * share one upload.
 */
const joinUpload = createJoinedWork<string | null>();
const joinStep = createJoinedWork<boolean>();

async function uploaded(work: EpisodeWork, { file, token }: Usable): Promise<Reference | null> {
  const { item } = work;
  const path = join(work.dir, file);
  const url =
    item.uploads?.[file] ??
    (await joinUpload(path, async () => {
      const answer = await clientOf(work).upload({
        kind: 'image',
        mime: 'image/png',
        bytes: await readFile(path),
      });
      if (!answer.ok && UNSURE_REASONS.includes(answer.reason)) throw new Stop(answer.reason);
      if (!answer.ok) return null;
      item.uploads = { ...item.uploads, [file]: answer.url };
      await work.save();
      return answer.url;
    }));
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

async function fetchTo(work: EpisodeWork, url: unknown, file: string, jobId?: string): Promise<boolean> {
  const client = clientOf(work);
  for (let retry = 0; retry <= FETCH_RETRIES; retry += 1) {
    const fetched = await client.fetchResult(url, file.endsWith('.mp4') ? 'video' : 'image', {
      jobId,
      label: 'drama',
    });
    if (!fetched.ok && PAUSING_REASONS.includes(fetched.reason)) throw new Stop(fetched.reason);
    if (!fetched.ok) continue;
    await mkdir(work.dir, { recursive: true });
    await rename(fetched.path, join(work.dir, file)).catch(async () => {
      const copied = await placeInto(work.dir, fetched.path, file);
      await client.discard(fetched.path);
      if (!copied.ok) throw new Stop(copied.reason === 'space' ? 'space' : 'unavailable');
    });
    return true;
  }
  return false;
}

async function perform(work: EpisodeWork, step: DramaStep): Promise<boolean> {
  async function settle(outcome: Partial<DramaStep>): Promise<boolean> {
    Object.assign(step, outcome);
    await work.save();
    return step.status === 'done';
  }
  const fail = (why?: string) => settle({ status: 'failed', why });

  await settle({ status: 'sent' });
  const body = await bodyOf(work, step);
  if (!('step' in body)) return fail(body.why);
  const answer = await ask(work, body);
  if (!answer.ok) return fail(answer.reason);

  const jobId = wordOf(answer.body.jobId);
  let { url } = answer.body;
  if (step.step === 'clip') {
    await settle({ jobId });
    const job = await clientOf(work).poll(jobId ?? '');
    if (!job.ok && !job.refunded && PAUSING_REASONS.includes(job.reason)) throw new Stop(job.reason);
    if (!job.ok || !job.url) return fail(job.ok ? 'upstream' : job.reason);
    url = job.url;
  }
  const file = `${step.step}-${step.index}-${step.try}.${step.step === 'clip' ? 'mp4' : 'png'}`;
  if (!(await fetchTo(work, url, file, jobId))) return fail('fetch');
  const isUnfit = step.step === 'scene' && answer.body.fit === false;
  await settle({
    status: 'done',
    file,
    token: wordOf(answer.body.imageToken),
    fit: isUnfit ? false : undefined,
  });
  // The server is told only now, because it then deletes its copy. If the step were still stored as open, its result
  // could no longer be requested.
  if (jobId) await clientOf(work).ack(jobId);
  return true;
}

/** Returns whether the step was completed. */
export async function callStep(work: EpisodeWork, step: DramaStep): Promise<boolean> {
  if (step.status === 'done' || step.status === 'failed') return step.status === 'done';
  if (work.isStopped()) throw new Stop('canceled');
  return joinStep(step.req, () => perform(work, step));
}

/** Adds another attempt to the episode. Its request id is stored when the step is called. */
export function addStep(work: EpisodeWork, fields: Omit<DramaStep, 'req' | 'status'>): DramaStep {
  const step: DramaStep = { ...fields, req: work.makeId(), status: 'todo' };
  work.item.steps.push(step);
  return step;
}
