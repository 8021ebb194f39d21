import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { type App, newFolder } from './harness.ts';
import { makeShort } from './short.ts';

/** A film that is still being made when the application ends, however fast the machine is. */
export function endlessFilm() {
  const temp = newFolder('temp');
  const films = newFolder('films');
  const programs = newFolder('programs');
  // This ffmpeg writes a piece and then never ends.
  const endless = '#!/bin/sh\nffmpeg "$@" || exit\ncase "$*" in *.mov) >"$0.waits"; exec sleep 600 ;; esac\n';
  writeFileSync(join(programs, 'ffmpeg'), endless, { mode: 0o755 });
  const pieces = () => readdirSync(temp, { recursive: true }).filter((name) => /\.mov$/.test(String(name)));
  return {
    /** For `startApp`. */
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
    /** What there is of it. */
    left: () => [...pieces(), ...readdirSync(films)],
  };
}
