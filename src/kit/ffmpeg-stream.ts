import { spawn } from 'node:child_process';
import { ownChild } from './children.ts';

export interface StreamingOptions {
  /** Takes the output as it comes, which may be tens of megabytes. Without it the output is thrown away. */
  onStdout?: (chunk: Buffer) => void;
  onStderr?: (text: string) => void;
}

const STDERR_TAIL_LENGTH = 4000;

/** Runs ffmpeg and keeps nothing of what it writes, but for its last words in case it fails. */
export function runFfmpegStreaming(
  ffmpegPath: string,
  args: readonly string[],
  { onStdout, onStderr }: StreamingOptions = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = ownChild(
      spawn(ffmpegPath, args, { stdio: ['ignore', onStdout ? 'pipe' : 'ignore', 'pipe'], windowsHide: true }),
    );
    let tail = '';
    child.stdout?.on('data', (chunk: Buffer) => onStdout?.(chunk));
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      tail = (tail + text).slice(-STDERR_TAIL_LENGTH);
      onStderr?.(text);
    });
    child.on('error', reject);
    child.on('close', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`ffmpeg 가 ${code} 로 끝났다: ${tail}`));
    });
  });
}
