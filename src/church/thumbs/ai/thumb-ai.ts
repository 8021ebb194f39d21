// Collects what the server needs for a thumbnail from a sermon's link: words, sound and stills.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { eachLimit } from '#kit/each-limit.ts';
import { fileSize } from '#kit/file-facts.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { failed } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import type { ChurchClient } from '../../hub/server/church-client.ts';
import { fetchLinkCaptions } from '../../sermon/link-captions.ts';
import { resolveSermonRange } from '../../sermon/sermon-range.ts';
import { sermonSection } from '../../sermon/sermon-section.ts';
import { type Fields, isJsonRecord, isVideoSecond } from '../field-checks.ts';
import { namesIn } from '../own-files.ts';
import { FRAME_SIDE, fitsSide, frameAtArgs, fullStillArgs, mimeOf, pngSize } from '../picture-bytes.ts';
import type { FramesProgress } from '../requests.ts';
import { captionPlan, captionText, frameTimes, isWebLink, metaOf } from './material.ts';

const AUDIO_SECONDS = 600;
const AUDIO_MAX_BYTES = 2.5 * 1024 * 1024;
const AUDIO_TIMEOUT_MS = 120_000;
const FRAME_TIMEOUT_MS = 30_000;
const ENCODERS_TIMEOUT_MS = 15_000;
const FRAMES_PARALLEL = 4;
const FRAME_WIDTH = 480;
/**
 * A direct link is reused for this long before yt-dlp is asked again.
 */
const LINK_TTL_MS = 5 * 60_000;
const LINKS_KEEP = 20;
const BODY_MAX_BYTES = 4 * 1024 * 1024;
/**
 * Typed as unknown so that includes accepts a step that hasn't been checked yet.
 */
const STEPS: readonly unknown[] = ['info', 'pick', 'bg'];

/** Low bit rates come first, because they are good enough for speech. */
const AUDIO_FORMAT = '249/139/250/140/251/bestaudio[ext=m4a]/bestaudio';
const VIDEO_FORMAT = 'bv*[height<=720][ext=mp4]/bv*[height<=720]/b[height<=720]';
/** Without `bitexact`, each file contains a random number, and the same question would count as a new order. */
const OPUS = {
  mime: 'audio/ogg',
  name: 'sermon.ogg',
  args: ['-c:a', 'libopus', '-b:a', '16k', '-fflags', '+bitexact', '-flags:a', '+bitexact', '-f', 'ogg'],
};
const AAC = { mime: 'audio/mp4', name: 'sermon.m4a', args: ['-c:a', 'aac', '-b:a', '24k', '-f', 'mp4'] };

export type ThumbAiServices = Pick<
  ChurchDeps,
  | 'normalizeUrl'
  | 'peekMetadata'
  | 'readMetadata'
  | 'runYtDlp'
  | 'runFfmpeg'
  | 'makeTempDir'
  | 'removeTempFor'
>;

/**
 * The stored links and the answer about Opus live as long as the returned object and are shared by
 * its methods. Failures of yt-dlp and ffmpeg arrive as null from the helpers, and the methods turn
 * them into answers with a reason.
 */
