import { mkdir } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import type { RunOptions } from '#kit/process/run-process.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { type PictureColours, toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { type DramaFilm, dramaArgs } from './drama-args.ts';

const PROGRESS_TAIL = 4096;

interface Assembly extends DramaFilm {
  ffmpegPath: string;
  run(args: string[], options: RunOptions): Promise<unknown>;
  sourceColours(path: string): Promise<PictureColours | null>;
  /** Called once for each percent, but never with 1. */
  onProgress?(ratio: number): void;
}

function progressReader({ seconds, onProgress }: Assembly): (text: string) => void {
  let tail = '';
  let toldPercent = 0;
  return (text) => {
    tail = (tail + text).slice(-PROGRESS_TAIL);
    const ratio = Math.min(0.99, (parseProgress(tail) ?? 0) / seconds);
    if (Math.floor(ratio * 100) <= toldPercent) return;
    toldPercent = Math.floor(ratio * 100);
    onProgress?.(ratio);
  };
}

/** Never rejects. Leaves either the complete film or no file. */
export async function buildDrama(assembly: Assembly): Promise<OkAnswer<{ path: string }>> {
  const { pieces, seconds, outPath, run, sourceColours } = assembly;
  if (assembly.scenes.length === 0 || pieces.length === 0 || !(seconds > 0)) return failed('invalid');
  const { dir, name } = parse(outPath);
  const partOf = (what: string) => join(dir, `.${name}.${what}.part`);
  const [scriptPath, cubePath] = [partOf('graph'), `${partOf('colours')}.cube`];
  try {
    await mkdir(dir, { recursive: true });
    const scenes = await Promise.all(
      assembly.scenes.map(async (scene) =>
        scene.clip
          ? { ...scene, clipColours: await toDrawingColours(sourceColours(scene.clip), cubePath) }
          : scene,
      ),
    );
    await replaceThrough(outPath, partOf(`${process.pid}-${Date.now()}`), async (partPath) => {
      const args = dramaArgs({ ...assembly, scenes, outPath: partPath });
      // With two hundred pieces of sound, the filter graph is too long for a command line on Windows.
      const at = args.indexOf('-filter_complex');
      args.splice(at, 2, ...(await graphArgs(assembly.ffmpegPath, args[at + 1]!, scriptPath)));
      await run(args, { onStdout: progressReader(assembly) });
      if (!((await fileSize(partPath)) > 0)) throw new Error('nothing was written');
    });
    return { ok: true, path: outPath };
  } catch {
    return failed('failed');
  } finally {
    await Promise.allSettled([scriptPath, cubePath].map((path) => rm(path, { force: true })));
  }
}
