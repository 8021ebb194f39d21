// Makes a thumbnail from a sermon's link. Most server steps are optional: only an unreadable link, an expired sign-in
// or a failed save stop the process.
import type { ThumbStepBody, ThumbSteps } from '#church/thumbs/ai/steps.ts';
import type { SermonSpan, SermonStill } from '#church/thumbs/requests.ts';
import { CARD_TITLE_MAX, firstLetters, oneLine, PREACHER_FIELD_MAX } from '#church/thumbs/thumb-limits.ts';
import { normalizeYouTubeVideoUrl } from '#projects/youtube-link.ts';
import { type FailedAnswer, failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { askForOthers, giveBack, keepAnswer, noteSaved, readAnswers } from '#ui/kit/state/kept-answers.ts';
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
  link: string,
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
  const answer = await askForOthers(() => church().thumbAiCall({ body, link }));
  if (!answer.ok) return answer;
  return {
    ok: true,
    told: asRecord(answer.body) ?? {},
    giveBack: () => void giveBack(answer),
    noteSaved: () => noteSaved(answer),
  };
}

const KEY = 'sermon-thumbs';

/** What a link was once asked stays known, because the dialog may be closed before the answer comes. */
async function askOnce<Step extends 'info' | 'pick'>(
  step: Step,
  url: string,
  sent: ThumbSteps[Step]['sent'],
  signal: AbortSignal,
): ReturnType<typeof ask<Step>> {
  const answer = await ask(step, url, sent, signal);
  if (answer.ok) keepAnswer(KEY, `${step} ${url}`, answer.told);
  return answer;
}
const known = (what: 'info' | 'pick' | 'text', url: string) => asRecord(readAnswers(KEY)[`${what} ${url}`]);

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
    const before = known('info', url!);
    if (before) return { ok: true as const, told: before };
    if (!captions) tell('audio');
    const sound = captions ? null : await church().thumbAiAudio({ url: meta.url, start: span.start });
    if (sound && !sound.ok) return ofLink(sound);
    tell('info');
    return askOnce(
      'info',
      url!,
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
    sermon: { url, span, text: { ...text, ...known('text', url) } },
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
  const [{ url }, { tell, signal }] = [sermon, watcher];
  const taken = before ? { ok: true as const, stills: before } : await takeStills(sermon, watcher);
  if (!taken.ok) return taken;
  const { stills } = taken;
  const bestOf = (told: unknown) => stills.find(({ t }) => t === asRecord(told)?.t)?.t ?? null;
  const told = bestOf(known('pick', url));
  if (told !== null) return { ok: true, stills, best: told };
  tell('pick');
  const sent = { stills: stills.map(({ t, bytes }) => ({ t, base64: base64Of(bytes) })) };
  const pick = await askOnce('pick', url, sent, signal);
  return { ok: true, stills, best: pick.ok ? bestOf(pick.told) : undefined };
}

/** Call `giveBack` when the card can't be saved. The next attempt then gets this background. */
async function drawBackground(
  { url, text: { title, verse: scripture } }: Sermon,
  signal: AbortSignal,
): Promise<OkAnswer<{ id: string; giveBack(): void; noteSaved(): void }>> {
  const answer = await ask('bg', url, { title, scripture, size: 'wide' }, signal);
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
  // The background is drawn for this title. Without it, another one would be paid for after a power cut.
  keepAnswer(KEY, `text ${url}`, text);
  const background = await drawBackground(sermon, signal);
  // When a background was already paid for, its card is made even if the user has left.
  if (!background.ok && signal.aborted) return background;
  if (background.ok) doc = withBackground(doc, background.id);
  else notes.push(AI.noBackground(failureOf(background).text));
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
