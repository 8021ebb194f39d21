// Writes the table of the font catalogue and a sample picture for each row, from the packages of
// `font-catalog-rows.mjs`. Both are kept in the repository. libass draws the samples, so a row whose family it
// doesn't find, or whose label the font can't write, stops the script.
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { loadAppModules } from './app-modules.mjs';
import { FIRST_WEIGHTS, HANGUL, LATIN, MORE_HANGUL, TRANSLATIONS } from './font-catalog-rows.mjs';
import { filesOfPackage, readFromPackage } from './font-packages.mjs';

const run = promisify(execFile);
const TABLE = 'src/media/fonts/font-catalog.json';
const SAMPLES = 'src/ui/public/looks/catalog';
/**
 * Height of each finished picture in pixels. The letter heights in `drawSample` are measured
 * against it.
 */
const SAMPLE_HEIGHT = 80;
const [REGULAR, BOLD] = [400, 700];

/** How each weight is written in an id and in a label. */
const WEIGHTS = {
  100: ['thin', '실처럼'],
  200: ['extralight', '아주 가늘게'],
  300: ['light', '가늘게'],
  400: ['regular', '보통'],
  500: ['medium', '중간'],
  600: ['semibold', '조금 굵게'],
  700: ['bold', '굵게'],
  800: ['extrabold', '아주 굵게'],
  900: ['black', '블랙'],
  950: ['extrablack', '엑스트라 블랙'],
};

const app = await loadAppModules(`
  export * from './src/media/font-file.ts';
  export * from './src/media/shorts-font-presets.ts';
  export { decodeWoff2 } from './src/media/fonts/woff2/decode.ts';
`);
/**
 * The fonts that the application already knows, used in `rowsOf` to link a row to its preset or to
 * leave it out.
 */
const presets = app.FONT_PRESET_ORDER.map(app.getShortsFontConfig);

/**
 * Accepts what a package's pattern captured: `700` gives 700, `ExtraBold` gives 800, `Heavy`
 * counts as black and gives 900, and no capture means 400. An unknown word gives NaN, which
 * `rowsOf` never asks for.
 */
function weightOf(name = 'regular') {
  const word = name.toLowerCase().replace('heavy', 'black');
  return Number(name) || Number(Object.keys(WEIGHTS).find((weight) => WEIGHTS[weight][0] === word));
}

/** Returns a package's font files by weight. */
async function sourcesOf({ pkg, ref, pattern }) {
  const found = (await filesOfPackage({ pkg, ref })).map((path) => pattern.exec(path)).filter(Boolean);
  // The patterns are anchored at both ends, so the first element of a match is the whole path. If
  // two files have the same weight, the later one in the archive wins.
  return new Map(found.map(([path, weight]) => [weightOf(weight), { pkg, ref, path }]));
}

async function licenseOf({ pkg, ref }) {
  const files = await filesOfPackage({ pkg, ref });
  // The order matters: a licence file meant for the font is preferred to the package's general
  // `LICENSE`.
  const path = ['LICENSE_FONT', 'dist/LICENSE.txt', 'fonts/OFL.txt', 'LICENSE'].find((name) =>
    files.includes(name),
  );
  const text = String(await readFromPackage({ pkg, ref, path }));
  const kinds = { ofl: /open font license/i, apache: /apache license/i, ufl: /ubuntu font licen/i };
  const license = Object.keys(kinds).find((kind) => kinds[kind].test(text));
  // Stops the script for a licence that isn't one of the three kinds, since `LICENSES.txt` names
  // only those.
  if (!license) throw new Error(`${pkg} has a licence that nobody has read`);
  return license;
}

async function readFont(source) {
  const bytes = await readFromPackage(source);
  // The tables can only be read from the unpacked font. The size and the hash below still describe
  // the file as it lies in the package.
  const sfnt = source.path.endsWith('.woff2') ? app.decodeWoff2(bytes).sfnt : bytes;
  if (app.fontTable(sfnt, 'fvar')) throw new Error(`${source.path} is a variable font`);
  const sha256 = createHash('sha256').update(bytes).digest('hex');
  return { sfnt, facts: { family: app.parseFontFamily(sfnt), source, size: bytes.length, sha256 } };
}

