import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { type App, newFolder } from './harness.ts';
import { makeShort } from './short.ts';

/** Provides a film that never finishes, so that the application always ends while it is being made. */
export function endlessFilm() {
  const temp = newFolder('temp');
  const films = newFolder('films');
  const programs = newFolder('programs');
  // Replaces ffmpeg by a script that writes a piece of the film and then hangs.
  const endless = '#!/bin/sh\nffmpeg "$@" || exit\ncase "$*" in *.mov) >"$0.waits"; exec sleep 600 ;; esac\n';
  writeFileSync(join(programs, 'ffmpeg'), endless, { mode: 0o755 });
  const pieces = () => readdirSync(temp, { recursive: true }).filter((name) => /\.mov$/.test(String(name)));
  return {
    /** Options for `startApp`. */
    start: { env: { TMPDIR: temp, QX_BIN_DIR: programs }, args: [`--qx-smoke-output-dir=${films}`] },
    async begin({ page }: App) {
      await page.evaluate(async (payload) => {
        const { shorts } = qxDesktop!;
        const place = await shorts.pickSavePath({ title: '긴 것' });
        if (!place.canceled) void shorts.renderShort(payload, { saveTicket: place.ticket });
      }, makeShort(temp));
      await vi.waitFor(() => expect(existsSync(join(programs, 'ffmpeg.waits'))).toBe(true));
      expect(pieces()).not.toEqual([]);
    },
    /** Returns the files that the film has left behind. */
    left: () => [...pieces(), ...readdirSync(films)],
  };
}
