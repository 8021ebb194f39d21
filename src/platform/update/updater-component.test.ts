import { execFile, execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { gzipSync } from 'node:zlib';
import { Header, type HeaderData } from 'tar';
import { expect, onTestFinished, test, vi } from 'vitest';
import { layoutOf, writeLauncher } from '../../../scripts/pack/layout.mjs';
import { nodeProgram } from '../../../test/node-program.ts';
import { createEvents } from '../events.ts';
import type { ShellEvents } from '../types.ts';
import { feedText, isUpdate, type Release } from './feed.ts';
import { swapInstall } from './swap.ts';
import { createUpdaterComponent } from './updater-component.ts';

const KEYS = generateKeyPairSync('ed25519');
const MAIN = 'resources/app/core/main.mjs';
const hasShell = process.platform !== 'win32';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'update 시험-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  return folder;
}

function put(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text, { mode: 0o755 });
}

/**
 * Builds a tar archive by hand, so entries with paths such as `App/../../../stray` get in
 * unchanged. Each entry is a 512-byte header and its text, filled with zeros to a multiple of 512:
 * 60 characters take 512 bytes, an empty text takes none. Two zero blocks end the archive. The
 * sizes count characters, not bytes, so `text` must be ASCII.
 */
function archiveOf(entries: (HeaderData & { text?: string })[]): Buffer {
  const blocks = entries.flatMap(({ text = '', ...entry }) => {
    const header = new Header({ type: 'File', mode: 0o755, size: text.length, ...entry });
    header.encode();
    return [header.block!, Buffer.from(text.padEnd(Math.ceil(text.length / 512) * 512, '\0'))];
  });
  return gzipSync(Buffer.concat([...blocks, Buffer.alloc(1024)]));
}

const NEW_MAIN = {
  path: `App/${MAIN}`,
  text: `(await import('node:fs')).writeFileSync(process.argv[2], 'new');`,
};

interface Offer {
  archive?: Buffer;
  /** `signed` changes the release before it is signed, `forged` afterwards. */
  signed?: Partial<Release>;
  forged?: Partial<Release>;
  key?: typeof KEYS.privateKey | null;
  send?(response: ServerResponse, archive: Buffer): void;
}