/**
 * Draws the sample of a font. Fonts of the same size look differently large, so a single letter above the label is
 * measured to set the scale.
 */
async function drawSample({ id, family, label, category }, sfnt) {
  // The height in pixels that the capital or the syllable gets in a finished picture of
  // `SAMPLE_HEIGHT`.
  const [letter, letterHeight] = category === 'latin' ? ['H', 38] : ['한', 46];
  // The canvas has two bands of equal height, the measuring letter in the upper one and the label
  // in the lower one. Both lines stand at the middle of their band, so a position measured in one
  // can be carried over to the other.
  const [width, band] = [3200, 480];
  // Each font overwrites the one before, so libass finds only this font in the folder. For this
  // reason samples can't be drawn in parallel.
  await writeFile(join(work, 'fonts/font.ttf'), sfnt);
  const line = (text, y) => `Dialogue: 0,0:00:00.00,0:00:01.00,s,{\\an4\\q2\\pos(60,${y})}${text}`;
  const document = [
    ...['[Script Info]', 'ScriptType: v4.00+', `PlayResX: ${width}`, `PlayResY: ${2 * band}`],
    ...[
      '[V4+ Styles]',
      'Format: Name, Fontname, Fontsize, PrimaryColour',
      `Style: s,${family},200,&H00FFFFFF`,
    ],
    ...[
      '[Events]',
      'Format: Layer, Start, End, Style, Text',
      line(letter, band / 2),
      line(label, band * 1.5),
    ],
  ];
  await writeFile(join(work, 's.ass'), document.join('\n'));
  const graph = `color=black:s=${width}x${2 * band},format=rgb24,ass=s.ass:fontsdir=fonts`;
  const args = ['-v', 'verbose', '-y', '-f', 'lavfi', '-i', graph, '-frames:v', '1', 's.png'];
  // The verbose log goes to stderr and contains the lines in which libass tells its choice of
  // font.
  const { stderr } = await run('ffmpeg', args, { cwd: work });
  // A path means that libass chose a font of this machine instead.
  const chosen = stderr.match(/fontselect: .*/g);
  // More than one choice means that libass had to look for another font, for instance for a letter
  // that this one lacks.
  if (chosen.length !== 1 || chosen[0].includes('-> /')) throw new Error(`${id}: ${chosen.join('; ')}`);

  const cut = (area) => sharp(join(work, 's.png')).extract(area);
  const inkOf = async (top) => {
    // The band is cut out into a buffer first, so that `trim` sees this band alone, whatever order
    // sharp gives the steps of one pipeline.
    const part = await cut({ left: 0, top, width, height: band }).toBuffer();
    return (await sharp(part).trim().toBuffer({ resolveWithObject: true })).info;
  };
  const [above, ink] = await Promise.all([0, band].map(inkOf));
  // The height to cut out so that the letter has its intended size after scaling. An H of 152
  // pixels gives 152 * 80 / 38 = 320, and reducing 320 to 80 makes the H 38 high.
  const height = Math.round((above.height * SAMPLE_HEIGHT) / letterHeight);
  // Centres the cut on the letter's middle, moved down by one band. sharp gives trim offsets as
  // negative numbers, hence the minus. If the H of 152 pixels starts at 164, the top is 480 + 164
  // - 84 = 560, and the cut from 560 to 880 has its middle at 720, just where the label stands.
  const top = Math.round(band - above.trimOffsetTop + (above.height - height) / 2);
  const { data, info } = await cut({ left: -ink.trimOffsetLeft, top, width: ink.width, height })
    .resize({ height: SAMPLE_HEIGHT })
    .extractChannel(0)
    .raw()
    .toBuffer({ resolveWithObject: true });
  const size = { width: info.width, height: info.height };
  // The text was drawn white on black, so one colour channel tells how much each pixel is covered.
  // It becomes the transparency of a plain white picture.
  const white = await sharp({ create: { ...size, channels: 3, background: 'white' } })
    .joinChannel(data, { raw: { ...size, channels: 1 } })
    .png()
    .toBuffer();
  await sharp(white)
    .png({ colours: 16, dither: 0 })
    .toFile(join(SAMPLES, `${id}.png`));
}

/**
 * Shared by all calls of `rowsOf`, so a family that appears in two lists belongs to the row that
 * comes first.
 */
