// Does on the Windows what the build and a film need, without any code of the application: it copies files, bundles
// scripts, loads all native modules and makes a film with a text above and one below. Where this fails, the machine or
// Wine is at fault. The arguments are a black video, the film's path and the native modules.
import { execFileSync } from 'node:child_process';
import { cp, mkdir, rm, writeFile } from 'node:fs/promises';

const [source, film, ...modules] = process.argv.slice(2);
const FOLDER = 'control';

await rm(FOLDER, { recursive: true, force: true });
await mkdir(`${FOLDER}/page`, { recursive: true });
await cp('assets', `${FOLDER}/assets`, { recursive: true });

const script = "import { createElement } from 'react';\nconsole.log(createElement('p'));\n";
await writeFile(`${FOLDER}/page/main.js`, script);
await writeFile(`${FOLDER}/page/index.html`, '<script type="module" src="./main.js"></script>');
const [esbuild, vite] = await Promise.all([import('esbuild'), import('vite')]);
await Promise.all([
  esbuild.build({ entryPoints: [`${FOLDER}/page/main.js`], outfile: `${FOLDER}/core.js`, bundle: true }),
  vite.build({ configFile: false, root: `${FOLDER}/page`, logLevel: 'error' }),
]);
for (const name of modules) await import(name);

const text = (align) => `Dialogue: 0,0:00:00.00,0:00:09.00,Default,,0,0,0,,{\\an${align}}자막이 보여요`;
await writeFile(
  `${FOLDER}/texts.ass`,
  `[Script Info]
PlayResX: 720
PlayResY: 1280
[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour
Style: Default,Pretendard,80,&H00FFFFFF
[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text
${text(8)}
${text(2)}
`,
);
const fonts = 'node_modules/pretendard/dist/public/static';
const picture = `scale=720:1280,gblur=sigma=5,ass=${FOLDER}/texts.ass:fontsdir=${fonts}`;
const coding = ['-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac'];
execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', source, '-vf', picture, ...coding, film]);
execFileSync('ffprobe', ['-v', 'error', film]);
