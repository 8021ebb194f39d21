/*
 * Encodes two tiny videos with ffmpeg that both claim transparency, and runs them through
 * `prepareLayerVideos` with the real probe. Only the pixel format differs, so the result depends
 * on what the first decoded frame contains.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { Layer } from '#shared/project/project-types.ts';
import { prepareLayerVideos } from './layer-videos.ts';

test('of videos that call themselves see-through, only those that are get a copy', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'layer-videos-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const services = { probe: createMediaProbe(String), resolveMediaBinary: String };
  const hasCopy = async (format: string) => {
    const path = join(dir, `${format}.webm`);
    const source = ['-f', 'lavfi', '-i', `color=s=64x32:d=0.2,format=${format}`];
    // Both files get the `alpha_mode` tag, so the tag can't tell them apart. libvpx refuses to
    // encode transparency while alternate reference frames are on, hence the 0.
    const marked = ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-metadata:s:v', 'alpha_mode=1'];
    execFileSync('ffmpeg', ['-v', 'error', ...source, ...marked, path]);
    const layers = [{ kind: 'video', path, from: 0, to: 1 }] as Layer[];
    return (await prepareLayerVideos(layers, services, dir))[path]?.copy !== undefined;
  };
  expect([await hasCopy('yuva420p'), await hasCopy('yuv420p')]).toEqual([true, false]);
});
