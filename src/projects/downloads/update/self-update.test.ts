import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { createMediaBinaryResolver } from '#media/media-binaries.ts';
import { posixTest } from '../../../../test/posix.ts';
import { createYtDlp, type YtDlp } from '../yt-dlp.ts';
import { downloadVerified, parseSha256Sums } from './release.ts';
import { createSelfUpdate } from './self-update.ts';

const NAMES = ['yt-dlp_linux', 'yt-dlp_linux_aarch64', 'yt-dlp_macos'];
const SUMS = 'SHA2-256SUMS';
const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
const addressOf = (tag: string, name: string) =>
  `https://github.com/yt-dlp/yt-dlp/releases/download/${tag}/${name}`;

function releaseOf(tag: string, address = addressOf) {
  return {
    tag_name: tag,
    assets: [SUMS, ...NAMES].map((name) => ({ name, browser_download_url: address(tag, name) })),
  };
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'self-update-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  return folder;
}

function setUp() {
  const folder = newFolder();
  const targetPath = join(folder, 'data', 'bin', 'yt-dlp');
  /** A program that creates a file when it runs, and prints its version or its arguments. */
  const program = (version: string) =>
    `#!/bin/sh\ntouch "${folder}/ran-${version}"\n[ "$1" = --version ] && echo ${version} || echo ${version} "$@"\n`;
  const ship = (version: string) => writeFileSync(join(folder, 'yt-dlp'), program(version), { mode: 0o755 });

  /**
   * Simulates one run of the application. The server offers the release `tag`, and sends `served` instead of the listed
   * file.
   */
  function start(
    tag: string | null,
    { listed = program(tag ?? ''), served = listed }: Record<string, string> = {},
  ) {
    const fetchImpl = vi.fn(async (address: unknown) => {
      const name = basename(String(address));
      if (!tag) throw new Error('fetch failed');
      if (name === 'latest') return Response.json(releaseOf(tag));
      return new Response(
        name === SUMS ? NAMES.map((each) => `${sha256(listed)}  ${each}\n`).join('') : served,
      );
    });
    const places = { isPackaged: false, resourcesDir: '', toolsDir: folder, env: {} };
    const resolveMediaBinary = createMediaBinaryResolver({
      ...places,
      checkedYtDlp: () => update.checkedYtDlp(),
    });
    const ytDlp: YtDlp = createYtDlp({
      run: runProcess,
      resolveMediaBinary,
      updateEnded: () => update.updateEnded(),
    });
    const log = { log() {}, warn() {} };
    const update = createSelfUpdate({
      ...ytDlp,
      targetPath,
      resolveMediaBinary,
      fetchImpl,
      userAgent: 'test',
      log,
    });
    const before = resolveMediaBinary('yt-dlp');
    const ended = update.ensureLatestYtDlp();
    const ask = async () => (await ytDlp.runYtDlp(['link'])).stdout.trim();
    return { before, fetchImpl, ask, askLater: () => ended.then(ask) };
  }
  const hasRun = (version: string) => existsSync(join(folder, `ran-${version}`));
  return { folder, targetPath, program, ship, start, hasRun, kept: () => readdirSync(dirname(targetPath)) };
}

posixTest(
  'a newer release takes over, in later runs only after its check, and gives way to a newer shipped one',
  async () => {
    const { folder, ship, start, kept } = setUp();
    ship('2023.03.04');
    // No usable version is installed, so the first request waits for the update.
    const options = `--ignore-config --no-plugin-dirs --js-runtimes node:${process.execPath}`;
    expect(await start('2025.12.01').ask()).toBe(`2025.12.01 ${options} link`);

    const second = start('2025.06.01');
    expect(second.before).toBe(join(folder, 'yt-dlp'));
    expect(await second.askLater()).toMatch(/^2025.12.01/);
    expect(second.fetchImpl).toHaveBeenCalledOnce();

    ship('2026.01.01');
    expect(await start(null).askLater()).toMatch(/^2026.01.01/);
    expect(kept()).toEqual([]);
  },
);

