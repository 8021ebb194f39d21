import { expect, test } from 'vitest';
import { runFfmpegStreaming } from './ffmpeg-stream.ts';

test('hands the output over as it comes', async () => {
  let bytes = 0;
  const source = ['-f', 'lavfi', '-i', 'sine=r=48000:d=2', '-f', 's16le', '-'];
  await runFfmpegStreaming('ffmpeg', source, {
    onStdout: (chunk) => {
      bytes += chunk.length;
    },
  });
  expect(bytes).toBe(2 * 48000 * 2);
});

test('a failure tells the end of what ffmpeg said, and a missing program the system error', async () => {
  const failed = runFfmpegStreaming('ffmpeg', ['-i', '/no/such.mp4', '-f', 'null', '-']);
  await expect(failed).rejects.toThrow(/^ffmpeg 가 \d+ 로 끝났다: .*No such file/s);
  await expect(runFfmpegStreaming('/no/ffmpeg', [])).rejects.toThrow('ENOENT');
});
