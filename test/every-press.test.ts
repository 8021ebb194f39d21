// Presses everything that stands for something in the open clip, and then keys. The walk finds what can be pressed by
// itself, so that a new lane or list is covered, too. `QX_CHURCH=1` walks through the church edition.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { env } from 'node:process';
import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import { SENTENCES, transcriptOf } from '#shared/testing/sample-project.ts';
import { handsOn } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';
import { layerCases } from './layer-frames.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';

const folder = newFolder('every-press');
/** Silent between the words, so that there are pauses to press. */
const SPOKEN = ['-af', "volume=0:enable='gt(mod(t,1),0.2)'", '-preset', 'ultrafast'];
const isChurch = Boolean(env.QX_CHURCH);
const start = (church = isChurch) =>
  startApp({ church, args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });

/** Opens a clip that has something in every lane. */
async function openFullClip(app: App) {
  const { kinds } = layerCases(app.userDataDir);
  const layers = Object.entries({
    mosaic: { ...kinds.mosaic, x: 0.05, y: 0.05, w: 0.2, h: 0.1, hides: [] },
    text: { ...kinds.text, text: '바다에서 하루', y: 0.45 },
    motion: { ...kinds.motion, y: 0.8 },
    picture: { ...kinds.picture, x: 0.6, y: 0.55 },
  }).map(([id, layer]) => ({ id, from: 0, to: 5, ...layer }) as Layer);
  const voice = join(app.userDataDir, 'tts', 'voice.wav');
  mkdirSync(dirname(voice), { recursive: true });
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=3', voice]);
  const spoken = transcriptOf(...SENTENCES);
  const words = spoken.words.map((word) => ({ ...word, end: word.start + 0.2 }));
  const at = { clipId: 'clip' };
  const project = await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), ...SPOKEN),
    { type: 'set-transcript', transcript: { ...spoken, words } },
    {
      type: 'add-clip',
      ...at,
      title: '바다',
      segments: [
        { id: 'a', sourceStart: 0, sourceEnd: 3 },
        { id: 'b', sourceStart: 3, sourceEnd: 6 },
      ],
    },
    { type: 'set-segment-transition', ...at, segmentId: 'b', transition: 'slide-left' },
    { type: 'set-title', ...at, title: { mode: 'fixed', line1: '여름 바다' } },
    {
      type: 'set-design',
      ...at,
      design: {
        layers,
        bgm: { id: 'mirrorball', volume: 0.2, fade: true, ducking: true },
        sfx: [
          { id: 'ding', sound: 'ding', at: 1 },
          { id: 'pop', sound: 'pop', at: 4 },
        ],
        narration: { path: voice, from: 1, volume: 1 },
      },
    },
  );
  return project.id;
}

/** What the clip and its timeline contain, each under a name of its own. */
function partsOf({ segments, design }: Clip, bookmarks: number): Map<string, string> {
  const { layers = [], sfx = [], ...looks } = design;
  return new Map(
    Object.entries({
      ...Object.fromEntries(segments.map((cut) => [`cut ${cut.id}`, [cut.sourceStart, cut.sourceEnd]])),
      ...Object.fromEntries(segments.map((cut) => [`transition ${cut.id}`, cut.transitionIn])),
      ...Object.fromEntries(
        segments.flatMap(({ captions }) => captions.map((line) => [`caption ${line.captionId}`, line])),
      ),
      ...Object.fromEntries(layers.map((layer) => [`layer ${layer.id}`, layer])),
      ...Object.fromEntries(sfx.map((cue) => [`effect ${cue.id}`, cue])),
      ...looks,
      bookmarks,
    }).map(([name, value]) => [name, JSON.stringify(value)]),
  );
}

/** Saves the project and returns what its clip contains. */
async function storedParts(app: App, id: string): Promise<Map<string, string>> {
  const { page } = app;
  await handsOn(app).chord('s');
  await page.waitForFunction(() => document.querySelector('header')!.textContent.includes('저장됐어요'));
  const { clips } = await storedProject(app, id);
  const flags = await page.$$eval('[data-flag]', (all) => all.length);
  return partsOf(clips.at(-1)!, flags);
}

function changedIn(before: Map<string, string>, after: Map<string, string>): string[] {
  const names = new Set([...before.keys(), ...after.keys()]);
  return [...names].filter((name) => before.get(name) !== after.get(name));
}

/** Where things of the clip can be pressed. */
const PLACES = [
  'section[aria-label="타임라인"] button',
  '[data-stage-frame] button',
  '[role="tabpanel"] [data-token]',
  '[role="tabpanel"] li button',
];

const CONTROLS = ['[role="tabpanel"] :is(button, input, textarea, [role="slider"])'];
const TEXT_FIELDS = 'textarea, [contenteditable], input:is([type="text"], [type="search"], :not([type]))';

interface Thing {
  place: string;
  name: string;
  /** Counts things of the same name. */
  nth: number;
}