posixTest('bytes that nobody vouches for are never run, and a failed install changes nothing', async () => {
  const { folder, targetPath, program, ship, start, hasRun, kept } = setUp();
  ship('2025.04.30');
  await start('2025.06.01').askLater();
  const served = program('2025.07.01').replace(/\n$/, ' ');
  expect(await start('2025.07.01', { served }).askLater()).toMatch(/^2025.06.01/);
  expect(hasRun('2025.07.01')).toBe(false);
  expect(await start('2025.07.01', { listed: '#!/bin/sh\nexit 1\n' }).askLater()).toMatch(/^2025.06.01/);
  expect(readFileSync(targetPath, 'utf8')).toBe(program('2025.06.01'));
  expect(kept()).toEqual(['yt-dlp', 'yt-dlp.verified']);

  for (const spoil of [() => appendFileSync(targetPath, '\n'), () => rmSync(`${targetPath}.verified`)]) {
    await start('2025.06.01').askLater();
    rmSync(join(folder, 'ran-2025.06.01'));
    spoil();
    expect(await start(null).askLater()).toMatch(/^2025.04.30/);
    expect([hasRun('2025.06.01'), kept()]).toEqual([false, []]);
  }
});

test('a release is only fetched from its own place, whole and in time', async () => {
  const [name] = NAMES as [string];
  const sums = `${sha256('program').toUpperCase()} *${name}\r\n`;
  const elsewhere = (from: string, to: string) =>
    releaseOf('v1', (...both) => addressOf(...both).replace(from, to));
  const endless = () => new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(65_536)) });
  const redirected = () =>
    Object.defineProperty(new Response('program'), 'url', { value: 'http://a.example/' });
  const cases: [reason: string, release: object, answers?: Record<string, () => Response>][] = [
    ['ok', elsewhere('https://github', 'HTTPS://GitHub')],
    ['bad-tag', releaseOf('../v1')],
    ['no-sums-asset', { tag_name: 'v1' }],
    ['bad-url', elsewhere('github.com', 'github.com.example')],
    ['bad-url', elsewhere('//', '//user@')],
    ['bad-url', elsewhere('/v1/', '/v1/%2e%2e/v2/')],
    ['bad-url', elsewhere(name, `${name}?a`)],
    ['sums-unavailable', releaseOf('v1'), { [SUMS]: () => new Response(endless()) }],
    [
      'sums-missing-entry',
      releaseOf('v1'),
      { [SUMS]: () => new Response(`${sha256('')}  ${name}\n${sums}`) },
    ],
    ['download-failed', releaseOf('v1'), { [name]: redirected }],
    [
      'too-large',
      releaseOf('v1'),
      { [name]: () => new Response('', { headers: { 'content-length': '314572801' } }) },
    ],
    ['error', releaseOf('v1'), { [name]: () => new Response(new ReadableStream()) }],
  ];
  for (const [reason, release, answers = {}] of cases) {
    const fetchImpl = async (address: unknown) => {
      const asked = basename(String(address));
      return answers[asked]?.() ?? new Response(asked === SUMS ? sums : 'program');
    };
    const stallMs = reason === 'error' ? 20 : undefined;
    const answer = await downloadVerified(release, name, { fetchImpl, userAgent: 'test', stallMs });
    expect(answer.ok ? 'ok' : answer.reason, JSON.stringify(release)).toBe(reason);
  }
});

test.runIf(process.platform === 'linux')('a list of sums is read as sha256sum writes it', () => {
  const cwd = newFolder();
  for (const name of ['text', 'with blank']) writeFileSync(join(cwd, name), name);
  const list = ['-t text', '-b with*']
    .map((args) => execFileSync('sh', ['-c', `sha256sum ${args}`], { cwd }))
    .join('');
  const sums = parseSha256Sums(`${list}0${sha256('')}  long\n${sha256('')}glued\n`);
  expect(Object.fromEntries(sums)).toEqual({ text: sha256('text'), 'with blank': sha256('with blank') });
});
