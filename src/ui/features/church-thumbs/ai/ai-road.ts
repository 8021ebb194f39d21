// Makes a thumbnail from a sermon's link. Most server steps are optional: only an unreadable link, an expired sign-in
// or a failed save stop the process.
import type { ThumbStepBody, ThumbSteps } from '#church/thumbs/ai/steps.ts';
import type { SermonSpan, SermonStill } from '#church/thumbs/requests.ts';
import { CARD_TITLE_MAX, firstLetters, oneLine, PREACHER_FIELD_MAX } from '#church/thumbs/thumb-limits.ts';
import { normalizeYouTubeVideoUrl } from '#projects/youtube-link.ts';
import { type FailedAnswer, failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { askForOthers, giveBack, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { newDoc, previewOf } from '../cards.ts';
import { answered, church } from '../core-calls.ts';
import { AI, failureOf } from '../ko-thumbs.ts';
import { cutOut, keepPicture } from '../pictures.ts';
import { type ThumbDoc, withBackground, withPhoto, withText } from '../thumb-doc.ts';

const STILLS = 12;
/** Assumed length in seconds of a video that doesn't state its own. */
const GUESSED_SECONDS = 600;
const ROLE = /^(.+?)\s*((?:담임|원로|협동|부)?(?:목사|전도사|강도사|선교사|장로))님?$/;

export interface Watcher {
  tell(work: keyof typeof AI.work, percent?: number | null): void;
  /** Aborted when the user leaves, so that no further step is paid for. */
  signal: AbortSignal;
}

export interface Sermon {
  url: string;
  span: SermonSpan;
  text: ThumbDoc['text'];
}

const base64Of = (bytes: Uint8Array) => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
const lineOf = (value: unknown, most: number) =>
  typeof value === 'string' ? firstLetters(oneLine(value), most) : '';
const ofLink = (answer: FailedAnswer) => (answer.reason === 'network' ? failed('link-network') : answer);

async function ask<Step extends keyof ThumbSteps>(
  step: Step,
  sent: ThumbSteps[Step]['sent'],
  signal: AbortSignal,
): Promise<
  OkAnswer<{
    told: { [Field in keyof ThumbSteps[Step]['answer']]?: unknown };
    giveBack(): void;
    noteSaved(): void;
  }>
> {
  if (signal.aborted) return failed('cancelled');
  const body = { kind: 'church-thumb', step, ...sent } as ThumbStepBody;
  const answer = await askForOthers(() => church().thumbAiCall({ body }));
  if (!answer.ok) return answer;
  // Whoever has left hasn't seen it, so the same question gets it. A background still comes with its card.
  if (signal.aborted && step !== 'bg') void giveBack(answer);
  return {
    ok: true,
    told: asRecord(answer.body) ?? {},
    giveBack: () => void giveBack(answer),
    noteSaved: () => noteSaved(answer),
  };
}

export async function readSermon(
  link: string,
  { tell, signal }: Watcher,
): Promise<OkAnswer<{ sermon: Sermon; note?: string }>> {
  const url = normalizeYouTubeVideoUrl(link.trim());
  if (!url) return failed('not-link');
  tell('source');
  const source = await church().thumbAiSource({ url });
  if (!source.ok) return ofLink(source);
  const { meta, captions } = source;
  const span = source.range ?? { start: 0, end: meta.durationSeconds || GUESSED_SECONDS };

  async function askInfo() {
    if (!captions) tell('audio');
    const sound = captions ? null : await church().thumbAiAudio({ url: meta.url, start: span.start });
    if (sound && !sound.ok) return ofLink(sound);
    tell('info');
    return ask(
      'info',
      sound ? { meta, audio: { mime: sound.mime, base64: sound.base64 } } : { meta, captions: captions! },
      signal,
    );
  }
  const info = await askInfo();
  if (!info.ok && info.reason === 'login') return info;
  const told = info.ok ? info.told : {};
  const preacher = lineOf(told.preacher, PREACHER_FIELD_MAX);
  const [, name = preacher, role = ''] = ROLE.exec(preacher) ?? [];
  const title = lineOf(told.title, CARD_TITLE_MAX) || lineOf(meta.title, CARD_TITLE_MAX);
  const text = { label: '', title, verse: lineOf(told.scripture, CARD_TITLE_MAX), name, role };
  return {
    ok: true,
    sermon: { url, span, text },
    note: info.ok ? undefined : AI.notFound(failureOf(info).text),
  };
}

export interface Stills {
  stills: SermonStill[];
  /** The time of the still that the server rates highest. Undefined while its answer is missing. */
  best: number | null | undefined;
}

async function takeStills({ url, span }: Sermon, { tell }: Watcher) {
  tell('frames', 0);
  const unlisten = church().onThumbProgress((progress) => {
    if ('stage' in progress) tell('frames', (100 * progress.done) / progress.total);
  });
  const taken = await church()
    .thumbAiFrames({ url, ...span, count: STILLS })
    .finally(unlisten);
  if (!taken.ok) return taken.reason === 'failed' ? failed('no-stills') : ofLink(taken);
  return { ok: true as const, stills: taken.frames };
}

/** The stills that were taken before are only rated. */
export async function gatherStills(
  sermon: Sermon,
  watcher: Watcher,
  before?: SermonStill[],
): Promise<OkAnswer<Stills>> {
  const taken = before ? { ok: true as const, stills: before } : await takeStills(sermon, watcher);
  if (!taken.ok) return taken;
  const { stills } = taken;
  watcher.tell('pick');
  const sent = { stills: stills.map(({ t, bytes }) => ({ t, base64: base64Of(bytes) })) };
  const pick = await ask('pick', sent, watcher.signal);
  const best = pick.ok ? (stills.find(({ t }) => t === pick.told.t)?.t ?? null) : undefined;
  return { ok: true, stills, best };
}

/** Call `giveBack` when the card can't be saved. The next attempt then gets this background. */
async function drawBackground(
  { text: { title, verse: scripture } }: Sermon,
  signal: AbortSignal,
): Promise<OkAnswer<{ id: string; giveBack(): void; noteSaved(): void }>> {
  const answer = await ask('bg', { title, scripture, size: 'wide' }, signal);
  if (!answer.ok) return answer;
  const data = `data:application/octet-stream;base64,${answer.told.base64}`;
  const picture = await fetch(data).then(
    (fetched) => fetched.blob(),
    () => null,
  );
  const kept = picture ? await keepPicture(picture, 'bg') : failed('not-picture');
  if (kept.ok) return { ...answer, ...kept };
  if (kept.reason === 'not-picture') return failed('failed');
  answer.giveBack();
  return kept;
}

/** `notes` list what is missing from the card. */
export async function makeCard(
  sermon: Sermon,
  { t, cuts }: { t: number; cuts: boolean },
  { tell, signal }: Watcher,
): Promise<OkAnswer<{ id: string; notes: string[] }>> {
  const { url, text } = sermon;
  tell('frame');
  const frame = await church().thumbAiFrame({ url, t });
  if (!frame.ok) return ofLink(frame);
  const photo = await church().thumbPhoto({ bytes: frame.bytes, kind: 'photo' });
  if (!photo.ok) return photo;
  let doc = withPhoto(withText(await newDoc(), text), photo.id);
  const notes: string[] = [];
  if (cuts && !signal.aborted) {
    tell('cutout');
    const cutout = await cutOut(photo.id, ({ phase, percent }) => tell(phase, percent));
    if (cutout.ok) doc = withPhoto(doc, photo.id, cutout.id, cutout.box);
    else notes.push(failureOf(cutout).text);
  }
  tell('bg');
  const background = await drawBackground(sermon, signal);
  // When a background was already paid for, its card is made even if the user has left.
  if (!background.ok && signal.aborted) return background;
  if (background.ok) doc = withBackground(doc, background.id);
  else notes.push(AI.noBackground);
  const id = crypto.randomUUID();
  const preview = await previewOf(doc, 'wide');
  const saved = await answered(church().thumbCardSave({ id, doc, size: 'wide', ai: true, preview }));
  if (saved.ok) {
    if (background.ok) background.noteSaved();
    return { ok: true, id, notes };
  }
  if (background.ok) background.giveBack();
  return saved;
}
