import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import fs, {
  appendFileSync,
  copyFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { fixFlavor } from '#shared/edition.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { CHURCH_CONCERNS } from '#shell/concerns/church.ts';
import type { ConcernRows } from '#shell/concerns.ts';
import { startCoreHere } from '../../../test/fixtures/core-here.ts';
import { loadPage, ORDERS, type Order, type Page, SHOWN_BY } from '../../../test/fixtures/orders.ts';
import type { Asked, Reply } from '../../../test/fixtures/stand-in/family.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { PATIENCE_MS } from '../../../test/soon.ts';
import { bakeInto } from '../../scratch/run/testing/flows.ts';
import { ANSWER_KEPT_MS } from './order-store.ts';
import { costOf, type ServerAddress, type Survival } from './server-paths.ts';

// Without a page's sound, a narration has the length that the core tells.
vi.mock('#ui/features/narration/narration-audio.ts', () => ({
  audioSecondsOf: async () => 1,
  narrationAudioUrl: () => '',
  readNarration: async () => '',
}));

/** The film of a drama takes long, and costs nothing. */
vi.mock('#church/drama/assembly/build-drama.ts', () => ({
  buildDrama: async ({ outPath }: { outPath: string }) => {
    copyFileSync(video, outPath);
    return { ok: true, path: outPath };
  },
}));

/** Whatever waits for the server or the disk tries as often as ever, but without its pauses. */
vi.mock('#kit/patience.ts', async (load) => {
  const real = await load<typeof import('#kit/patience.ts')>();
  const untilFinal: typeof real.untilFinal = (attempt, isFinal, signal, { attempts } = real.A_DAY) =>
    real.untilFinal(attempt, isFinal, signal, { firstMs: 1, longestMs: 1, attempts });
  return { ...real, untilFinal };
});

/** Files carry the real time. By the clock of this test they would be months old, and be deleted. */
vi.mock('#kit/prune-folder.ts', async (load) => ({
  ...(await load<typeof import('#kit/prune-folder.ts')>()),
  pruneFolder: async () => 0,
}));

const HOUR = 3_600_000;
const [MINSU, JIYOUNG] = ['minsu@stand-in.test', 'jiyoung@stand-in.test'] as const;
const folder = mkdtempSync(join(tmpdir(), 'every-order-'));
const [video, speech, photo] = ['sea.mp4', 'speech.wav', 'photo.jpg'].map((name) => join(folder, name)) as [
  string,
  string,
  string,
];

const ffmpeg = (line: string, file: string) => execFileSync('ffmpeg', [...line.split(' '), file]);
/** `tone` is the frequency of its sound. */
const makeVideo = (file: string, tone: number) =>
  ffmpeg(`-v error -f lavfi -i testsrc2=s=64x36:r=5:d=20 -f lavfi -i sine=d=20:f=${tone} -shortest`, file);

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  makeVideo(video, 150);
  ffmpeg('-v error -f lavfi -i sine=d=60:r=8000', speech);
  ffmpeg('-v error -f lavfi -i testsrc2=s=64x36 -frames:v 1', photo);
});
afterAll(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

/** Whoever tries as often waits for the disk. */
const PATIENT_TRIES = 50;

/** Lets every write of this process fail. */
function fillDisk() {
  let refused = 0;
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), {
    code: 'ENOSPC',
    syscall: 'write',
  });
  const { open, writeFile, appendFile, copyFile } = fs.promises;
  const { writeFileSync } = fs;
  const refuse = () => {
    refused += 1;
    return Promise.reject(full);
  };
  Object.assign(fs.promises, {
    writeFile: refuse,
    appendFile: refuse,
    copyFile: refuse,
    open: (...args: Parameters<typeof open>) =>
      /[wa+]/.test(`${args[1] ?? 'r'}`) ? refuse() : open(...args),
  });
  fs.writeFileSync = () => {
    throw full;
  };
  syncBuiltinESMExports();
  return {
    isWaitedFor: () => refused > PATIENT_TRIES,
    empty(): void {
      Object.assign(fs.promises, { open, writeFile, appendFile, copyFile });
      fs.writeFileSync = writeFileSync;
      syncBuiltinESMExports();
    },
  };
}

