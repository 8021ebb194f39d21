// Makes the emoji catalogue: node scripts/stickers/make-emoji-table.mjs. It fetches 700 MB of moving emoji for their
// digests, so it runs only when a version changes.
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { scratchPackage } from '../scratch-package.mjs';

const MOVING_VERSION = '1.0.0';
const MOVING_PACKAGES = [1, 2, 3, 4].map((number) => `@lobehub/fluent-emoji-anim-${number}`);
/** Names by the group numbers in the emoji data. Group 2 only has parts of emoji. */
const GROUP_NAMES = {
  0: '표정',
  1: '사람',
  3: '동물·자연',
  4: '음식',
  5: '여행·장소',
  6: '활동',
  7: '사물',
  8: '기호',
  9: '깃발',
};
const [FLAT, SOLID, MOVING] = [1, 2, 4];
/** Matches the flags of countries and regions, for which there are no flat pictures. */
const FLAG = /^1f1(e[6-9a-f]|f.)_|_e007f$/;

const sha256 = (bytes) => createHash('sha256').update(bytes).digest('hex');
const codeOf = (hex) =>
  hex
    .toLowerCase()
    .split('-')
    .filter((point) => point !== 'fe0f')
    .map((point) => point.padStart(4, '0'))
    .join('_');

/** Returns whether a file is really animated. Many files in the packages aren't. */
function moves(webp) {
  const frames = new Set();
  for (let at = 12; at + 8 <= webp.length; ) {
    const size = webp.readUInt32LE(at + 4);
    if (webp.toString('latin1', at, at + 4) === 'ANMF')
      frames.add(sha256(webp.subarray(at + 24, at + 8 + size)));
    at += 8 + size + (size % 2);
  }
  return frames.size > 1;
}

const files = new Map();
for (const [index, name] of MOVING_PACKAGES.entries()) {
  const folder = join(await scratchPackage(name, MOVING_VERSION), 'assets');
  for (const file of await readdir(folder)) {
    const bytes = await readFile(join(folder, file));
    if (moves(bytes)) files.set(codeOf(file.replace('.webp', '')), [index, file, sha256(bytes)]);
  }
}

const data = join(await scratchPackage('emojibase-data', '17.0.0'), 'ko/data.json');
const all = JSON.parse(await readFile(data, 'utf8'))
  .filter(({ group }) => group in GROUP_NAMES)
  .sort((one, other) => one.order - other.order);

const [emoji, extra, tones, moving] = [[], [], {}, []];
for (const { hexcode, label, tags = [], skins = [] } of all) {
  const [code, words] = [codeOf(hexcode), tags.join(' ')];
  emoji.push([code, label, words, (FLAG.test(code) ? 0 : FLAT) | SOLID | (files.has(code) ? MOVING : 0)]);
  if (!files.has(code)) continue;
  const variants = skins
    .map((skin) => ({ ...skin, code: codeOf(skin.hexcode) }))
    .filter((skin) => files.has(skin.code));
  const five = [1, 2, 3, 4, 5].map((tone) => variants.find((skin) => skin.tone === tone)?.code);
  if (five.every(Boolean)) tones[code] = five;
  for (const skin of variants)
    if (!tones[code]?.includes(skin.code)) extra.push([skin.code, skin.label, words, code]);
  moving.push(code, ...variants.map((skin) => skin.code));
}
const groups = Object.entries(GROUP_NAMES).map(([group, name]) => ({
  name,
  items: all.flatMap((each, index) => (each.group === Number(group) ? [index] : [])),
}));

// Writes one row in each line, so that changes are easy to review.
const list = (rows) => `[\n${rows.map((row) => JSON.stringify(row)).join(',\n')}\n]`;
const record = (pairs) => `{\n${pairs.map(([key, row]) => `"${key}":${JSON.stringify(row)}`).join(',\n')}\n}`;
const fields = {
  emoji: list(emoji),
  groups: list(groups),
  tones: record(Object.entries(tones)),
  extra: list(extra),
  packages: list(MOVING_PACKAGES.map((name) => `${name}@${MOVING_VERSION}`)),
  animated: record(moving.sort().map((code) => [code, files.get(code)])),
};
const text = Object.entries(fields).map(([name, value]) => `"${name}": ${value}`);
await writeFile('src/media/emoji/emoji-table.json', `{\n${text.join(',\n')}\n}\n`);
console.log(
  `${emoji.length} emoji, ${moving.length} moving files, ${extra.length} of them without a row or tone`,
);