async function setUp({
  archive = archiveOf([NEW_MAIN]),
  signed,
  forged,
  key = KEYS.privateKey,
  send,
}: Offer = {}) {
  const folder = newFolder();
  const installRoot = join(folder, 'App');
  const resourcesDir = join(installRoot, 'resources');
  put(join(installRoot, MAIN), 'old');
  const release = {
    appId: 'app',
    target: `${process.platform}-${process.arch}`,
    version: '1.10.0',
    notes: '더 빨라요',
    file: 'app 1.10.tar.gz',
    size: archive.length,
    sha512: createHash('sha512').update(archive).digest('hex'),
    ...signed,
  };
  const server = createServer(({ url }, response) => {
    if (url === `/latest-${process.platform}-${process.arch}.json`) {
      response.end(JSON.stringify({ ...JSON.parse(feedText(release, key)), ...forged }));
    } else if (url !== '/app%201.10.tar.gz') response.writeHead(404).end();
    else if (send) send(response, archive);
    else response.end(archive);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close().closeAllConnections());

  // `argv[0]` lies outside the installation, so the archive needn't contain it. `argv[1]` lies
  // inside, so a release without that file is refused. The last argument is the path to which
  // `NEW_MAIN` writes when it runs.
  const options = {
    shell: { version: '1.9.0', installRoot, resourcesDir, appDir: join(resourcesDir, 'app') },
    argv: [process.execPath, join(installRoot, MAIN), join(folder, 'started')],
  };
  const settings = {
    feedUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    channel: 'latest',
    appId: 'app',
    publicKey: KEYS.publicKey.export({ type: 'spki', format: 'pem' }) as string,
  };
  return { folder, installRoot, options, settings };
}

async function componentFor(offer?: Offer, stallMs?: number) {
  const world = await setUp(offer);
  const events = createEvents<ShellEvents>();
  const shell = { ...world.options.shell, on: events.on, quit: () => events.emit('quit-refused') };
  const updater = createUpdaterComponent({ ...world.options, shell, stallMs });
  updater.configure(world.settings);
  return { ...world, updater, events };
}

test.each([
  ['1.10.0', '1.9.0', true],
  ['1.9.0', '1.9.0', false],
  ['1.9.0', '1.10.0', false],
  ['2.0.0-beta.1', '1.9.0', false],
  ['2.0.0', '2.0.0-beta.1', true],
])('%s offered to %s is an update: %s', (offered, running, expected) => {
  expect(isUpdate(offered, running)).toBe(expected);
});

// The last two offers are signed with the right key but name another `appId` or `target`, and fail
// with the same error. As `check` throws before it sets `found`, the download has nothing to
// fetch.
test.each<[string, Offer]>([
  ['no signature', { key: null }],
  ["a stranger's key", { key: generateKeyPairSync('ed25519').privateKey }],
  ['a changed digest', { forged: { sha512: '00' } }],
  ['a release of another edition', { signed: { appId: 'other' } }],
  ['a release for another system', { signed: { target: 'other-x64' } }],
])('a feed with %s offers nothing', async (_, offer) => {
  const { updater } = await componentFor(offer);
  await expect(updater.check()).rejects.toThrow('signature');
  await expect(updater.download()).rejects.toThrow('no check');
});

const withEntry = (entry: HeaderData): Offer => ({ archive: archiveOf([NEW_MAIN, entry]) });

// Only the stalling case shortens the wait, to 2000 ms; the others keep the default of 30 seconds.
// The case that never ends sends twice the promised size and leaves the response open, so it must
// fail by size. The last entry needs `main.mjs` to be a folder after it was unpacked as a file,
// hence EEXIST.
test.each<[string, Offer, string, number?]>([
  ['is missing', { signed: { file: 'gone' } }, '404'],
  ['is short', { send: (response, bytes) => response.end(bytes.subarray(1)) }, 'sha512'],
  ['has other bytes', { send: (response, bytes) => response.end(Buffer.from(bytes).reverse()) }, 'sha512'],
  ['never ends', { send: (response, bytes) => response.write(Buffer.concat([bytes, bytes])) }, 'integrity'],
  ['breaks off', { send: (response) => response.write('x', () => response.destroy()) }, 'network'],
  ['stalls', { send: (response) => response.write('x') }, 'network', 2000],
  ['climbs out', withEntry({ path: 'App/../../../stray' }), 'stray entry'],
  ['holds a link', withEntry({ path: 'App/link', type: 'SymbolicLink', linkpath: '../..' }), 'stray entry'],
  ['holds no application', { archive: archiveOf([{ path: 'App/other' }]) }, 'no application'],
  ["can't be written", withEntry({ path: `App/${MAIN}/below` }), 'EEXIST'],
])('an archive that %s fails and leaves nothing', async (_, offer, message, stallMs) => {
  const { updater, folder, installRoot } = await componentFor(offer, stallMs);
  await updater.check();
  await expect(updater.download()).rejects.toThrow(message);
  // The updater works in `.App.update` beside `App`. A failed download clears that folder away, so
  // `App` alone remains.
  expect([readdirSync(folder), readFileSync(join(installRoot, MAIN), 'utf8')]).toEqual([['App'], 'old']);
});

test('an install whose quit is refused is called off', async () => {
  const { updater } = await componentFor();
  const told = vi.fn();
  for (const name of ['available', 'downloaded', 'install-refused'] as const) {
    updater.on(name, (...release: unknown[]) => told(name, ...release));
  }
  await updater.check();
  await updater.download();
  updater.quitAndInstall();
  expect(told.mock.calls).toEqual([
    ['available', { version: '1.10.0', notes: '더 빨라요', bytes: expect.any(Number) }],
    ['downloaded', { version: '1.10.0', notes: '더 빨라요' }],
    ['install-refused'],
  ]);
});

// Before the exchange the updater leaves a file named after its own version, here `left-by-1.9.0`.
// If 1.9.0 starts again, it finds the file and reports a failure; 1.10.0 looks for
// `left-by-1.10.0` and finds none.
test.each([
  ['1.9.0', 1],
  ['1.10.0', 0],
])('version %s, started after the quit for an install, tells of %i failures', async (version, failures) => {
  const { updater, events, options, settings } = await componentFor();
  await updater.check();
  await updater.download();
  // This installation lacks the program that exchanges the versions.
  updater.on('install-refused', () => events.emit('quit'));
  // The quit emits `quit-refused`, whose handler emits `install-refused` before it resets
  // `installsAtQuit`. The `quit` emitted from there still finds the flag set, so `startSwap` runs
  // and writes the file that the next start looks for.
  updater.quitAndInstall();

  const shell = { ...options.shell, version, on: events.on, quit() {} };
  const next = createUpdaterComponent({ ...options, shell });
  const told = vi.fn();
  next.configure(settings);
  // `configure` has already looked for the file, but it emits the event in a microtask, so a
  // listener added now still hears it.
  next.on('install-failed', told);
  await next.check();
  expect(told).toHaveBeenCalledTimes(failures);
});

test("the new version starts with the same arguments once the core has ended, and the user's files stay", async () => {
  const { folder, installRoot, options, settings } = await setUp();
  put(join(installRoot, '메모.txt'), 'mine');
  const swap = await nodeProgram("import './swap-program.ts';", import.meta.dirname);
  put(join(options.shell.appDir, 'core', 'update-swap.mjs'), swap);
  // Plays the core in a process of its own, because the exchange waits for that process to end. It
  // lives on for 500 ms after the quit and exits with 0 only if the installed `main.mjs` still
  // says `old`. With 1, `execFile` rejects and the test fails.
  const core = `
    import { readFileSync } from 'node:fs';
    import { createEvents } from '../events.ts';
    import { createUpdaterComponent } from './updater-component.ts';
    const options = ${JSON.stringify(options)};
    const events = createEvents();
    const shell = { ...options.shell, on: events.on, quit: () => events.emit('quit') };
    const updater = createUpdaterComponent({ ...options, shell });
    updater.configure(${JSON.stringify(settings)});
    await updater.check();
    await updater.download();
    updater.quitAndInstall();
    setTimeout(() => process.exit(readFileSync(options.argv[1], 'utf8') === 'old' ? 0 : 1), 500);`;
  put(join(folder, 'core.mjs'), await nodeProgram(core, import.meta.dirname));
  await promisify(execFile)(process.execPath, [join(folder, 'core.mjs')]);
  // The exchange runs detached and outlives the core, so the result has to be polled. The new
  // `main.mjs` writes this file to the path in its arguments, which proves both the version and
  // the command line.
  await expect.poll(() => existsSync(join(folder, 'started'))).toBe(true);
  expect(readFileSync(join(installRoot, '메모.txt'), 'utf8')).toBe('mine');
});

// Step 0 stops before anything has moved. Step 1 stops when the old resources are set aside and no
// new ones are in place, so the launcher must restore them. Step 2 stops with the new resources in
// place, and the old launcher must start them.
test.runIf(hasShell).each(['linux', 'darwin'])(
  'on %s a swap that is cut off at any step leaves a version that starts',
  async (platform) => {
    const started: string[] = [];
    for (const step of [0, 1, 2]) {
      const [old, next] = await Promise.all(
        ['old', 'new'].map(async (name) => {
          const layout = layoutOf(platform, newFolder(), 'My App');
          put(layout.node, `#!/bin/sh\nprintf ${name}`);
          await writeLauncher(layout);
          return layout;
        }),
      );
      let left = step;
      // Once the count is used up, later moves fail as well, as in a killed process. With `step` 1
      // the first move succeeds, the second throws, and so does the attempt of `swapInstall` to
      // move the old version back.
      const moveUntilKilled = (from: string, to: string) => {
        if (left-- <= 0) throw new Error('killed');
        renameSync(from, to);
      };
      const places = { installRoot: old!.root, resourcesDir: old!.resources, newRoot: next!.root };
      expect(() => swapInstall(places, moveUntilKilled)).toThrow('killed');
      started.push(execFileSync(old!.launcher, { encoding: 'utf8' }));
    }
    expect(started).toEqual(['old', 'old', 'new']);
  },
);