/** The application with its server, from the first start to a later day. */
async function createWorld({ flavor = 'pomka', hears }: Order) {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  standIn.accounts.settings.tokenSeconds = 1e6;
  standIn.texts.saySteps = [{ intent: 'speed', args: { speed: 1.5 } }];
  const userDataDir = mkdtempSync(join(folder, 'data-'));
  const media = join(userDataDir, 'shorts-source-media');
  mkdirSync(media);
  const ofEdition: ConcernRows = {
    scratchBake({ slots }) {
      slots.bakeScratchFlow = (input) => bakeInto(join(media, 'reel.mp4'), input);
      return {};
    },
    ...(flavor === 'church' && CHURCH_CONCERNS),
  };

  let core: Awaited<ReturnType<typeof startCoreHere>>;
  let closePage = () => {};
  let leave = () => {};
  let turn = 0;
  /** What the page's browser remembers. */
  const items = new Map<string, string>();
  const storage = {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
    removeItem: (key: string) => void items.delete(key),
  };
  /** The ids or the answers of the work that the server has done, by user. */
  const paid = new Map<string | undefined, Set<unknown>>();
  const paths = new Set<string>();
  /** The ids of requests that belong to earlier mishaps. */
  const earlier = new Set<unknown>();

  const world = {
    page: null as unknown as Page,
    standIn,
    paths,
    wish: { projectId: '', text: '', id: '', video, speech, photo },
    survival: 'by id' as Survival,
    /** What happens to the next paid requests: a refusal, or something while the server works on it. */
    mishaps: [] as (Exclude<Reply, string> | (() => unknown))[],
    paidBy: (user: string) => paid.get(user)?.size ?? 0,

    async openPage() {
      const page = core.openPage();
      closePage = page.close;
      vi.stubGlobal('qxDesktop', page.bridge);
      vi.stubGlobal('window', new EventTarget());
      vi.stubGlobal('localStorage', storage);
      vi.resetModules();
      world.page = await loadPage(flavor);
      await world.page.refreshAuth();
    },
    async openProject() {
      const { projectId } = world.wish;
      const opening = await new Promise<object | null>((done) => {
        leave = world.page.openProject(projectId, { clipId: 'clip' }, done);
      });
      if (!opening || !('saver' in opening)) throw new Error('the project didn’t open');
      world.saver = opening.saver as { flush(): Promise<boolean> };
    },
    leaveProject: () => leave(),
    saver: null as { flush(): Promise<boolean> } | null,

    /** Starts the application, and ends it first if it runs. */
    async start(user: string = MINSU) {
      closePage();
      await core?.quit();
      fixFlavor(flavor);
      core = await startCoreHere({ standIn, userDataDir, ofEdition });
      core.signIn(user);
      await world.openPage();
      if (world.wish.projectId) await world.openProject();
    },

    /**
     * Cuts the power when the first answer has come and nothing of it is on the disk yet. What was deleted by then stays
     * deleted.
     */
    async cutPowerAtAnswer(press: () => Promise<unknown>) {
      const saved = new Map(items);
      let disk: ReturnType<typeof fillDisk> | undefined;
      world.mishaps = [
        () => {
          disk = fillDisk();
        },
      ];
      await Promise.race([press(), vi.waitUntil(() => disk?.isWaitedFor(), PATIENCE_MS)]);
      const left = `${userDataDir}-left`;
      // Without a filter, Node 22 crashes on Windows when the path has Korean letters.
      cpSync(userDataDir, left, { recursive: true, preserveTimestamps: true, filter: () => true });
      disk?.empty();
      // Page and core go on in this process, so they write what they have held. Nothing of it stays.
      await world.saver?.flush();
      closePage();
      const isUnsaved = () =>
        [...core.core.busyTests].some(([isBusy, loss]) => loss === 'unsaved' && isBusy());
      await vi.waitUntil(() => !isUnsaved(), PATIENCE_MS);
      await core.quit();
      // A write may still be on its way.
      rmSync(userDataDir, { recursive: true, maxRetries: 5 });
      renameSync(left, userDataDir);
      items.clear();
      for (const [key, value] of saved) items.set(key, value);
      await world.start();
    },

    /** Opens a project of its own for the next mishap, with sound that nobody has sent yet. */
    async begin() {
      turn += 1;
      // An answer that the last mishap has left behind would be taken for the same words.
      vi.setSystemTime(Date.now() + ANSWER_KEPT_MS + 1);
      for (const own of paid.values()) for (const id of own) earlier.add(id);
      paid.clear();
      world.mishaps = [];
      leave();
      const source = join(media, `sea-${turn}.mp4`);
      if (hears) makeVideo(source, 150 + 10 * turn);
      else copyFileSync(video, source);
      // An empty part of its own makes it another video.
      appendFileSync(source, `\0\0\0\x0cfree${String(turn).padStart(4)}`);
      const own = { projectId: `project${turn}`, text: `바다 ${turn}`, id: randomUUID(), video: source };
      Object.assign(world.wish, own);
      const { captionId } = sampleProject.clips[0]!.segments[1]!.captions[0]!;
      const project = edited(
        { ...sampleProject, id: world.wish.projectId, source: { ...sampleProject.source!, path: source } },
        { type: 'trim-segment', clipId: 'clip', segmentId: 'a', sourceStart: turn / 10, sourceEnd: 5 },
        // What nobody has received of an earlier mishap would be taken for the same words.
        { type: 'edit-caption-text', clipId: 'clip', captionId, text: `바다 ${turn}` },
      );
      await qxDesktop!.project.create({ id: project.id, name: project.name, project });
      await world.openProject();
    },

    /**
     * Closes the window while the server works, and waits for what the core still does. What closing doesn't ask about
     * must survive even the end of the process, and so must everything when the power fails. Returns whether it asks.
     */
    async closeDuring(press: () => Promise<unknown>, hasPower = true): Promise<boolean> {
      const closed = new Promise<boolean>((done) => {
        world.mishaps = [
          () => {
            const isAsked =
              world.page.pageLosses().length > 0 ||
              [...core.core.busyTests].some(([isBusy, loss]) => loss !== null && isBusy());
            closePage();
            done(isAsked);
            return isAsked && hasPower ? null : 'drop';
          },
        ];
      });
      const unheard = press().then(() => {
        throw new Error('nothing was ordered');
      });
      const isAsked = await Promise.race([closed, unheard]);
      unheard.catch(() => {});
      await vi.waitUntil(() => core.core.runningRequests.answers().length === 0, PATIENCE_MS);
      return isAsked;
    },
  };

  standIn.fail('POST /api/*', async ({ path, json, account }: Asked, answer) => {
    const cost = costOf(path as ServerAddress, json);
    // What an earlier mishap has delayed is fetched in the background.
    if (!cost || earlier.has(json.requestId)) return answer();
    const mishap = world.mishaps.shift();
    if (mishap !== undefined && typeof mishap !== 'function') return mishap;
    const reply = await answer();
    const isDropped = (await mishap?.()) === 'drop';
    world.survival = cost.survives;
    const own = paid.get(account?.email) ?? new Set();
    paid.set(account?.email, own.add(cost.survives === 'by id' ? json.requestId : reply));
    paths.add(path);
    return isDropped ? 'drop' : reply;
  });
  await world.start();
  // It would go on fetching what somebody has ordered.
  onTestFinished(() => core.quit());
  return world;
}
type World = Awaited<ReturnType<typeof createWorld>>;
type Press = () => Promise<unknown>;

