// Measures the church thumbnails: refining a large mask, what a cutout leaves running, and dragging. Needs a build.
//   node scripts/bench-thumbs.mjs [FOLDER]     also draws sheets of all themes in all sizes into the folder
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadAppModules } from './app-modules.mjs';
import { contactSheet } from './contact-sheet.mjs';
import { runApplication } from './running-app.mjs';

const { refineMask, startModelHost, warmthModel, portrait, THEMES, SIZE_LABELS, median } =
  await loadAppModules(`
  export * from './src/church/thumbs/cutout/refine-mask.ts';
  export * from './src/church/thumbs/testing/stand-ins.ts';
  export * from './src/church/thumbs/thumb-limits.ts';
  export * from './src/kit/models/testing/model-host.ts';
  export * from './src/shared/numbers.ts';
  export * from './src/ui/features/church-thumbs/paint/themes.ts';`);
/**
 * Without a folder this is undefined, and only the measurements run.
 */
const [sheets] = process.argv.slice(2);
const TEXT = {
  label: '주일예배 로마서 강해 12',
  title: '하나님을 사랑하는 자 곧 그의 뜻대로 부르심을 입은 자들에게는 모든 것이 합력하여 선을 이루느니라',
  verse: '로마서 8장 26-30절',
  name: '김은혜',
  role: '담임목사',
};

function measureMask() {
  const [width, height] = [4000, 3000];
  // The mask of a body surrounded by haze, with an arm too faint to be kept, so that every step of the refining has
  // work.
  const mask = new Uint8Array(width * height).map((_, at) => {
    // Turns the index into a position: x is the column, while y keeps a fraction because it is not
    // rounded, which does not matter for these shapes.
    const [x, y] = [at % width, at / width];
    // The body is an ellipse around (2000, 2000), 900 pixels to each side and 1500 up and down, so
    // the lower edge of the picture cuts it off.
    if (Math.hypot((x - 2000) / 900, (y - 2000) / 1500) < 1) return 255;
    // The arm is a band of value 110 between rows 1500 and 1800, wherever the body does not cover
    // it. The rest is haze from 0 to 44, in a pattern that is the same in each run.
    return y > 1500 && y < 1800 ? 110 : (x * 7 + y * 13) % 45;
  });
  // Takes both clocks, since the processor time can exceed the elapsed time if other threads work,
  // and falls below it if the process has to wait.
  const [startedAt, cpuBefore] = [performance.now(), process.cpuUsage()];
  refineMask(mask, width, height);
  const { user, system } = process.cpuUsage(cpuBefore);
  console.log(
    `12 million pixels refined in ${Math.round(performance.now() - startedAt)} ms (${Math.round((user + system) / 1000)} ms of CPU)`,
  );
}

const press = (page, name) => page.locator(`::-p-aria(${name})`).click();
/**
 * The data URL serves twice: as the picture for the sheets, and as a text that can be compared to
 * see whether the canvas has changed.
 */
const shownPicture = (page) => page.$eval('main canvas', (canvas) => canvas.toDataURL('image/jpeg', 0.9));

async function openCard(page, doc) {
  // An open card is saved when the page closes, and would then be first in the list. So close it before.
  await page.reload();
  // The card is stored through the application's own interface, behind the back of the page, so
  // the second reload is needed to show it in the list.
  await page.evaluate((sent) => qxDesktop.church.thumbCardSave({ id: crypto.randomUUID(), doc: sent }), doc);
  await page.reload();
  await press(page, '썸네일[role="button"]');
  await page.locator('main li[aria-label] > [aria-label$="열기"]').click();
  // A new canvas is 300 pixels wide by default, so a width of 1280 tells that the editor has set
  // it up.
  await page.waitForFunction(() => document.querySelector('main canvas')?.width === 1280);
}

async function measureDrag(page) {
  const { x, y, width, height } = await (await page.$('main canvas')).boundingBox();
  await page.mouse.move(x + width * 0.8, y + height * 0.6);
  await page.mouse.down();
  const before = await page.metrics();
  // Moves the pointer once in each frame.
  const gaps = await page.$eval(
    'main canvas',
    async (canvas, left, top) => {
      // The moves are made inside the page, one after each frame. Sent from this script, they
      // would arrive at the pace of the connection and not of the frames. The button itself is
      // pressed and released with the real mouse.
      const times = [];
      for (let step = 0; step <= 240; step++) {
        times.push(await new Promise(requestAnimationFrame));
        // Goes one pixel to the left in each step and up to 40 pixels up and down, 240 pixels in
        // all.
        const [clientX, clientY] = [left - step, top + 40 * Math.sin(step / 9)];
        canvas.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY }));
      }
      // Step 0 to 240 give 241 times and thus 240 gaps. After slice(1) the index points at the
      // time before: the first gap is times[1] minus times[0].
      return times.slice(1).map((time, index) => time - times[index]);
    },
    x + width * 0.8,
    y + height * 0.6,
  );
  // The metric is in seconds for the whole drag, so 0.96 seconds over 240 gaps come to 4 ms a
  // frame.
  const work = (((await page.metrics()).TaskDuration - before.TaskDuration) * 1000) / gaps.length;
  await page.mouse.up();
  // A screen with 60 frames a second has gaps of about 16.7 ms, so a gap over 20 ms there means
  // that a frame came late.
  const late = gaps.filter((gap) => gap > 20).length;
  console.log(
    `drag with ten stickers: ${work.toFixed(1)} ms of work a frame, median gap ${median(gaps).toFixed(1)} ms, ${late} of ${gaps.length} frames late`,
  );
}

