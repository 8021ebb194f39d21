/** Turns a step of the record into one request, with the texts, files and id from the record. */

import { join } from 'node:path';
import type { Waits } from '#ai/create/until-settled.ts';
import { lookOf } from '#editing/scratch/made/title-card.ts';
import { fileExists } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import type { TextCard } from '#shared/scratch/cards.ts';
import type { ScratchRun, ScratchStep } from '#shared/scratch/run.ts';
import type { CreditLine } from '#shared/stock.ts';
import type { MaterialFailure } from '../channels/requests.ts';
import type { ScratchIntake } from '../intake/intake.ts';
import { aiImageFor, type RefAddresses } from './materials/ai-image.ts';
import { derivedId, type JobCall, type SceneClient } from './materials/ai-job.ts';
import { aiVideoFor, type ScenePending } from './materials/ai-video.ts';
import { photoFor } from './materials/own-photo.ts';
import { startCheckFor, type Verdict } from './materials/picture-check.ts';
import type { VoiceFfmpeg } from './materials/split-voice.ts';
import { type SceneStock, stockFor } from './materials/stock-photo.ts';
import { cardFor } from './materials/text-card.ts';
import { voiceAllFor, voiceFor } from './materials/voices.ts';
import { checkListOf, lookPrompt, notedPrompt, scenePromptOf } from './prompts.ts';
import { clipOf } from './record/new-run.ts';
import { i2vStartOf, startStepOf, voiceLineScenes } from './scene-material.ts';

export interface MaterialServices {
  client: SceneClient;
  waits?: Waits;
  stock: SceneStock | null;
  pending: ScenePending;
  ffmpeg: VoiceFfmpeg;
  cutClip: ScratchIntake['scratchCutClip'];
}

export interface StepCall extends RefAddresses {
  /**
   * The scene is required here, though the record leaves it optional. The status is left out, so a
   * handler can't depend on it.
   */
  step: Omit<ScratchStep, 'status'> & { scene: number };
  run: ScratchRun;
  dir: string;
  signal?: AbortSignal;
  isRepeat?: boolean;
  /** File of the reference picture. */
  ref?: string | null;
}

export interface StepSuccess {
  ok: true;
  path?: string;
  card?: TextCard;
  credit?: CreditLine;
  parts?: string[] | null;
  tempo?: number;
  unfit?: string;
}
/**
 * `thrown` marks a failure that came from an exception, as opposed to one that a handler returned.
 * Reference addresses can accompany a success or a failure.
 */
export type StepAnswer = (StepSuccess | (MaterialFailure & { thrown?: true })) & RefAddresses;

type Handler = (call: StepCall) => Promise<StepAnswer>;
/** Handlers by the kind of step. `scratch` records a voice. None of them rejects. */
export type StepHandlers = Record<NonNullable<ScratchStep['kind']>, Handler> & {
  startCheck(call: StepCall): Promise<Verdict>;
};

/** Product photos are only sent for a picture that shows the product. */
function productRefsFor(run: ScratchRun, step?: StepCall['step']): string[] | undefined {
  // Only an 'image' step with the option 'scratch' gets product photos, and never in a scene with
  // people. Undefined means that none are sent.
  if (step?.kind !== 'image' || step.option !== 'scratch' || run.scenes[step.scene]?.people) return undefined;
  return step.product || run.plan.scenes[step.scene]?.showsProduct ? run.productRefs : undefined;
}

/**
 * Turns a rejection into an 'invalid' answer. The handler must be async: then an error thrown
 * before its first await also arrives as a rejection, which `catch` can see.
 */
const guarded =
  (handler: Handler): Handler =>
  (call) =>
    handler(call).catch(() => ({ ...failed('invalid'), thrown: true }));