const edit = ({ page: { editor } }: World, command: Parameters<Page['editor']['dispatch']>[0]) =>
  editor.dispatch(command);

const MISHAPS: Record<string, (world: World, press: Press) => Promise<unknown>> = {
  async 'nothing happens'(_, press) {
    await press();
    // The server deletes what has arrived, too, and nobody is told that he missed it.
    vi.setSystemTime(Date.now() + 25 * HOUR);
    expect(await qxDesktop!.orders.missed()).toEqual([]);
  },
  async 'the answer is lost, then the server refuses'(world, press) {
    world.mishaps = [() => 'drop', { status: 503, json: { error: 'off' } }];
    await press();
    await press();
  },
  async 'the download is dropped'({ standIn }, press) {
    const mend = standIn.fail('GET /results/*', 'cut', 2);
    await press();
    mend();
  },
  async 'the disk is full'(world, press) {
    let disk: ReturnType<typeof fillDisk> | undefined;
    world.mishaps = [
      () => {
        disk = fillDisk();
      },
    ];
    const pressed = press();
    await Promise.race([pressed, vi.waitUntil(() => disk?.isWaitedFor(), PATIENCE_MS)]);
    disk?.empty();
    await pressed;
  },
  async 'the window is closed and opened'(world, press) {
    await world.closeDuring(press);
    await world.start();
  },
  async 'the power fails'(world, press) {
    await world.closeDuring(press, false);
    await world.start();
  },
  'the power fails before the answer is stored': (world, press) => world.cutPowerAtAnswer(press),
  async 'the next day comes'(world, press) {
    await world.closeDuring(press);
    // The server keeps results for a day. What lies on this computer waits longer.
    vi.setSystemTime(Date.now() + (world.survival === 'by id' ? 23 : 25) * HOUR);
    await world.start();
  },
  async 'another user signs in'(world, press) {
    await world.closeDuring(press);
    await world.start(JIYOUNG);
    await press();
    // Half of the edit would make the first user's request another one.
    await world.saver?.flush();
    await world.start(MINSU);
  },
  async 'the project is closed'(world, press) {
    world.mishaps = [world.leaveProject];
    await press();
    await world.openProject();
  },
  async 'the clip is gone for a while'(world, press) {
    world.mishaps = [() => edit(world, { type: 'remove-clip', clipId: 'clip' })];
    await press();
    world.page.editor.undo();
    // What a page has received and used is forgotten after an hour.
    vi.setSystemTime(Date.now() + 2 * HOUR);
  },
  async 'the clip is renamed'(world, press) {
    world.mishaps = [() => edit(world, { type: 'rename-clip', clipId: 'clip', title: '파도' })];
    await press();
    expect(world.page.editor.get().clip!.title).toBe('파도');
  },
  async 'the cuts are moved'(world, press) {
    world.mishaps = [() => edit(world, { type: 'move-segment', clipId: 'clip', segmentId: 'b', toIndex: 0 })];
    await press();
    expect(world.page.editor.get().clip!.segments.map(({ id }) => id)).toEqual(['b', 'a']);
  },
};

