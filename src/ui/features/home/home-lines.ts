import { type DraftReason, REASONS } from '#channel/drafts/draft-rules.ts';
import type { AutoDraftRun } from '#channel/drafts/requests.ts';
import { isVideoId } from '#channel/fetched-fields.ts';
import type { ChannelWatchState } from '#channel/watch/requests.ts';
import { isChannelId } from '#channel/watch/watch-rules.ts';
import type { FfmpegNeed } from '#media/ffmpeg/check-ffmpeg.ts';
import type { UpdateState } from '#server/requests.ts';
import { integer, listOf, oneOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { asRecord, isText } from '#shared/record.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { AUTO_DRAFT, DATES, DRAFT_REASONS, FFMPEG, UPDATE } from './ko-home.ts';

// ── Dates ───────────────────────────────────────────────────────────────────────────────────────────────

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/** Formats a date relative to today. Empty for an invalid date. */
export function dateText(time: string, now: Date): string {
  const date = new Date(time);
  const passed = now.getTime() - date.getTime();
  if (Number.isNaN(passed)) return '';
  if (passed < MINUTE_MS) return DATES.now;
  if (passed < HOUR_MS) return DATES.minutes(Math.floor(passed / MINUTE_MS));
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (date.toDateString() === now.toDateString()) return DATES.hours(Math.floor(passed / HOUR_MS));
  if (date >= yesterday) return DATES.yesterday;
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return year === now.getFullYear() ? DATES.day(month, day) : DATES.year(year, month, day);
}

// ── The machine's FFmpeg ────────────────────────────────────────────────────────────────────────────────

/** Says what is wrong with the installed programs and what to install. */
export function ffmpegLine(need: FfmpegNeed): { text: string; detail: string } {
  const platform = globalThis.qxDesktop?.platform;
  const install = (what: string) => FFMPEG.install(what, platform);
  switch (need.kind) {
    case 'install':
      return { text: FFMPEG.none, detail: install('FFmpeg를') };
    case 'newer':
      return { text: FFMPEG.old, detail: install(`FFmpeg ${need.oldest} 이상을`) };
    case 'libraries':
      return { text: FFMPEG.partial, detail: install(`FFmpeg(${need.names.join(', ')} 포함)를 새로`) };
    case 'speech':
      return { text: FFMPEG.noSpeech, detail: FFMPEG.noSpeechNext(platform) };
  }
}

// ── A new version of the application ────────────────────────────────────────────────────────────────────

interface UpdateLine {
  text: string;
  action: keyof typeof UPDATE.actions | null;
}

export function updateLine(state: UpdateState | null): UpdateLine | null {
  if (!state) return null;
  const { supported, phase, disabledReason, errorAsked, errorMessage } = state;
  if (phase === 'disabled')
    return supported && disabledReason === 'read-only-location'
      ? { text: UPDATE.readOnly(globalThis.qxDesktop?.platform), action: null }
      : null;
  if (!supported) return null;
  if (phase === 'available') return { text: UPDATE.available(state.latestVersion ?? ''), action: 'download' };
  if (phase === 'downloading')
    return { text: UPDATE.downloading(runningPercent(state.downloadPercent)), action: null };
  if (phase === 'downloaded')
    return { text: state.installBlocked ? UPDATE.busy : UPDATE.ready, action: 'install' };
  return phase === 'error' && errorAsked && errorMessage ? { text: errorMessage, action: 'retry' } : null;
}

// ── New videos of watched channels ──────────────────────────────────────────────────────────────────────

export function isChannelWatchState(value: unknown): value is ChannelWatchState {
  const { max, channels, pending } = asRecord(value) ?? {};
  if (integer(1)(max) === null || !Array.isArray(channels) || !Array.isArray(pending)) return false;
  return (
    channels.length <= (max as number) &&
    channels.every((row) => {
      const { id, title, autoDraft } = asRecord(row) ?? {};
      return isChannelId(id) && isText(title) && (autoDraft === undefined || autoDraft === true);
    }) &&
    pending.every((row) => {
      const { videoId, title, channelTitle } = asRecord(row) ?? {};
      return isVideoId(videoId) && isText(title) && isText(channelTitle);
    })
  );
}

// ── Drafts that are made unseen ─────────────────────────────────────────────────────────────────────────

interface AutoDraftLine {
  kind: 'ready' | 'working' | 'queued' | 'note';
  text: string;
  open?: string;
}

const readDrafts = recordOf<{
  ready: string[];
  queued: number;
  working: unknown;
  note: { reason: DraftReason; title: string };
}>({
  ready: listOf(text(1)),
  queued: integer(0),
  working: (value) => value || null,
  note: recordOf({ reason: oneOf(REASONS), title: text() }, { required: ['reason'] }),
});

export function autoDraftLine(state: unknown): AutoDraftLine | null {
  const { ready = [], queued = 0, working, note } = readDrafts(state) ?? {};
  if (ready.length > 0) return { kind: 'ready', text: AUTO_DRAFT.ready(ready.length), open: ready[0] };
  if (working) return { kind: 'working', text: AUTO_DRAFT.working };
  if (queued > 0) return { kind: 'queued', text: AUTO_DRAFT.queued(queued) };
  return note ? { kind: 'note', text: AUTO_DRAFT.note(note.title ?? '', DRAFT_REASONS[note.reason]) } : null;
}

const MAX_TITLE_CHARS = 40;

export function autoDraftRunLine({ at, video, clips, result, reason }: AutoDraftRun): string {
  const date = new Date(at);
  const two = (value: number) => String(value).padStart(2, '0');
  const time = `${date.getMonth() + 1}/${date.getDate()} ${two(date.getHours())}:${two(date.getMinutes())}`;
  const title = video.length > MAX_TITLE_CHARS ? `${video.slice(0, MAX_TITLE_CHARS - 1)}…` : video;
  const why = reason ?? (result === 'failed' && result);
  const detail = result === 'made' ? clips > 0 && AUTO_DRAFT.clips(clips) : why && DRAFT_REASONS[why];
  return [time, title ? `「${title}」` : AUTO_DRAFT.noTitle, AUTO_DRAFT.results[result], detail]
    .filter(Boolean)
    .join(' · ');
}