export function assetsFrom({
  client,
  waits,
  stock,
  pending,
  ffmpeg,
  cutClip,
}: MaterialServices): StepHandlers {
  // The request id comes from the record and isn't made here, so a step that is repeated after a
  // pause asks under the same id.
  const jobOf = ({ step, dir, signal, isRepeat }: StepCall): JobCall => ({
    client,
    requestId: step.requestId ?? '',
    dir,
    signal,
    waits,
    isRepeat,
  });
  const lineOf = (run: ScratchRun, scene: number) => run.plan.scenes[scene]?.text ?? '';

  return {
    scratch: guarded(async (call) => {
      const { step, run } = call;
      const { voiceId, language } = run;
      if (step.option === 'voice-all') {
        // The order of the lines must match voiceLineScenes, because spokenIn uses the same list
        // to find a scene's part. With lines [0, 2, 3], the text of scene 2 is sent second and its
        // sound is looked up as part 1.
        const lines = voiceLineScenes(run, step).map((scene) => lineOf(run, scene));
        return voiceAllFor(jobOf(call), { lines, voiceId, language }, ffmpeg);
      }
      // A part belongs to a recording that couldn't be split: `set` is the id of that request and
      // `fix` the line's place in it, counted from 0. A line ordered by itself has neither.
      const part = step.option === 'voice-part' ? { set: step.set, fix: step.fix } : undefined;
      return voiceFor(jobOf(call), {
        text: lineOf(run, step.scene),
        scene: step.scene,
        voiceId,
        language,
        part,
      });
    }),

    image: guarded(async (call) => {
      const { step, run, dir, ref, refUrl, refUrls } = call;
      // Only `true` makes a picture follow the reference. `false` marks the picture that serves as
      // the reference itself, and a photo look uses none.
      const follows = step.ref === true && run.look !== 'photo';
      // 'image-cheap' sets both `bundle` and `cheap`, while 'scratch' sets only `bundle`. The
      // check list is passed only when the run asks for checks, and `start` also needs run.i2v and
      // the pick 'i2v', which means that a video is to begin from this picture.
      return aiImageFor(jobOf(call), {
        prompt: notedPrompt(run.plan.look, lookPrompt(scenePromptOf(run, step.scene), follows)),
        note: step.ask,
        refImage: ref ? join(dir, ref) : undefined,
        refUrl,
        refImages: productRefsFor(run, step),
        refUrls,
        bundle: step.option === 'scratch' || step.option === 'image-cheap',
        cheap: step.option === 'image-cheap',
        planId: run.planId,
        check: run.check ? checkListOf(run, step.scene) : undefined,
        start: run.check && run.i2v && run.picks[step.scene] === 'i2v',
      });
    }),

    async startCheck(call) {
      const { step, run, dir } = call;
      const start = i2vStartOf(run, step.scene);
      // Without a finished photo or image there is nothing to check, so the answer is negative and
      // no request is sent.
      if (!start) return { ok: false, why: 'unchecked' };
      const job = jobOf(call);
      // The check gets an id derived from the step's, because the step's own request already goes
      // out under the plain one. Product photos depend on the step that made the start picture,
      // not on the step being handled. If that was the user's own photo, none are passed.
      return startCheckFor(
        { ...job, requestId: derivedId(job.requestId, 'start-check') },
        {
          file: join(dir, start),
          material: checkListOf(run, step.scene),
          products: productRefsFor(run, startStepOf(run, step.scene)),
        },
      );
    },

    video: guarded(async (call) => {
      const { step, run, dir } = call;
      // An empty video prompt also falls through to the picture's prompt, which `??` would not do.
      const prompt = run.scenes[step.scene]?.videoPrompt || run.scenes[step.scene]?.prompt || '';
      // A step without `from` makes its video from text alone. Its option gives the length, as
      // parseInt stops at the letter: '8s' becomes 8. Only '5s' passes on the model that the run
      // chose.
      if (!step.from) {
        const model = step.option === '5s' ? run.video?.model : undefined;
        return aiVideoFor(jobOf(call), pending, {
          prompt,
          seconds: Number.parseInt(step.option ?? '', 10),
          model,
        });
      }
      const start = i2vStartOf(run, step.scene);
      // The start picture has to be finished first, which is why gather runs the videos after the
      // pictures. If this fails, materialStepOf still returns the picture's step, so the scene
      // keeps its picture.
      if (!start || !run.i2v) return failed('invalid');
      return aiVideoFor(jobOf(call), pending, {
        prompt,
        seconds: 5,
        model: run.i2v.model,
        refImage: join(dir, start),
      });
    }),

    photo: guarded(async ({ step, run, dir }) => photoFor(run.scenes[step.scene]?.photo, step.scene, dir)),
    stock: guarded(async ({ step, run, dir, signal }) =>
      stockFor(run.scenes[step.scene]?.query, stock, { dir, signal, waits }),
    ),
    card: guarded(async ({ step, run }) => ({
      ok: true,
      card: cardFor(run.plan.scenes[step.scene] ?? { text: '' }, lookOf(run.plan)),
    })),
    'own-video': guarded(async ({ step, run, dir, signal }) => {
      // A clip that clipOf doesn't accept fails here, before any cutting starts.
      const clip = clipOf(run.scenes[step.scene]?.clip);
      if (!clip) return failed('invalid');
      // The file is looked for only after a failed cut. If it is still there, the cut's own reason
      // is kept; otherwise the reason becomes 'moved'.
      const cut = await cutClip({ clip, index: step.scene, dir, signal });
      // It may lie on a stick that was pulled out.
      return cut.ok || (await fileExists(clip.path)) ? cut : failed('moved');
    }),
  };
}