const ONCE = 'paid once';

/** Lets one mishap come between the press and its result. The user presses again if he misses the result. */
async function outcomeOf(world: World, order: Order, happen: (typeof MISHAPS)[string]): Promise<string> {
  await world.begin();
  const look = async () => JSON.stringify((await order.found?.(world.page, world.wish)) ?? null);
  const before = await look();
  /** What the user sees, until its page is closed. */
  let seen: { page: Page; answer: unknown } | undefined;
  const press = async () => {
    const { page } = world;
    seen = { page, answer: await order.press(page, world.wish) };
  };
  const isThere = async () =>
    order.found ? (await look()) !== before : seen?.page === world.page && Boolean(seen.answer);
  await happen(world, press);
  if (!(await isThere())) await press();
  if (!(await isThere())) return 'lost';
  const { requests = 1 } = order;
  const times = Math.max(world.paidBy(MINSU), world.paidBy(JIYOUNG)) / requests;
  return times === 1 ? ONCE : `paid ${times} times`;
}

const ROWS = Object.values(ORDERS).flatMap((orders) =>
  typeof orders === 'string' ? [] : Object.entries(orders),
);

test.each(ROWS)('%s: paid once, and never lost', async (name, order) => {
  const world = await createWorld(order);
  const outcomes: Record<string, string> = {};
  for (const [mishap, happen] of Object.entries(MISHAPS))
    outcomes[mishap] = await outcomeOf(world, order, happen).catch(String);
  expect(outcomes).toEqual(Object.fromEntries(Object.keys(MISHAPS).map((mishap) => [mishap, ONCE])));
  const shown = Object.entries(SHOWN_BY).flatMap(([path, by]) => (by === name ? path : []));
  expect([...world.paths]).toEqual(expect.arrayContaining(shown));
});