async function drawSheets(page, name) {
  // Each row holds the size, the number of columns on the sheet, and the width and height handed
  // to the sheet.
  for (const [size, columns, width, height] of [
    ['wide', 4, 480, 274],
    ['tall', 7, 270, 474],
    ['square', 5, 380, 380],
  ]) {
    const pictures = [];
    let last = await shownPicture(page);
    // Presses a control, then reads the canvas until it differs from the last picture. A press
    // that changes nothing would never return, so call it only for a choice that is not yet in
    // effect.
    const afterPress = async (label) => {
      await press(page, label);
      for (const before = last; last === before; ) last = await shownPicture(page);
    };
    // The card is wide when it opens, as the width of 1280 in openCard shows. Pressing that size
    // again would leave the wait above without an end.
    if (size !== 'wide') await afterPress(SIZE_LABELS[size]);
    for (const { label } of Object.values(THEMES)) {
      await afterPress(`${label}[role="button"]`);
      // Cuts off the head of the data URL up to the comma and keeps the JPEG itself.
      pictures.push(Buffer.from(last.split(',')[1], 'base64'));
    }
    await contactSheet(join(sheets, `${name}-${size}.png`), pictures, { columns, width, height });
  }
}

// Runs before the application starts, so the two do not compete for the processor.
measureMask();
const folder = await mkdtemp(join(tmpdir(), 'bench-thumbs-'));
const host = await startModelHost({ 'isnet-general': warmthModel() }, folder);
// Has to come before the start, so that the application finds its flavor and the model file of the
// local host.
Object.assign(process.env, { QX_FLAVOR: 'church', QX_DEV_MODELS: host.file });
const { page, pid, quit } = await runApplication(join(folder, 'data'));
page.setDefaultTimeout(60_000);
try {
  // The photo crosses into the page as a list of numbers, because arguments are sent as JSON, and
  // is made into bytes again there. The cutout works on the id that storing the photo returned.
  const { id, box } = await page.evaluate(
    async (bytes) => {
      const photo = await qxDesktop.church.thumbPhoto({ bytes: new Uint8Array(bytes), kind: 'photo' });
      return qxDesktop.church.thumbCutout({ id: photo.id });
    },
    [...(await portrait())],
  );
  const children = execFileSync('ps', ['-A', '-o', 'ppid=,args=']).toString().split('\n');
  // Each line begins with the id of the parent, and parseInt stops at the first character that is
  // no digit: " 4321 node x" gives 4321. So only direct children of the application count.
  const workers = children.filter(
    (line) => Number.parseInt(line, 10) === pid && line.includes('cutout-worker'),
  );
  console.log(`workers alive when the cutout has answered: ${workers.length}`);

  const plain = { theme: 'thanksgiving', text: TEXT };
  // The photo's id is the cutout's id without ".cut". The box is turned from pixels into shares of
  // an 800 by 600 picture, so an x of 200 becomes 0.25. Another portrait size would need other
  // divisors.
  const person = {
    ...plain,
    photos: { photo: id.replace('.cut', ''), cutout: id },
    box: { x: box.x / 800, y: box.y / 600, w: box.width / 800, h: box.height / 600 },
  };
  const { stickers } = await page.evaluate(() => qxDesktop.church.assets());
  await openCard(page, {
    ...person,
    stickers: stickers.slice(0, 10).map((sticker) => ({ key: sticker.id, id: sticker.id })),
  });
  await measureDrag(page);
  console.log(`load ${loadavg()[0].toFixed(1)}`);

  if (sheets) await mkdir(sheets, { recursive: true });
  // Three documents in three sizes make nine sheets, such as scene-wide.png. Without a folder the
  // object is empty and the loop does nothing.
  for (const [name, doc] of Object.entries(
    sheets ? { scene: plain, symbol: { ...plain, variant: 'symbol' }, person } : {},
  )) {
    await openCard(page, doc);
    await drawSheets(page, name);
  }
} finally {
  // The application ends before its model host and its folder go away.
  await quit();
  host.close();
  await rm(folder, { recursive: true, force: true });
}
