// Lets the server read a design from pictures, and saves it as a template of the user.
import { randomUUID } from 'node:crypto';
import type { OwnServer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { designSubsetProblem } from '#shared/project/looks/template-check.ts';
import { DESIGN_DEFAULTS, type Template, type TemplateDesign } from '#shared/project/looks/templates.ts';
import { asRecord, isText, listOf } from '#shared/record.ts';
import type { ReferenceAnswer, SaveAnswer } from '../requests.ts';
import { dataUrlOf, isReferenceImages, type ReferenceImage } from './reference-images.ts';
import { type VideoStills, youtubeVideoId } from './video-stills.ts';

const TIMEOUT_MS = 65_000;
const MAX_RESPONSE_BYTES = 256 * 1024;
const SUPPORT_CACHE_MS = 5 * 60_000;
const MAX_NOTES = 4;
const REFUSALS: Record<number, string> = { 401: 'auth', 404: 'unavailable', 503: 'unavailable' };
const SAVED_NOTICE = '디자인을 다 읽었습니다. 내 템플릿에 저장했습니다.';

type Fields = Record<string, unknown>;

const referenceTemplateName = (channel: string | null) =>
  channel ? `따라 · ${[...channel].slice(0, 12).join('')}` : '따라 만든 디자인';

/** The user's own templates may contain paths of this machine, but an answer from outside may not. */
function withoutAssetPaths(answered: Fields): Fields {
  const { intro: _, ...design } = answered;
  const [brand, outro] = [asRecord(design.brand), asRecord(design.outro)];
  if (brand) {
    const { markPath: _, ...rest } = brand;
    design.brand = Object.keys(rest).length > 0 ? rest : undefined;
  }
  if (outro) {
    const { videoPath: _, ...rest } = outro;
    design.outro = rest;
  }
  if (asRecord(design.background)?.kind === 'image') design.background = undefined;
  return design;
}

/** Each field is checked separately, so an invalid one only loses itself. Returns null when none is left. */
function designFromReference(answered: Fields): TemplateDesign | null {
  const kept = Object.entries(withoutAssetPaths(answered)).filter(
    ([key, value]) => value !== undefined && designSubsetProblem({ [key]: value }) === null,
  );
  return kept.length > 0 ? { ...DESIGN_DEFAULTS, ...Object.fromEntries(kept) } : null;
}

interface ReferenceServices {
  server: Pick<OwnServer, 'call' | 'health'>;
  stills: VideoStills;
  save(template: Template): Promise<SaveAnswer>;
  /** Lets the same request get the server's answer again, without another reading. */
  noteUnstored(): void;
  notifyIfAway(body: string): unknown;
}

export function createDesignReference({
  server,
  stills,
  save,
  noteUnstored,
  notifyIfAway,
}: ReferenceServices) {
  /** `videoId` is set for the stills of a video. One of them can come too late, and it's the same wish without it. */
  async function analyze(
    images: ReferenceImage[],
    videoId?: string,
  ): Promise<OkAnswer<{ design: Fields; notes: string[]; order?: string }>> {
    const answer = await server.call({
      ...(videoId && { wish: videoId }),
      path: '/api/design-reference',
      json: { images: images.map(({ mimeType, data }) => ({ mimeType, data })), language: 'ko' },
      bearer: 'required',
      timeoutMs: TIMEOUT_MS,
      maxBytes: MAX_RESPONSE_BYTES,
    });
    if (answer.kind === 'no-token') return failed('auth');
    if (answer.kind === 'no-space') return failed('space');
    if (answer.kind === 'refused') return failed(REFUSALS[answer.status] ?? 'failed');
    if (answer.kind !== 'ok') return failed(answer.kind === 'too-big' ? 'failed' : 'unavailable');
    const { design: given, notes } = asRecord(answer.body) ?? {};
    const design = asRecord(given);
    return design && Object.keys(design).length > 0
      ? { ok: true, design, notes: listOf(notes).filter(isText).slice(0, MAX_NOTES), order: answer.requestId }
      : failed('failed');
  }

  async function gather(
    payload: unknown,
  ): Promise<[images: ReferenceImage[], channel: string | null, videoId?: string] | null> {
    const { kind, url, images } = asRecord(payload) ?? {};
    if (kind === 'image') return isReferenceImages(images) ? [images, null] : null;
    const id = kind === 'youtube' && youtubeVideoId(url);
    return id ? Promise.all([stills.fetchYoutubeFrames(id), stills.fetchYoutubeAuthor(id), id]) : null;
  }

  return {
    async supported(): Promise<boolean> {
      const health = await server.health({ keepMs: SUPPORT_CACHE_MS, failKeepMs: SUPPORT_CACHE_MS });
      return health?.features.includes('design-reference') ?? false;
    },

    async fromReference(payload: unknown): Promise<ReferenceAnswer> {
      const gathered = await gather(payload);
      if (!gathered) return failed('invalid');
      const [images, channel, videoId] = gathered;
      if (!images[0]) return failed('failed');
      const read = await analyze(images, videoId);
      if (!read.ok) return read;
      const design = designFromReference(read.design);
      if (!design) return failed('failed');
      // The same order can bring its answer again, for example after the page was reloaded. It is one template.
      const id = `ref-${(read.order ?? randomUUID()).slice(0, 8)}`;
      const template = { id, name: referenceTemplateName(channel), builtIn: false, design };
      const saved = await save(template).catch(() => failed('failed'));
      if (!saved.ok) {
        noteUnstored();
        return failed(saved.reason === 'limit' ? 'limit' : 'unsaved');
      }
      notifyIfAway(SAVED_NOTICE);
      return { ok: true, template, notes: read.notes, preview: dataUrlOf(images[0]) };
    },
  };
}
