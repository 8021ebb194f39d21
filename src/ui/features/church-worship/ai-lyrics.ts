// Asks the server to align the open clip's lyrics. That takes minutes, so the result is kept if the user closes the
// project.
import type { LyricSyncResult } from '#church/worship/requests.ts';
import { focusCommands } from '#church/worship/sheet/focus-cuts.ts';
import { lyricsFromAnswer } from '#church/worship/sheet/lyric-lines.ts';
import { failed } from '#shared/answer.ts';
import { lyricLinesOf } from '#shared/project/captions/lyric-captions.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { LyricLine } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { AI } from './ko-worship.ts';

export type LyricMode = keyof typeof AI.modes;

interface Arrived {
  sent: readonly LyricLine[];
  answer: LyricSyncResult;
}

export const aiLyrics = createStore({
  mode: 'sync' as LyricMode,
  hints: '',
  focus: false,
  /** The clip that the server is working on. */
  runningFor: null as string | null,
  failure: null as { clipId: string; reason: string } | null,
});

/** Finished results, by clip id. */
const arrived = new Map<string, Arrived>();

/** Applies finished results to the open project, with one undo step per clip. */
export function takeArrived(): void {
  const { clips, source, name } = editor.get().project;
  for (const clip of clips) {
    const { id: clipId } = clip;
    const { sent, answer } = arrived.get(clipId) ?? {};
    if (!sent || !answer || !source) continue;
    arrived.delete(clipId);
    const fit = 'focusAsked' in answer ? answer : null;
    const lines = lyricLinesOf(clip);
    // Uses the current lines, because the user may have corrected captions meanwhile.
    const asked = sent.map((line) => lines.find(({ id }) => id === line.id) ?? line);
    const lyrics = lyricsFromAnswer({ ...clip.lyrics, lines }, asked, answer);
    const focus = fit?.focus ? focusCommands(clip, fit.focus.moments, source.width / source.height) : [];
    // Comes after the splits, which would otherwise divide a line's words between two cuts.
    const commands: EditCommand[] = [...focus, { type: 'set-caption-lyrics', clipId, lyrics, anew: true }];
    if (fit?.title && clip.title === name) commands.push({ type: 'rename-clip', clipId, title: fit.title });
    editor.dispatchAll(commands);
    const framed = focus.filter(({ type }) => type === 'set-segment-frame').length;
    const told = [
      fit && !fit.words ? AI.noWords : AI.timed(lyrics.lines.filter(({ time }) => time).length),
      framed > 0 ? AI.framed(framed) : fit?.focusAsked && AI.notFramed,
    ];
    editor.say(told.filter(Boolean).join('. '), { undo: true });
  }
}

export async function askAboutLyrics(): Promise<void> {
  const { project, clip } = editor.get();
  const { mode, hints, focus, runningFor } = aiLyrics.get();
  if (!clip || !project.source || runningFor) return;
  const sent = mode === 'transcribe' ? [] : lyricLinesOf(clip);
  aiLyrics.set({ runningFor: clip.id, failure: null });
  const answer = await qxDesktop!
    .church!.worshipLyricSync({
      path: project.source.path,
      seconds: project.source.durationSeconds,
      lines: sent.map(({ text }) => text),
      mode: mode === 'sync' ? undefined : mode,
      hints: hints.split(','),
      focus,
    })
    .catch(() => failed('failed'));
  const failure = answer.ok ? null : { clipId: clip.id, reason: answer.reason ?? 'failed' };
  aiLyrics.set({ runningFor: null, failure });
  if (!answer.ok) return;
  arrived.set(clip.id, { sent, answer });
  takeArrived();
}
