/** Makes one scene's picture or voice before the run. The files stay in the flow's folder, where the run finds them. */
import { basename, join } from 'node:path';
import { readPlainFile } from '#kit/read-plain-file.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import { isFlowFile, scratchFlowOf } from '#shared/scratch/ids.ts';
import { PRODUCT_REFS_MAX } from '#shared/scratch/run.ts';
import { isUuid } from '#shared/uuid.ts';
import { allPicked, pickedPhoto } from '../intake/picked-paths.ts';
import { aiImageFor } from '../run/materials/ai-image.ts';
import { type JobCall, REF_URL_MS } from '../run/materials/ai-job.ts';
import { aiVideoFor } from '../run/materials/ai-video.ts';
import { photoFor } from '../run/materials/own-photo.ts';
import { stockFor } from '../run/materials/stock-photo.ts';
import { cardFor } from '../run/materials/text-card.ts';
import { voiceFor } from '../run/materials/voices.ts';
import { notedPrompt, previewCheckList } from '../run/prompts.ts';
import { cutOrNone } from '../run/record/clean-plan.ts';
import { heardBefore } from '../run/spoken-before.ts';
import type { AssetAnswer, AssetRequest, MaterialFailure, VoiceAnswer } from './requests.ts';
import type { FlowServices } from './services.ts';
import { scratchThumbOf } from './thumbs.ts';

const REF_URLS_KEPT = 200;
const PREVIEW_AUDIO_MAX = 2 * 1024 * 1024;

type Asked = Record<string, unknown>;
type Fetched = (Omit<Extract<AssetAnswer, { ok: true }>, 'kind'> | MaterialFailure) & {
  refUrl?: string;
  refUrls?: string[];
};

const wordsFor = (marks: Record<string, unknown>) =>
  Object.keys(marks)
    .filter((word) => marks[word])
    .join(' ');

export function createPreviews({ client, stock, pending, intake, root, log, account }: FlowServices) {
  /** Uploaded pictures by request id, because a repeated request must name the same upload. */
  const scratchRefUrls = new RecentMap<string, { url: string; at: number }>(REF_URLS_KEPT);

  async function withJob<Answer>(
    { requestId }: Asked,
    dir: string,
    work: (call: JobCall) => Promise<Answer>,
  ) {
    if (!client) return failed('off');
    return isUuid(requestId) ? work({ client, requestId, dir }) : failed('invalid');
  }

  async function picture(asked: Asked, call: JobCall): Promise<Fetched> {
    const isEarly = !isChurch() && asked.bundle === true;
    const prompt = isEarly
      ? notedPrompt(asked.look, textUpTo(asked.prompt, 2000))
      : textUpTo(asked.prompt, 2000);
    const kept = scratchRefUrls.get(call.requestId);
    const refUrl = kept && Date.now() - kept.at < REF_URL_MS ? kept.url : undefined;
    // Without `bundle`, the picture is drawn without a script, product photos or a check.
    const answer = await aiImageFor(call, {
      prompt,
      refImage: isFlowFile(asked.ref) ? join(call.dir, asked.ref) : undefined,
      refUrl,
      bundle: isEarly,
      planId: cutOrNone(asked.planId, 40),
      refImages: await allPicked(
        intake.scratchPickedPhotos,
        listOf(asked.productRefs).slice(0, PRODUCT_REFS_MAX),
      ),
      check: asked.check === true ? previewCheckList(asked.text, prompt) : undefined,
    });
    if (answer.refUrl && answer.refUrl !== refUrl)
      scratchRefUrls.set(call.requestId, { url: answer.refUrl, at: Date.now() });
    return answer.ok && isEarly
      ? { ...answer, thumb: (await scratchThumbOf(answer.path)) ?? undefined }
      : answer;
  }

  const PICKS: Record<AssetRequest['pick'], (asked: Asked, dir: string) => Promise<Fetched>> = {
    async card({ text, template }) {
      return { ok: true, ...cardFor({ text: textUpTo(text, 400) }, textUpTo(asRecord(template)?.id, 40)) };
    },
    photo: async ({ path, index }, dir) =>
      photoFor(await pickedPhoto(intake.scratchPickedPhotos, path), index, dir),
    stock: ({ query }, dir) => stockFor(query, stock, { dir }),
    image: (asked, dir) => withJob(asked, dir, (call) => picture(asked, call)),
    video: (asked, dir) =>
      withJob(asked, dir, (call) =>
        aiVideoFor(call, pending, {
          prompt: textUpTo(asked.prompt, 2000),
          seconds: asked.seconds === 8 ? 8 : 4,
        }),
      ),
  };

  return {
    async asset(payload: unknown): Promise<AssetAnswer> {
      const asked = asRecord(payload) ?? {};
      const flow = scratchFlowOf(asked.flow);
      const kind = (Object.keys(PICKS) as AssetRequest['pick'][]).find((pick) => pick === asked.pick);
      if (!flow || !kind) return failed('invalid');
      const { refUrl, refUrls, ...answer } = await PICKS[kind](asked, join(root, flow));
      const marks = { refunded: !answer.ok && answer.refunded, ref: refUrl ?? refUrls };
      log('scratch-asset', `${kind} -> ${wordsFor({ [answer.ok ? 'ok' : answer.reason]: true, ...marks })}`);
      return answer.ok ? { ...answer, kind, file: answer.path && basename(answer.path) } : answer;
    },

    async voice(payload: unknown): Promise<VoiceAnswer> {
      const asked = asRecord(payload) ?? {};
      const flow = scratchFlowOf(asked.flow);
      if (!flow) return failed('invalid');
      const heard = !isChurch() && asked.preview === true;
      const [text, voiceId, language] = [
        textUpTo(asked.text, 2000),
        textUpTo(asked.voiceId, 40),
        textUpTo(asked.language, 4),
      ];
      const dir = join(root, flow);
      const wish = { text, voiceId, language, scene: asked.scene, heard, account: account() };
      const answer =
        (heard ? await heardBefore(dir, wish, asked.requestId) : null) ??
        (await withJob(asked, dir, (call) => voiceFor(call, wish)));
      if (!answer.ok) {
        const { reason, refunded, paidFetchFailed }: MaterialFailure = answer;
        log('scratch-voice', wordsFor({ [reason]: true, refunded, 'paid-fetch-failed': paidFetchFailed }));
        return answer;
      }
      log('scratch-voice', wordsFor({ ok: true, skipped: answer.skipped }));
      const sound = heard ? await readPlainFile(answer.path, PREVIEW_AUDIO_MAX) : null;
      return {
        ...answer,
        file: basename(answer.path),
        audioBase64: Buffer.isBuffer(sound) ? sound.toString('base64') : undefined,
      };
    },
  };
}
