// Asks the server to align the open clip's lyrics. That takes minutes, so the result also reaches a project that was
// closed meanwhile.
import type { LyricSyncRequest, LyricSyncResult } from '#church/worship/requests.ts';
import { focusCommands } from '#church/worship/sheet/focus-cuts.ts';
import { lyricsFromAnswer } from '#church/worship/sheet/lyric-lines.ts';
import { failed } from '#shared/answer.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { lyricLinesOf } from '#shared/project/captions/lyric-captions.ts';
import { oneOf, same } from '#shared/project/checks/fields.ts';
import type { Clip, FramePart, LyricLine, Lyrics, Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { userKey } from '#ui/account/auth-store.ts';
import { allSaved } from '#ui/editor/project/activity.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askForOthers, giveBack, keepAnswer, noteSaved, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { repeatLater } from '#ui/kit/state/repeat-later.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { handTiming } from './hand-timing-store.ts';
import { AI } from './ko-worship.ts';

export type LyricMode = keyof typeof AI.modes;

/** What the server was asked for a clip. It is kept until the lyrics are saved in the clip, also through a restart. */
interface OrderedLyrics {
  user: string;
  projectId: string;
  clipId: string;
  request: LyricSyncRequest;
  /** The lines and frames that the clip had then. What the user has set by hand since stays. */
  lines: readonly LyricLine[];
  frames: readonly FramePart[];
}

const ORDERED_KEY = 'ordered-lyrics';
const EARLIER_KEY = 'earlier-clip-lyrics';
const CHOICES_KEY = 'lyric-choices';

/** What was asked for last. The same press after a restart then gets the lyrics that are paid for. */
function lastChoices() {
  const { mode, hints, focus } = asRecord(readKept(CHOICES_KEY)) ?? {};
  return {
    mode: oneOf(Object.keys(AI.modes) as LyricMode[])(mode) ?? 'sync',
    hints: typeof hints === 'string' ? hints : '',
    focus: focus === true,
  };
}

export const aiLyrics = createStore({
  ...lastChoices(),
  /** The clip that the server is working on. */
  runningFor: null as string | null,
  failure: null as { clipId: string; reason: string } | null,
  /** The clip whose lyrics have come, and lie behind those that the user has set by hand meanwhile. */
  cameBehind: null as string | null,
  /** By clip id. Null once the lyrics have come. */
  ordered: readAnswers<OrderedLyrics | null>(ORDERED_KEY) as Readonly<Record<string, OrderedLyrics | null>>,
  /** The lyrics that the server's have replaced, by clip id. They may be paid for. */
  earlier: readAnswers<Earlier<Lyrics>>(EARLIER_KEY) as Readonly<Record<string, Earlier<Lyrics>>>,
});

function lyricsOf(clip: Clip): Lyrics | null {
  const lines = lyricLinesOf(clip);
  return lines.length > 0 ? { ...clip.lyrics, lines } : null;
}

const shownOf = (lyrics: Lyrics | null) => lyrics?.lines.map(({ text, time }) => [text, time]);

/** Undo may have brought one of them back already, and the server may have found the same again. */
export const earlierLyrics = (clip: Clip, { earlier } = aiLyrics.get()) =>
  (earlier[clip.id] ?? []).filter((lyrics) => !same(shownOf(lyrics), shownOf(lyricsOf(clip))));

function keepEarlier(clipId: string, earlier: Earlier<Lyrics>): void {
  aiLyrics.set({ earlier: { ...aiLyrics.get().earlier, [clipId]: earlier } });
  keepAnswer(EARLIER_KEY, clipId, earlier);
}

export function takeLyricsBack(clip: Clip): void {
  const { latest: lyrics, earlier } = takeBack(earlierLyrics(clip), lyricsOf(clip));
  if (!lyrics) return;
  keepEarlier(clip.id, earlier);
  aiLyrics.set({ cameBehind: null });
  editor.dispatch({ type: 'set-caption-lyrics', clipId: clip.id, lyrics, anew: true });
}

/** Whether the user has set other times since, or written other lyrics than those that were heard anew. */
function isByHand(clip: Clip, { lines, request }: OrderedLyrics): boolean {
  const look = ({ text, time }: LyricLine) => [time, request.lines!.length === 0 && text];
  return !same(lyricLinesOf(clip).map(look), lines.map(look));
}

/** Returns null when the clip no longer exists. */
function editsFor({ clips, source, name }: Project, order: OrderedLyrics, answer: LyricSyncResult) {
  const { clipId, request, frames } = order;
  const clip = clips.find((each) => each.id === clipId);
  if (!clip || !source) return null;
  const fit = 'focusAsked' in answer ? answer : null;
  const isHeard = !fit || fit.words !== null;
  const sent = request.lines!.length > 0 ? order.lines : [];
  const isBehind = isHeard && isByHand(clip, order);
  const lines = isBehind ? sent : lyricLinesOf(clip);
  const lyrics = lyricsFromAnswer({ ...clip.lyrics, lines }, sent, answer);

  const segments = clip.segments.filter(({ frame }) => !frame || frames.some((each) => same(each, frame)));
  const moments = fit?.focus?.moments ?? [];
  const commands = focusCommands({ ...clip, segments }, moments, source.width / source.height);
  const framed = commands.filter(({ type }) => type === 'set-segment-frame').length;
  // Comes after the splits, which would otherwise divide a line's words between two cuts.
  if (isHeard && !isBehind) commands.push({ type: 'set-caption-lyrics', clipId, lyrics, anew: true });
  if (fit?.title && clip.title === name) commands.push({ type: 'rename-clip', clipId, title: fit.title });

  const others = earlierLyrics(clip).filter((each) => !same(shownOf(each), shownOf(lyrics)));
  const timed = lyrics.lines.filter(({ time }) => time).length;
  const told = [
    !isBehind && (isHeard ? AI.timed(timed) : AI.noWords),
    framed > 0 ? AI.framed(framed) : fit?.focusAsked && !fit.focus && AI.notFramed,
  ];
  return {
    commands,
    isBehind,
    // Whoever undoes the answer to compare finds it again behind the others.
    earlier: isBehind ? [...others, lyrics] : [lyrics, ...withReplaced(others, lyricsOf(clip))],
    told: told.filter(Boolean).join('. '),
  };
}

const setOrdered = (clipId: string, order: OrderedLyrics | null) =>
  aiLyrics.set({ ordered: { ...aiLyrics.get().ordered, [clipId]: order } });

function forgetOrdered(clipId: string): void {
  // The user may have pressed again meanwhile.
  if (!aiLyrics.get().ordered[clipId]) keepAnswer(ORDERED_KEY, clipId, null);
}

/** Returns the reason when it can't be laid in now. */
async function layIn(order: OrderedLyrics, answer: LyricSyncResult) {
  const { projectId, clipId } = order;
  let edits = null as ReturnType<typeof editsFor>;
  const placed = await changeProject(projectId, (now) => {
    edits = editsFor(now, order, answer);
    return edits?.commands ?? null;
  });
  if (placed === 'unfit' || placed === 'gone') void giveBack(answer);
  else if (edits) {
    keepEarlier(clipId, edits.earlier);
    if (edits.isBehind) aiLyrics.set({ cameBehind: clipId });
  }
  setOrdered(clipId, null);
  // Until then, a power cut would take them out of the clip again.
  void allSaved().then(() => {
    if (placed === 'placed') noteSaved(answer);
    forgetOrdered(clipId);
  });
  if (placed === 'placed' && edits?.told && editor.get().project.id === projectId)
    editor.say(edits.told, { undo: true });
  return placed === 'waiting' ? placed : null;
}

const ask = (request: LyricSyncRequest) =>
  qxDesktop!.church!.worshipLyricSync(request).catch(() => failed('failed'));

/** With these reasons, nothing can arrive any more. */
const ENDS = ['gone', 'invalid'];

/** Lyrics that were ordered before are being fetched. Resolves with the id of their clip once they are there. */
let fetching: Promise<string | null> | null = null;

async function fetchOrdered(order: OrderedLyrics): Promise<string | null> {
  const { clipId, request } = order;
  const answer = await ask({ ...request, onlyOpen: true });
  if (answer.ok) {
    const reason = await layIn(order, answer);
    aiLyrics.set({ failure: reason ? { clipId, reason } : null });
    return clipId;
  }
  if (ENDS.includes(answer.reason ?? '')) {
    setOrdered(clipId, null);
    forgetOrdered(clipId);
    aiLyrics.set({ failure: aiLyrics.get().failure ?? { clipId, reason: 'lost' } });
  }
  return null;
}

const fetchLater = (clipId: string) =>
  repeatLater(`lyrics ${clipId}`, async () => {
    const order = aiLyrics.get().ordered[clipId];
    if (order?.user !== userKey()) return true;
    // One request runs at a time, and lines that are being timed by hand stay.
    if (aiLyrics.get().runningFor || fetching || handTiming.get().next !== null) return false;
    fetching = fetchOrdered(order).finally(() => {
      fetching = null;
    });
    await fetching;
    return !aiLyrics.get().ordered[clipId];
  });

/** Fetches what this user ordered before the window was closed. */
export function fetchOrderedLyrics(): void {
  for (const clipId of Object.keys(aiLyrics.get().ordered)) void fetchLater(clipId);
}

export async function askAboutLyrics(): Promise<void> {
  const { project, clip } = editor.get();
  const { mode, hints, focus, runningFor } = aiLyrics.get();
  if (!clip || !project.source || runningFor) return;
  const lines = lyricLinesOf(clip);
  const request = {
    projectId: project.id,
    path: project.source.path,
    seconds: project.source.durationSeconds,
    lines: mode === 'transcribe' ? [] : lines.map(({ text }) => text),
    mode: mode === 'sync' ? undefined : mode,
    // What only other modes use stays out, or the same wish would look like another one.
    hints: mode === 'sync' ? [] : hints.split(','),
    focus: mode === 'fit' && focus,
  };
  aiLyrics.set({ runningFor: clip.id, failure: null, cameBehind: null });
  writeKept(CHOICES_KEY, { mode, hints, focus });
  // What was ordered before may come just now.
  if ((await fetching) === clip.id) return aiLyrics.set({ runningFor: null });
  const frames = clip.segments.flatMap(({ frame }) => frame ?? []);
  const order = { user: userKey(), projectId: project.id, clipId: clip.id, request, lines, frames };
  setOrdered(clip.id, order);
  keepAnswer(ORDERED_KEY, clip.id, order);
  const answer = await askForOthers(() => ask(request));
  const reason = answer.ok ? await layIn(order, answer) : (answer.reason ?? 'failed');
  // The panel says that lyrics come whose answer was lost.
  const isFailure = reason && reason !== 'late';
  aiLyrics.set({ runningFor: null, failure: isFailure ? { clipId: clip.id, reason } : null });
  if (!answer.ok) void fetchLater(clip.id);
}
