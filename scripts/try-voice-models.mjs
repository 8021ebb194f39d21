// node scripts/try-voice-models.mjs FOLDER, after a build and with a network: fetches the models that take music out,
// tell voices apart and align captions (1.4 GB) into the folder, and tries each on a sample. QX_DEV_MODELS names
// stand-ins. Exits with 1 when one of them fails.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { loadAppModules } from './app-modules.mjs';

const SAMPLE = resolve('assets/sample/ko-talk.mp4');
const ALIGNED_SECONDS = 30;

if (!process.argv[2]) throw new Error('name a folder for the models');
const dir = resolve(process.argv[2]);
const app = await loadAppModules(
  [
    'kit/models/dev-models',
    'kit/models/model-store',
    'kit/models/model-worker',
    'kit/process/ask-worker-once',
    'shared/numbers',
    'audio/plates/separation-models',
    'audio/speakers/voice-print-model',
    'captions/align/caption-align-model',
  ]
    .map((path) => `export * from './src/${path}.ts';`)
    .join(''),
);
const resolveManifest = app.createManifestResolver(process.env.QX_DEV_MODELS);
const { words } = JSON.parse(readFileSync('assets/sample/ko-talk-transcript.json', 'utf8'));
const sampleEnd = words.at(-1).end;
const workerPath = (name) => resolve('build/core', `${name}-worker.mjs`);

async function fetched(manifest) {
  const answer = await app.downloadModel({ manifest: resolveManifest(manifest), dir });
  if (!answer.ok) throw new Error(`${manifest.id} was not fetched: ${answer.reason} ${answer.detail ?? ''}`);
  return answer.path;
}

const TRIALS = {
  async separator() {
    const [vocalsModelPath, accompanimentModelPath] = await Promise.all(app.MODEL_MANIFESTS.map(fetched));
    const outPath = join(dir, 'voice-only.mp4');
    const job = { ffmpegPath: 'ffmpeg', videoPath: SAMPLE, outPath, vocalsModelPath, accompanimentModelPath };
    await app.askWorkerOnce(workerPath('voice-separation'), { ...job, durationSeconds: sampleEnd });
    return `listen to ${outPath}: the speech should be whole`;
  },

  async 'voice prints'() {
    const { speakers, sim } = await app.askWorkerOnce(workerPath('voice-clusters'), {
      ffmpegPath: 'ffmpeg',
      sourcePath: SAMPLE,
      ranges: [{ from: 0, to: sampleEnd }],
      words,
      modelPath: await fetched(app.VOICE_PRINT_MODEL),
    });
    return speakers
      ? JSON.stringify(speakers)
      : `they ran, but found no two voices (cosine ${sim ?? 'unknown'})`;
  },

  async aligner() {
    const [manifest, vocabManifest] = [app.OFFICIAL_MANIFEST, app.VOCABULARY_MANIFEST];
    await fetched(vocabManifest);
    const job = {
      ffmpegPath: 'ffmpeg',
      mediaPath: SAMPLE,
      ranges: [{ start: 0, end: ALIGNED_SECONDS }],
      words: words.filter(({ end }) => end <= ALIGNED_SECONDS),
      modelPath: await fetched(manifest),
      vocab: await app.createAlignModel(dir, { manifest, vocabManifest }).readVocabulary(),
    };
    const worker = app.createModelWorker(workerPath('caption-align'));
    const aligned = (await worker.call('run', job).finally(worker.dispose)).words;
    const moves = aligned.flatMap(({ start, sourceStart }) =>
      start === null ? [] : Math.abs(start - sourceStart),
    );
    return `${moves.length} of ${aligned.length} words placed, at a median of ${app.median(moves).toFixed(2)} s from the sample's times`;
  },
};

for (const [name, trial] of Object.entries(TRIALS)) {
  try {
    console.log(`${name}: ${await trial()}`);
  } catch (error) {
    console.error(`${name} FAILED: ${error.message}`);
    process.exitCode = 1;
  }
}