export function createThumbAi(deps: ThumbAiServices, client: Pick<ChurchClient, 'thumbAi'>, now = Date.now) {
  const links = new RecentMap<string, { link: string; at: number }>(LINKS_KEEP);
  let opus: boolean | undefined;

  /** Returns the program's output, or null when it failed. */
  const printed = (run: Promise<{ stdout: string }>) => run.then(({ stdout }) => stdout).catch(() => null);
  // A link can name a video and a playlist together, and then just the video is wanted.
  const ytDlp = (args: string[]) => printed(deps.runYtDlp(['--no-playlist', ...args]));
  // ffmpeg can't catch or delay SIGKILL, unlike the usual signal to stop.
  const ffmpeg = (args: string[], timeoutMs: number) =>
    printed(deps.runFfmpeg(args, { timeoutMs, killSignal: 'SIGKILL' }));

  async function withTemp<Result>(work: (dir: string) => Promise<Result>): Promise<Result> {
    const dir = await deps.makeTempDir();
    // The folder is removed after success and failure alike, before the caller gets the result, so
    // work must return bytes and not paths. The file named here is never written: it just tells
    // removeTempFor which folder is meant.
    return work(dir).finally(() => deps.removeTempFor(join(dir, 'thumb-ai.tmp')));
  }

  async function hasOpus(): Promise<boolean> {
    // A failed run leaves undefined, so this call falls back to AAC and the next one asks again. A
    // real yes or no is kept.
    opus ??= (await ffmpeg(['-hide_banner', '-encoders'], ENCODERS_TIMEOUT_MS))?.includes('libopus');
    return opus ?? false;
  }

  // The cached flag tells frame whether a failure may come from an old link. A failed lookup isn't
  // stored, so the next call tries again.
  async function directLink(url: string): Promise<{ link: string; cached: boolean } | null> {
    const known = links.get(url);
    if (known && now() - known.at < LINK_TTL_MS) return { link: known.link, cached: true };
    const lines = (await ytDlp(['--no-warnings', '-g', '-f', VIDEO_FORMAT, url]))?.split('\n');
    // The output can hold notes and more than one address. The first line that is a web address
    // after trimming wins.
    const link = lines?.map((line) => line.trim()).find(isWebLink);
    if (!link) return null;
    links.set(url, { link, at: now() });
    return { link, cached: false };
  }

  /** Returns the picture that ffmpeg wrote, or no bytes when it failed. */
  async function still(args: string[]): Promise<Buffer> {
    const hasRun = (await ffmpeg(args, FRAME_TIMEOUT_MS)) !== null;
    // The output path must be the last argument, because the picture is read from there. A file
    // that can't be read counts as a failed run.
    return (hasRun && (await readFile(args.at(-1)!).catch(() => null))) || Buffer.alloc(0);
  }

  return {
    async source(request: Fields) {
      const url = deps.normalizeUrl(request.url);
      if (!url) return failed('invalid');
      // Information that is already at hand spares a request to the site. A rejected request is
      // answered as a network failure.
      const info = deps.peekMetadata(url) ?? (await deps.readMetadata(url).catch(() => null));
      if (!info) return failed('network');
      const meta = metaOf(url, info);
      const { durationSeconds } = meta;
      const plan = captionPlan(info);
      const events = plan ? await fetchLinkCaptions(deps, url, plan) : [];
      // The span is worked out from the chapters and the caption events, so the captions are
      // fetched first, and without a Korean track the list is empty. If no span is found,
      // captionText gets no range and returns the words of the whole video.
      const sermon = resolveSermonRange({ chapters: info.chapters, captionEvents: events, durationSeconds });
      const section = sermon && sermonSection(sermon, durationSeconds);
      const range = section && { start: section.from, end: section.to };
      return { ok: true, meta, range, captions: captionText(events, range) } as const;
    },

    async audio({ url: sent, start }: Fields) {
      const url = deps.normalizeUrl(sent);
      if (!url || !isVideoSecond(start)) return failed('invalid');
      const form = (await hasOpus()) ? OPUS : AAC;
      return withTemp(async (dir) => {
        // Downloads the whole sound track, because the site limits direct reading by ffmpeg to twice the playing speed.
        const fetched = await ytDlp([
          ...['--no-warnings', '--no-progress', '--no-part', '-f', AUDIO_FORMAT],
          ...['-o', join(dir, 'source.%(ext)s'), url],
        ]);
        // yt-dlp chooses the extension, so the file is found by the start of its name.
        const source = (await namesIn(dir)).find((name) => name.startsWith('source.'));
        if (fetched === null || !source) return failed('network');
        const out = join(dir, form.name);
        // Both -ss and -t stand before -i and so apply to the input: ffmpeg jumps to the start and
        // reads at most 600 seconds from there. The sound becomes mono at 16 kHz, and the progress
        // on the standard output later gives its length.
        const progress = await ffmpeg(
          [
            ...['-v', 'error', '-nostats', '-progress', 'pipe:1', '-y'],
            ...['-ss', start.toFixed(3), '-t', String(AUDIO_SECONDS), '-i', join(dir, source)],
            ...['-vn', '-ac', '1', '-ar', '16000', ...form.args, out],
          ],
          AUDIO_TIMEOUT_MS,
        );
        const size = await fileSize(out);
        if (progress === null || size === 0) return failed('failed');
        // At the requested bit rates, 600 seconds take about 1.2 MB as Opus and 1.8 MB as AAC, so
        // this limit is met only when the encoder goes well beyond its rate.
        if (size > AUDIO_MAX_BYTES) return failed('too-long');
        // The sound can end before 600 seconds: a progress of 200.126 seconds gives 200.13. If the
        // time is absent or zero, the full 600 is reported.
        const seconds = Math.min(AUDIO_SECONDS, roundTo(parseProgress(progress) ?? 0, 2) || AUDIO_SECONDS);
        return { ok: true, mime: form.mime, base64: await readFile(out, 'base64'), seconds } as const;
      });
    },

    async frames({ url: sent, start, end, count }: Fields, send: (progress: FramesProgress) => void) {
      const url = deps.normalizeUrl(sent);
      const isSpan = isVideoSecond(start) && isVideoSecond(end) && end > start;
      // The count just has to be finite, because frameTimes rounds it and keeps it within 8 and
      // 48.
      if (!url || !isSpan || !Number.isFinite(count)) return failed('invalid');
      const times = frameTimes({ start, end }, count as number);
      // The link is looked up once before the parallel work, so the stills don't each start
      // yt-dlp.
      const direct = await directLink(url);
      if (!direct) return failed('network');
      const taken = await withTemp((dir) => {
        let done = 0;
        // The page gets a 0 first, then one message per still. They count finished stills, so the
        // number rises steadily even when a later still is ready before an earlier one.
        send({ stage: 'frames', done, total: times.length });
        return eachLimit(times, FRAMES_PARALLEL, async (t, index) => {
          // Several stills are written at the same time, so each needs its own name. A height of
          // -2 keeps the proportions and gives an even number.
          const small = ['-vf', `scale=${FRAME_WIDTH}:-2`, '-q:v', '4', join(dir, `frame-${index}.jpg`)];
          const bytes = await still([...frameAtArgs(direct.link, t), ...small]);
          send({ stage: 'frames', done: ++done, total: times.length });
          return { t, bytes };
        });
      });
      // Failed stills are left out, so the list can be shorter than the announced total. Each
      // picture carries its own time for that reason.
      const frames = taken.filter(({ bytes }) => mimeOf(bytes) === 'image/jpeg');
      if (frames.length > 0) return { ok: true, frames } as const;
      // When no still at all succeeded, the link is the likely cause, so the next request must
      // look up a new one.
      links.delete(url);
      return failed('failed');
    },

    async frame({ url: sent, t }: Fields) {
      const url = deps.normalizeUrl(sent);
      if (!url || !isVideoSecond(t)) return failed('invalid');
      return withTemp(async (dir) => {
        // A stored link may have expired, so a new one is tried once.
        for (let tries = 0; tries < 2; tries++) {
          const direct = await directLink(url);
          if (!direct) return failed('network');
          const bytes = await still(fullStillArgs(direct.link, t, join(dir, 'frame.png')));
          const size = pngSize(bytes);
          // A picture that was read but doesn't fit the side limit ends the search, because
          // another link wouldn't change its size.
          if (size) return fitsSide(size, FRAME_SIDE) ? ({ ok: true, bytes } as const) : failed('failed');
          // The link must be dropped before the second round, or directLink would return the same
          // one. If it was new already, there is no second round.
          links.delete(url);
          if (!direct.cached) break;
        }
        return failed('failed');
      });
    },

    async call({ body }: Fields) {
      const isStep =
        isJsonRecord(body, BODY_MAX_BYTES) && body.kind === 'church-thumb' && STEPS.includes(body.step);
      // Other fields of the step aren't examined here.
      return isStep ? client.thumbAi(body) : failed('invalid');
    },
  };
}