/** Returns everything that can be pressed now. With `oneOfEach`, of those that look alike only the first. */
const thingsOn = (page: Page, wanted: readonly string[], oneOfEach = false): Promise<Thing[]> =>
  page.evaluate(
    (places, oneOfEach) => {
      const looks = new Set<string>();
      const seen = new Map<string, number>();
      return places.flatMap((place) =>
        [...document.querySelectorAll<HTMLElement>(place)].flatMap((one) => {
          const name = one.ariaLabel || one.textContent || one.title;
          const nth = seen.get(place + name) ?? 0;
          seen.set(place + name, nth + 1);
          const look = one.tagName + one.className;
          const isKnown = oneOfEach && looks.has(look);
          looks.add(look);
          return isKnown ? [] : { place, name, nth };
        }),
      );
    },
    wanted,
    oneOfEach,
  );

/** Returns a point at which nothing covers a thing; null when there is none. */
const pointOn = (page: Page, thing: Thing) =>
  page.evaluate(async ({ place, name, nth }) => {
    const all = [...document.querySelectorAll<HTMLElement>(place)];
    const one = all.filter((each) => (each.ariaLabel || each.textContent || each.title) === name)[nth];
    if (!one) return null;
    one.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    // A panel that has just opened may still move its rows.
    for (let top = Number.NaN; top !== one.getBoundingClientRect().top; ) {
      ({ top } = one.getBoundingClientRect());
      await new Promise((drawn) => setTimeout(drawn, 50));
    }
    const { x, y, width, height } = one.getBoundingClientRect();
    const shares = [0.5, 0.25, 0.75, 0.1, 0.9];
    const points = shares.flatMap((down) =>
      shares.map((across) => ({ x: x + across * width, y: y + down * height })),
    );
    const free = points.find((point) => one.contains(document.elementFromPoint(point.x, point.y)));
    const isCut = one.closest('[data-cut]') !== null;
    return free ? { ...free, isCut, isPicked: one.ariaPressed === 'true' } : null;
  }, thing);

test('a key changes only what was pressed before it, and undo brings it back', async () => {
  const app = await start();
  const { page } = app;
  const { keyboard, chord, press } = handsOn(app);
  const id = await openFullClip(app);
  const parts = () => storedParts(app, id);
  const isTyping = () =>
    page.evaluate(() => document.activeElement!.matches('input, textarea, [contenteditable]'));
  /** Lets go of everything and returns to the same moment. */
  const rest = async () => {
    for (let step = 0; step < 3; step += 1) await keyboard.press('Escape');
    await keyboard.press('Home');
    await keyboard.press('ArrowRight');
  };
  const stageIsFull = async () => {
    await page.waitForSelector('[data-stage-text="title"]');
    await page.waitForSelector('[data-stage-layer="text"]');
  };

  await keyboard.press('m');
  const faults: string[] = [];
  const walked = new Set<string>();
  const walk = async (tab: string) => {
    await press(tab, 'tab');
    await rest();
    await stageIsFull();
    const before = await parts();
    for (const thing of await thingsOn(page, PLACES)) {
      const label = Object.values(thing).join(' ');
      if (walked.has(label)) continue;
      const check = (isRight: boolean, what: string, changed: string[] = []) =>
        isRight || faults.push(`${label}: ${what} ${changed.join()}`);
      const undone = async () => {
        await rest();
        for (let step = 0; step < 4; step += 1) {
          if (changedIn(before, await parts()).length === 0) return stageIsFull();
          await chord('z');
        }
        check(false, 'undo left', changedIn(before, await parts()));
      };
      const isCut = (part: string) => part.startsWith('cut ');

      await press(tab, 'tab');
      const point = await pointOn(page, thing);
      if (!point) continue;
      walked.add(label);
      await page.mouse.click(point.x, point.y);
      const isPicked = !point.isPicked && !(await isTyping()) && (await pointOn(page, thing))?.isPicked;
      await keyboard.press('Delete');
      const taken = changedIn(before, await parts());
      check(point.isCut || (taken.length <= 1 && !taken.some(isCut)), 'Delete took', taken);
      check(!isPicked || taken.length > 0, 'is picked, but Delete took nothing');
      await undone();

      await press(tab, 'tab');
      const again = await pointOn(page, thing);
      if (point.isCut || !again) continue;
      await page.mouse.click(again.x, again.y, { count: 2 });
      const typing = await isTyping();
      if (typing) {
        await keyboard.type('qws');
        await keyboard.press('Escape');
        const typed = changedIn(before, await parts());
        check(typed.length <= 1 && !typed.some(isCut), 'typing changed', typed);
      }
      await undone();
    }
  };
  for (const tab of ['대본', '요소']) await walk(tab);
  expect(faults).toEqual([]);
  expect(PLACES.filter((place) => ![...walked].some((label) => label.startsWith(place)))).toEqual([]);
  await app.quit();
});

