/*
 * Checks which plates survive the removal runs, using real files in a temporary folder. `start`
 * builds the prune with invented fingerprints: the last segment of a path decides the fingerprint,
 * so `/videos/2` has that of digit 2 although no such file exists. Each test writes plates, calls
 * the prune or the plate folder, and compares what is left. For the prune, `a` is being separated
 * and a music level of `b` is being made.
 */
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { projectsForPrune } from '#projects/projects-for-prune.ts';
import { posixTest } from '../../../test/posix.ts';
import { createPlateFolder } from './plate-folder.ts';
import { voiceOnlyKey } from './plate-names.ts';
import { createPlatePrune } from './plate-prune.ts';
import { createPlateStore } from './plate-store.ts';

const fingerprint = (digit: string) => digit.repeat(40);
const DAY_MS = 86_400_000;

function start() {
  const root = fs.realpathSync(fs.mkdtempSync(join(tmpdir(), 'plate-prune-')));
  onTestFinished(() => fs.rmSync(root, { recursive: true }));
  const put = (path: string, text = 'plate') => {
    fs.mkdirSync(dirname(join(root, path)), { recursive: true });
    fs.writeFileSync(join(root, path), text);
    return join(root, path);
  };
  const folder = createPlateFolder(root);
  const state = { renders: 0, log: vi.fn() };
  return {
    root,
    put,
    folder,
    state,
    // Each plate holds the 5 bytes of `plate`, so the expected sums are multiples of 5. The
    // modification time is set back by `days` because it counts as the last use.
    plate(digit: string, ending = '.mp4', days = 0) {
      const path = put(`voice-only/${voiceOnlyKey(fingerprint(digit))}${ending}`);
      const used = new Date(Date.now() - days * DAY_MS);
      fs.utimesSync(path, used, used);
      return path;
    },
    project: (name: string, source: object) =>
      put(`projects/${name}.tessaline/project.json`, JSON.stringify({ source })),
    left: () =>
      fs
        .readdirSync(folder.dir)
        .map((name) => join(folder.dir, name))
        .sort(),
    prune: createPlatePrune({
      folder,
      projectsForPrune: () => projectsForPrune(join(root, 'projects')),
      fingerprintFile: async (path) => fingerprint(basename(path)),
      separating: new Set([fingerprint('a')]),
      // Only the key of the music level is listed. `isBusy` compares by prefix, so the voice-only
      // plate of `b` must stay too.
      musicLevelBusyKeys: () => [`${voiceOnlyKey(fingerprint('b'))}-m50`],
      rendersActive: () => state.renders,
      log: state.log,
    }),
  };
}

// Digit 1 is kept by its recorded fingerprint, 2 by the path of its project, 3 and 4 by the text
// of a damaged and a temporary record, `a` and `b` by running work, and 5 by its mark.
test('emptying keeps whatever may be in use, and counts only the space that is freed', async () => {
  const { root, put, plate, project, prune, left } = start();
  project('noted', { fingerprint: fingerprint('1'), path: '/videos/2' });
  put('projects/damaged.tessaline/project.json', `{"source": "${fingerprint('3')}`);
  put('projects/half.tessaline/project.json.1.tmp', fingerprint('4'));
  const kept = [
    ...[...'1234ab5'].map((digit) => plate(digit)),
    plate('1', '-m50.mkv'),
    plate('5', '.mp4.kept'),
    plate('6', '.part.mp4'),
  ];
  for (const ending of ['.mp4', '.mp4.silence.json', '-m50.mp4']) plate('6', ending);
  // The second hard link keeps the data of 7 on disk, so removing that plate frees nothing. The 10
  // bytes are the two plates of 6.
  fs.linkSync(plate('7'), join(root, 'exported.mp4'));
  expect(await prune.clear()).toEqual({ removed: 3, bytes: 10 });
  expect(left()).toEqual(kept.sort());
});

posixTest('doubt removes nothing: a project that is unreadable, a folder behind a link', async () => {
  const { root, plate, prune, left, folder } = start();
  const all = [plate('1')];
  fs.mkdirSync(join(root, 'projects/odd.tessaline/project.json'), { recursive: true });
  expect(await prune.clear()).toBeNull();
  // Removed first, so that the odd project can't be why the second run keeps the plate.
  fs.rmSync(join(root, 'projects'), { recursive: true });
  fs.renameSync(folder.dir, join(root, 'elsewhere'));
  fs.symlinkSync(join(root, 'elsewhere'), folder.dir);
  await prune.clear();
  expect(left()).toEqual(all);
});

test('a removed project takes its plates along, unless its source is shared', async () => {
  const { plate, project, prune, left } = start();
  project('other', { path: '/videos/9' });
  const kept = [plate('1'), plate('3')];
  plate('2');
  plate('2', '-m50.mp4');
  // Only the equal path saves plate 1, because the remaining project leads to fingerprint 9.
  await prune.dropPlatesOf({ fingerprint: fingerprint('1'), path: '/videos/9' });
  await prune.dropPlatesOf({ fingerprint: fingerprint('2'), path: '/videos/2' });
  expect(left()).toEqual(kept.sort());
});

test('the start removes half-made plates, and after the renders those that nobody has looked up for a month', async () => {
  const { plate, prune, left, state, folder } = start();
  const kept = [
    plate('1', '.mp4', 29),
    plate('2', '.mp4', 40),
    plate('2', '.mp4.levels.json', 39),
    plate('a', '.part.mp4'),
  ];
  for (const ending of ['.mp4', '.part.mkv', '-m50.part.mp4']) plate('3', ending, 31);
  // The lookup moves plate 2 from 40 days ago to now. Its levels file is newer than the plate, so
  // it gets the same time and stays valid.
  await createPlateStore(folder.dir, () => '').findVoiceOnly(fingerprint('2'));
  expect(fs.statSync(kept[2]!).mtimeMs).toBe(fs.statSync(kept[1]!).mtimeMs);
  state.renders = 1;
  prune.startVoiceOnlyPrune();
  await prune.removeStaleParts();
  // The part of `a` is busy, so only the two parts of 3 go. No age run is logged while a render is
  // active.
  expect(state.log.mock.calls).toEqual([['voice-prune', 'part 2 10']]);
  state.renders = 0;
  prune.rendersEnded();
  // `rendersEnded` doesn't hand out the promise of the run it starts, so the folder is polled.
  await vi.waitFor(() => expect(left()).toEqual(kept.sort()));
});

test('an export gets its own plate; where that name is taken, the plate is marked to stay', async () => {
  const { root, put, plate, folder } = start();
  const [path, source] = [plate('1'), put('talk.mp4')];
  const gathered = join(root, 'out', 'media', basename(path));
  for (const _ of ['first', 'again'])
    expect(await folder.gatherVoiceOnlyPlate(path, join(root, 'out'))).toBe(gathered);
  expect(await folder.gatherVoiceOnlyPlate(source, join(root, 'out'))).toBe(source);
  expect(fs.existsSync(`${path}.kept`)).toBe(false);
  const foreign = put(`taken/media/${basename(path)}`, 'something else');
  expect(await folder.gatherVoiceOnlyPlate(path, join(root, 'taken'))).toBe(path);
  expect([fs.readFileSync(foreign, 'utf8'), fs.existsSync(`${path}.kept`)]).toEqual(['something else', true]);
});