const families = new Set();

/**
 * Returns one row for each family name. The regular and the bold file share a name, and the bold one is easier to read.
 */
async function rowsOf([id, label, category, from, plainWeight], { namesWeight = false } = {}) {
  const sources = await sourcesOf(from);
  const license = await licenseOf(from);
  const first = plainWeight ?? (sources.has(BOLD) ? BOLD : REGULAR);
  // Bold comes before the other weights so that it claims a family name that it shares with the
  // regular file. With 400, 700 and 900 in the package, the order is 700, 400, 900. A Latin font
  // gets only its first weight.
  const others = category === 'latin' ? [] : [BOLD, ...Object.keys(WEIGHTS).map(Number)];
  const rows = [];
  for (const weight of new Set([first, ...others].filter((each) => sources.has(each)))) {
    const { sfnt, facts } = await readFont(sources.get(weight));
    const { family, ...file } = facts;
    // Undefined if no preset has this family, and `JSON.stringify` then leaves the key out of the
    // table.
    const preset = presets.find((config) => config.family === family)?.preset;
    // These families are built in for titles only, and no preset uses them for captions.
    const isTitleOnly = !preset && presets.some(({ titleFamily }) => titleFamily === family);
    if (families.has(family) || isTitleOnly) continue;
    families.add(family);
    // With `namesWeight`, a package of one or two weights still gets the plain id. So `galmuri11`
    // can stay as it is, while a package with more weights gives ids such as `pretendardbold`.
    const isPlain = weight === first && !(namesWeight && sources.size > 2);
    const [word, name] = WEIGHTS[weight];
    const named = isPlain ? { id, label } : { id: id + word, label: `${label} ${name}` };
    const row = { ...named, family, category, ...file, license, preset };
    await drawSample(row, sfnt);
    rows.push({ row, isPlain, weight });
  }
  // The rows were made with the preferred weight first, and are returned from thin to black.
  return rows.sort((one, other) => one.weight - other.weight);
}

/**
 * `drawSample` reads this variable, so it has to be set before the first call of `rowsOf`.
 */
const work = await mkdtemp(join(tmpdir(), 'font-catalog-'));
await mkdir(join(work, 'fonts'));
// Removes the old pictures, so that none is left of a font that is no longer offered.
await rm(SAMPLES, { recursive: true, force: true });
await mkdir(SAMPLES);
try {
  const [plain, further, translations] = [[], [], []];
  // Latin rows have no category of their own and get one here, to fit the shape that `rowsOf`
  // takes.
  for (const font of [...HANGUL, ...LATIN.map(([id, label, from]) => [id, label, 'latin', from])]) {
    for (const { row, isPlain } of await rowsOf(font)) (isPlain ? plain : further).push(row);
  }
  for (const font of MORE_HANGUL) {
    further.push(...(await rowsOf(font, { namesWeight: true })).map(({ row }) => row));
  }
  // Translation fonts are read in the regular weight only. They get no sample and aren't checked
  // against `families`.
  for (const [id, label, language, from] of TRANSLATIONS) {
    const { facts } = await readFont((await sourcesOf(from)).get(REGULAR));
    translations.push({ id, label, languages: [language], ...facts, license: await licenseOf(from) });
  }
  // Ids that aren't listed share the last rank. Sorting is stable, so they keep the order in which
  // they were made.
  const rank = ({ id }) => (FIRST_WEIGHTS.includes(id) ? FIRST_WEIGHTS.indexOf(id) : FIRST_WEIGHTS.length);
  const fonts = [...plain, ...further.sort((one, other) => rank(one) - rank(other))];
  await writeFile(TABLE, JSON.stringify({ fonts, translations }, null, 2));
  await run('npx', ['biome', 'format', '--write', TABLE]);
  const notice = fonts.map(
    ({ id, source, license }) => `${id}.png\t${source.pkg}@${source.ref}\t${license}\n`,
  );
  const head =
    'Each picture shows a font of the package beside it, under that licence (SIL Open Font, Apache, Ubuntu).\n\n';
  await writeFile(join(SAMPLES, 'LICENSES.txt'), head + notice.join(''));
  console.log(`${fonts.length} fonts`);
} finally {
  await rm(work, { recursive: true });
}
