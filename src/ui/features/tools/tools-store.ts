// The selected video and the tool that runs on it. The store outlives the screen, like the core's work.

import { failed, type OkAnswer } from '#shared/answer.ts';
import type { Tool, ToolOptions } from '#shared/video-tools.ts';
import type { PickedVideo, SavedFile } from '#templates/tools/requests.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { TOOL_FAILURES } from './ko-tools.ts';

export type ToolTab = Tool | 'thumbnail';

/** The options with which a video's tools begin. */
const optionsFor = (durationSeconds: number): ToolOptions => ({
  compress: { level: 'medium' },
  convert: { format: 'mp4' },
  trim: { start: 0, end: Math.ceil(durationSeconds * 10) / 10 },
  crop: { aspect: '9:16' },
  audio: { format: 'mp3' },
});

export const tools = createStore({
  video: null as PickedVideo | null,
  isPicking: false,
  pickOutcome: null as Outcome | null,
  tab: 'compress' as ToolTab,
  options: optionsFor(0),
  /** `ratio` is null until ffmpeg reports its progress. */
  run: null as { ratio: number | null } | null,
  result: null as (SavedFile & { sizeBytes: number }) | null,
  outcome: null as Outcome | null,
});

const bridge = () => qxDesktop!.shorts.tools;
export const broken = () => failed('failed');

export function failureOf({ reason = '', cause }: { reason?: string; cause?: string }): Outcome {
  return { text: TOOL_FAILURES[reason] ?? reasonText(cause ?? reason), failed: reason !== 'cancelled' };
}

async function takeVideo(ask: () => Promise<OkAnswer<PickedVideo> | { canceled: true }>): Promise<void> {
  const { isPicking, run } = tools.get();
  if (isPicking || run) return;
  tools.set({ isPicking: true, pickOutcome: null });
  const answer = await ask().catch(broken);
  tools.set({ isPicking: false });
  if ('canceled' in answer) return;
  tools.set(
    answer.ok
      ? { video: answer, options: optionsFor(answer.durationSeconds), result: null, outcome: null }
      : { pickOutcome: failureOf(answer) },
  );
}

export const pickVideo = () => takeVideo(() => bridge().pick());

export const dropVideo = (file: File) =>
  takeVideo(async () => bridge().drop({ path: await qxDesktop!.shorts.getPathForFile(file) }));

export async function runTool(tool: Tool, options: ToolOptions[Tool]): Promise<void> {
  const { video, run } = tools.get();
  if (!video || run) return;
  tools.set({ run: { ratio: null }, result: null, outcome: null });
  const stopListening = bridge().onProgress((progress) => tools.set({ run: progress }));
  const answer = await bridge().run({ token: video.token, tool, options }).catch(broken);
  stopListening();
  tools.set({ run: null });
  if ('canceled' in answer) return;
  tools.set(answer.ok ? { result: answer } : { outcome: failureOf(answer) });
}

export const stopTool = () => bridge().cancel().catch(broken);

export const revealFile = ({ outputPath }: SavedFile) =>
  pressed(bridge().reveal({ path: outputPath }), 'file');
