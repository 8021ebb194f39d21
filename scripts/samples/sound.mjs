/** Makes a recording of what was spoken: voices that sound less like a machine, in a room that isn't silent. */
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
const LOUDNESS = -16;

/** Filters that make the synthesised voice warmer, less nasal and less sharp, and even out its loudness. */
const VOICE = [
  'highpass=f=80',
  'bass=g=3:f=190',
  'equalizer=f=950:t=q:w=1.1:g=-3',
  'equalizer=f=3700:t=q:w=1:g=-6',
  'treble=g=-5:f=6500',
  'acompressor=threshold=-22dB:ratio=2.5:attack=8:release=140:makeup=1.5',
];
/** The short echo of a small room. */
const ROOM = 'aecho=0.9:0.8:13|21|34|47|62:0.16|0.13|0.1|0.07|0.05';

/** Quiet background noise: air in a room, and in a shop also the street outside. */
const AMBIENCE = {
  room: 'anoisesrc=r=48000:c=brown:a=0.012:seed=3,lowpass=f=500',
  shop: 'anoisesrc=r=48000:c=pink:a=0.016:seed=5,bandpass=f=420:w=500,tremolo=f=0.17:d=0.5',
};

export async function mixSound({ people, ambience }, tracks, seconds, dir) {
  const names = Object.keys(people);
  const inputs = names.flatMap((who) => ['-f', 's16le', '-ar', '22050', '-ac', '1', '-i', tracks[who]]);
  const voices = names.map((who, index) => {
    const { side = 0 } = people[who];
    const pan = `pan=stereo|c0=${(1 - side).toFixed(2)}*c0|c1=${(1 + side).toFixed(2)}*c0`;
    return `[${index}]aresample=48000,${VOICE.join(',')},${ROOM},${pan}[v${index}]`;
  });
  const graph = [
    ...voices,
    `${AMBIENCE[ambience]},atrim=end=${seconds},pan=stereo|c0=c0|c1=c0[air]`,
    `${names.map((_, index) => `[v${index}]`).join('')}[air]amix=inputs=${names.length + 1}:normalize=0,atrim=end=${seconds}[out]`,
  ];
  const mixed = join(dir, 'mixed.wav');
  await run('ffmpeg', [
    '-v',
    'error',
    '-y',
    ...inputs,
    '-filter_complex',
    graph.join(';'),
    '-map',
    '[out]',
    '-c:a',
    'pcm_f32le',
    mixed,
  ]);

  const { stderr } = await run('ffmpeg', [
    '-hide_banner',
    '-i',
    mixed,
    '-af',
    'ebur128=framelog=verbose',
    '-f',
    'null',
    '-',
  ]);
  const loudness = Number(/I:\s+(-?[\d.]+) LUFS/.exec(stderr)[1]);
  const sound = join(dir, 'sound.wav');
  const level = `volume=${(LOUDNESS - loudness).toFixed(2)}dB,alimiter=limit=0.84:level=0`;
  await run('ffmpeg', ['-v', 'error', '-y', '-i', mixed, '-af', level, sound]);
  return sound;
}
