// The built-in caption fonts come from packages and are copied under the names the application knows them by.
import { copyFile, mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const google = (name, style) => `@expo-google-fonts/${name}/${style}`;

export const EMOJI_FILE = 'NotoEmoji-Bold.ttf';

const FONTS = {
  'Pretendard-Bold.otf': 'pretendard/dist/public/static/Pretendard-Bold.otf',
  'Pretendard-Black.otf': 'pretendard/dist/public/static/Pretendard-Black.otf',
  'Pretendard-Light.otf': 'pretendard/dist/public/static/Pretendard-Light.otf',
  'GothicA1-Bold.ttf': google('gothic-a1', '700Bold/GothicA1_700Bold.ttf'),
  'GothicA1-ExtraBold.ttf': google('gothic-a1', '800ExtraBold/GothicA1_800ExtraBold.ttf'),
  'BlackHanSans-Regular.ttf': google('black-han-sans', '400Regular/BlackHanSans_400Regular.ttf'),
  'Jua-Regular.ttf': google('jua', '400Regular/Jua_400Regular.ttf'),
  'DoHyeon-Regular.ttf': google('do-hyeon', '400Regular/DoHyeon_400Regular.ttf'),
  'NanumMyeongjo-ExtraBold.ttf': google('nanum-myeongjo', '800ExtraBold/NanumMyeongjo_800ExtraBold.ttf'),
  'GowunBatang-Regular.ttf': google('gowun-batang', '400Regular/GowunBatang_400Regular.ttf'),
  'NanumPenScript-Regular.ttf': google('nanum-pen-script', '400Regular/NanumPenScript_400Regular.ttf'),
  // These two have letters that the other fonts lack. After any change of this list, run `font-coverage.mjs`.
  'NotoSansKR-Bold.ttf': google('noto-sans-kr', '700Bold/NotoSansKR_700Bold.ttf'),
  [EMOJI_FILE]: google('noto-emoji', '700Bold/NotoEmoji_700Bold.ttf'),
};

/** These share a family name with the bold caption font, so they must never be in that font's folder. */
const EBOOK_FONTS = ['Pretendard-Regular.otf', 'Pretendard-SemiBold.otf'];

export async function copyEbookFonts(folder) {
  await mkdir(folder, { recursive: true });
  for (const name of EBOOK_FONTS)
    await copyFile(join('node_modules/pretendard/dist/public/static', name), join(folder, name));
}

/** The paths of the font files inside their packages. */
export const FONT_SOURCES = Object.values(FONTS).map((source) => join('node_modules', source));

const sizeOf = (path) =>
  stat(path).then(
    ({ size }) => size,
    () => -1,
  );

/**
 * Prepares the emoji font for the libass of ffmpeg 5.1, which reads only the first Windows character map of a font.
 * That map ends at U+FFFF, so most emoji would be drawn as boxes. This points its entry at the complete map.
 */
function withWholeCharacterMap(font) {
  const cmap = font.readUInt32BE(font.indexOf('cmap') + 8);
  const records = Array.from({ length: font.readUInt16BE(cmap + 2) }, (_, index) => cmap + 4 + 8 * index);
  const [short, whole] = [1, 10].map((encoding) =>
    records.find((at) => font.readUInt16BE(at) === 3 && font.readUInt16BE(at + 2) === encoding),
  );
  font.copy(font, short, whole, whole + 8);
  return font;
}

export async function copyFonts(folder) {
  await mkdir(folder, { recursive: true });
  const licences = new Map();
  for (const [name, source] of Object.entries(FONTS)) {
    const from = join('node_modules', source);
    const to = join(folder, name);
    if ((await sizeOf(from)) !== (await sizeOf(to))) {
      if (name === EMOJI_FILE) await writeFile(to, withWholeCharacterMap(await readFile(from)));
      else await copyFile(from, to);
    }
    const owner = source
      .split('/')
      .slice(0, source.startsWith('@') ? 2 : 1)
      .join('/');
    if (!licences.has(owner)) licences.set(owner, await licenceOf(owner));
  }
  // Written next to the folder, since libass may only find fonts inside.
  await writeFile(
    `${folder}-licences.txt`,
    [...licences].map(([owner, text]) => `${owner}\n\n${text}`).join('\n\n'),
  );
}

async function licenceOf(owner) {
  for (const name of ['LICENSE_FONT', 'LICENSE', 'dist/LICENSE.txt', 'dist/web/LICENSE.txt']) {
    const text = await readFile(join('node_modules', owner, name), 'utf8').catch(() => null);
    if (text) return text;
  }
  throw new Error(`no licence text found for the fonts of ${owner}`);
}
