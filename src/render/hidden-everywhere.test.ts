// A face lies under a mosaic. No way in which a clip is drawn may show it, in any frame.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { ASPECTS, type BlurLayer, LAYOUTS, TRANSITIONS } from '#shared/project/project-types.ts';
import type { RenderCut, RenderPayload } from '#shared/render/render-payload.ts';
import { registerRenderChannels } from './render-channels.ts';
import type { RenderRequests } from './requests.ts';
import { createThumbnails } from './stills/thumbnail.ts';
import { ffmpeg } from './testing/flash-and-beep.ts';
import { realFilms } from './testing/real-films.ts';

const root = mkdtempSync(join(tmpdir(), 'hidden-'));
const noTexts = join(root, 'none.ass');
writeFileSync(noTexts, '[Script Info]\nScriptType: v4.00+\n\n[Events]\n');
afterAll(() => rmSync(root, { recursive: true }));

const renderSize = { width: 270, height: 480 };
const silences = [
  { startSeconds: 2, endSeconds: 2.5 },
  { startSeconds: 2.9, endSeconds: 3.5 },
];
const { services, renderFilm, frames } = realFilms(root, root, noTexts, silences);

/** The face is there from 2 to 5 seconds, as a chequered square in the middle of a grey wall. */
const source = join(root, 'source.mp4');
const squares = "geq=lum='255*mod(floor(X/16)+floor(Y/16),2)':cb=128:cr=128";
ffmpeg(
  ...['-f', 'lavfi', '-i', 'color=gray:s=640x360:r=30:d=8'],
  ...['-f', 'lavfi', '-i', `color=gray:s=96x96:r=30:d=8,${squares}`],
  ...['-filter_complex', "[0][1]overlay=272:132:enable='between(t,2,4.99)'", '-preset', 'ultrafast', source],
);

/** As the editor notes it: only for as long as the cut shows it. */
const hides = [{ start: 2.4, end: 3, x: 0.42, y: 0.36, w: 0.16, h: 0.28, strength: 3 }];
const mosaic: BlurLayer = { id: 'mosaic', kind: 'blur', from: 0, to: 1, x: 0, y: 0, w: 0.1, h: 0.1, hides };
const FACE: RenderCut = { id: 'face', sourceStartSeconds: 2.4, sourceEndSeconds: 3 };
const WALL: RenderCut = { id: 'wall', sourceStartSeconds: 6, sourceEndSeconds: 6.6 };

const clipOf = (more: Partial<RenderPayload> = {}, segments = [FACE]): RenderPayload => ({
  videoPath: source,
  canvasBackground: '#808080',
  renderQuality: 'hd',
  effects: { fadeOut: false },
  layers: [mosaic],
  candidate: { segments },
  ...more,
});

/** The numbers of the frames in which black squares can be seen beside white ones. */
function bareFrames(path: string): number[] {
  const { width, height } = renderSize;
  const scaled = ['-vf', `scale=${width}:${height}:flags=area,format=gray`, '-fps_mode', 'passthrough'];
  const pixels = ffmpeg('-i', path, ...scaled, '-f', 'rawvideo', '-');
  const size = width * height;
  return Array.from({ length: pixels.length / size }, (_, frame) => frame).filter((frame) => {
    let edges = 0;
    for (let at = frame * size + 4; at < (frame + 1) * size; at += 1)
      if (Math.abs(pixels[at]! - pixels[at - 4]!) > 140) edges += 1;
    return edges > 100;
  });
}

const filmOf = async (payload: RenderPayload) =>
  (await renderFilm(payload, join(root, 'film.mp4'), { renderSize })).outputPath;

test('a film hides a face through every transition', async () => {
  const cuts = [
    FACE,
    ...TRANSITIONS.map((transitionIn, at) => ({ ...(at % 2 ? FACE : WALL), transitionIn })),
  ].map((cut, at) => ({ ...cut, id: `cut${at}`, repeat: true as const }));
  expect(bareFrames(await filmOf(clipOf({}, cuts)))).toEqual([]);
  expect(bareFrames(await filmOf(clipOf({ layers: [] })))).toHaveLength(18);
  // The edges of a cut move into the silence around it.
  const said = { ...FACE, captions: [{ text: '안녕', startSeconds: 0, endSeconds: 0.6 }] };
  expect(bareFrames(await filmOf(clipOf({ silenceTrimMode: 'light' }, [said])))).toEqual([]);
});

test('stills hide it in every layout and shape', async () => {
  const looks: Partial<RenderPayload>[] = [
    ...ASPECTS.map((aspect, at) => ({ aspect, layout: LAYOUTS[at % LAYOUTS.length] })),
    { rotate: 90, mirror: true, sourceCrop: { x: 0.2, y: 0, w: 0.8, h: 0.9 } },
  ];
  for (const look of looks) {
    const { framePath } = await frames.renderShortPayloadToFrame(clipOf(look), { renderSize });
    expect(bareFrames(framePath), JSON.stringify(look)).toEqual([]);
  }
});

/** What is asked of each channel that draws a clip, and the field of its answer that names the file. */
const WAYS: Record<keyof RenderRequests, { file: string; request?: object }> = {
  'qx:shorts:render-preview': { file: 'previewPath' },
  'qx:shorts:render-sample-image': { file: 'samplePath' },
  'qx:shorts:render-frame': { file: 'framePath', request: { frameKind: 'photo', atSourceSecond: 2.9 } },
  'qx:shorts:export-thumbnail': { file: 'outputPath', request: { thumbnailAt: 2.4 } },
  'qx:shorts:save-cover-image': { file: 'outputPath' },
};

test('every other way hides it, too', async () => {
  const handlers = new Map<string, unknown>();
  const frame: Pick<RequestFrame, 'registerTrustedShortsHandle'> = {
    registerTrustedShortsHandle: (channel, handler) => void handlers.set(channel, handler),
  };
  const picture = async () => join(root, 'saved.png');
  registerRenderChannels(frame, {
    ...services,
    renderShortPayloadToFile: renderFilm,
    frames,
    thumbnails: createThumbnails({
      ...services,
      ...frames,
      isLibraryFile: () => false,
      askPicturePath: picture,
      rememberMade: async () => {},
    }),
    inWorkFolder: (work) => work(mkdtempSync(join(root, 'work-'))),
    smokeOutputDir: null,
    productName: 'test',
    askCoverPath: picture,
    rememberMade: async () => {},
  });
  expect([...handlers.keys()].sort()).toEqual(Object.keys(WAYS).sort());
  const event = { sender: { isDestroyed: () => false, send() {} } };
  for (const [channel, { file, request }] of Object.entries(WAYS)) {
    const handle = handlers.get(channel) as (...args: object[]) => Promise<Record<string, string>>;
    const answer = await handle(event, { ...clipOf(), ...request });
    expect(bareFrames(answer[file]!), channel).toEqual([]);
  }
});