test('no control of a panel lets a key reach the film', async () => {
  // The other edition, so that one run sees both.
  const app = await start(!isChurch);
  const { page } = app;
  const { keyboard, chord } = handsOn(app);
  const id = await openFullClip(app);
  const before = await storedParts(app, id);
  /** The film's cuts as the timeline names them. */
  const cuts = () => page.$$eval('[data-cut] [aria-label]', (all) => all.map((one) => one.ariaLabel).join());
  const cutsBefore = await cuts();
  const hasUndo = () => page.$eval('[aria-label="되돌리기"]', (undo) => undo.ariaDisabled !== 'true');
  /** Closes whatever a control has opened. Without a system's dialog for files, a message says so. */
  const returnTo = async (tab: string) => {
    do await keyboard.press('Escape');
    while (await page.$('>>> :is(dialog[open], [role$="dialog"])'));
    await page.$$eval(
      '[role="tab"]',
      (tabs, wanted) => (tabs.find((one) => one.textContent === wanted) as HTMLElement).click(),
      tab,
    );
  };

  const faults: string[] = [];
  const tabs = await page.$$eval('[role="tab"]', (all) => all.map((one) => one.textContent));
  const pressed = new Set<string>();
  for (const tab of tabs) {
    await returnTo(tab);
    await page.waitForSelector(`[aria-label="${tab}"]${CONTROLS[0]}`);
    for (const thing of await thingsOn(page, CONTROLS, true)) {
      let point = await pointOn(page, thing);
      if (!point) {
        // That message may have come late and cover the panel.
        await returnTo(tab);
        point = await pointOn(page, thing);
      }
      if (!point) continue;
      pressed.add(tab);
      await page.mouse.click(point.x, point.y);
      await keyboard.press('Delete');
      if (await page.evaluate((fields) => document.activeElement!.matches(fields), TEXT_FIELDS))
        await keyboard.type('qws');
      if ((await cuts()) !== cutsBefore) faults.push(`${tab}: ${thing.name}`);
      await returnTo(tab);
      while (await hasUndo()) await chord('z');
    }
  }
  expect(faults).toEqual([]);
  expect(changedIn(before, await storedParts(app, id))).toEqual([]);
  expect([...pressed]).toEqual(tabs);
  await app.quit();
});

test('a new element takes what is typed, and undo works from its field and beside a small panel', async () => {
  const app = await start();
  const { page } = app;
  const { keyboard, chord, press } = handsOn(app);
  const id = await openFullClip(app);
  const before = await storedParts(app, id);
  const changed = async () => changedIn(before, await storedParts(app, id));

  const adds = {
    text: async () => {
      await press('글자');
      await press('시선 끌기');
    },
    motion: async () => {
      await press('모션');
      await page.locator('[aria-label="모션 찾기"]').fill('막대 그래프');
      await keyboard.press('Enter');
    },
    ranking: () => press('순위'),
  };
  for (const [name, add] of Object.entries(adds)) {
    await press('요소', 'tab');
    await add();
    await page.waitForSelector('textarea:focus');
    await keyboard.type('qws');
    const after = await storedParts(app, id);
    expect([name, changedIn(before, after).length]).toEqual([name, 1]);
    expect([...after].some(([part, value]) => part.startsWith('layer ') && value?.includes('qws'))).toBe(
      true,
    );
    // The first press takes the word back, the last one the element. The focus is still in its field. Letters that
    // arrive slowly are steps of their own.
    let presses = 0;
    for (; presses < 4 && (await changed()).length > 0; presses += 1) await chord('z');
    expect([name, await changed()]).toEqual([name, []]);
    expect(presses).toBeGreaterThan(1);
    await keyboard.press('Escape');
    await keyboard.press('Escape');
  }

  await press('요소', 'tab');
  await page.locator('[role="tabpanel"] button::-p-text(모자이크)').click({ count: 2 });
  await expect.poll(changed, { timeout: 30_000 }).toHaveLength(1);
  await chord('z');

  await press('전환 고르기 · 왼쪽으로');
  await press('없음');
  await chord('z');
  expect(await changed()).toEqual([]);
  await app.quit();
});

test('a drag picks what it moves, so that Delete leaves what was picked before', async () => {
  const app = await start();
  const { page } = app;
  const { keyboard, drag } = handsOn(app);
  const id = await openFullClip(app);
  // Back in its place, the title makes no undo step.
  const title = await page.waitForSelector('[data-stage-text="title"]');
  const { x, y } = await title!.clickablePoint();
  await page.mouse.move(x, y);
  await page.mouse.down();
  for (const to of [y + 40, y]) await page.mouse.move(x, to, { steps: 5 });
  await page.mouse.up();
  await page.waitForSelector('[aria-label="되돌리기"][aria-disabled]');

  const moves = {
    title: () => drag('[data-stage-text="title"]', 0, 40),
    captions: () => drag('[data-stage-text="caption"]', 0, -40),
    'edge of a caption': () => drag('[aria-label="타임라인"] [role="slider"][title*="자막"]', 8, 0),
  };
  for (const [name, move] of Object.entries(moves)) {
    await page.locator('[data-cut] [aria-label^="컷 1"]').click();
    await move();
    await keyboard.press('Delete');
    const cuts = [...(await storedParts(app, id)).keys()].filter((part) => part.startsWith('cut '));
    expect([name, cuts]).toEqual([name, ['cut a', 'cut b']]);
  }
  await app.quit();
});
