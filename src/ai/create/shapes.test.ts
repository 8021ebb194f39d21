import { expect, test } from 'vitest';
import { createObjectStore } from '#server/object-store.ts';
import { featuresOf } from './ai-features.ts';
import { pickCreate } from './pick-create.ts';
import { pickComments, pickJob } from './pick-job.ts';

const { isResultUrl } = createObjectStore({ hostSuffix: 'store.test' });
const URL = 'https://a.store.test/x';
const ID = '0a1b2c3d-0000-4000-8000-00000000000f';
const LISTED = 'v-0123456789';
const song = { mood: 'ccm', voice: 'male', length: '2m', name: ' 새  날 ', event: 'camp', theme: '빛' };
const lyrics = { verse1: ['가', '나'], chorus: ['가', '나'], verse2: ['가', '나'] };
const sung = { kind: 'theme', ...song, name: '새 날', say: '새 날' };
const dub = { lang: 'en', lines: [{ start: 0, end: 1, text: 'hi' }] };
const feels = { scratch: {}, scratchPlanId: ID, feelsBase: { scenes: [1, 2, 3] }, feelIds: ['calm'] };
const SAME = 'the same';

test.each<[string, object, object | null | typeof SAME]>([
  ['image basic', { prompt: ' 바\n다 ', aspect: '9:16', requestId: ID, tone: 'pun' }, { prompt: '바 다' }],
  ['image basic', { prompt: '😀'.repeat(500), aspect: '1:1', refImage: URL }, SAME],
  ['image basic', { prompt: '가'.repeat(501) }, null],
  ['image basic', { prompt: '\u0001\n' }, null],
  ['image basic', { refImage: 'https://example.com/x' }, null],
  ['image basic', { vocals: false }, null],
  ['image sticker', { aspect: '16:9' }, {}],
  ['image thumb', {}, null],
  ['image thumb', { refImage: URL, aspect: '1:1' }, null],
  ['image thumb-fix', { refImage: URL, set: ID, fix: 2 }, SAME],
  ['image thumb-fix', { refImage: URL, set: ID, fix: 3 }, null],
  ['image 30s', {}, null],
  ['video 5s', { model: 'm-1', refImage: URL, note: '천천히' }, SAME],
  ['video 5s', {}, null],
  ['video 5s', { model: 'm-1', note: '천천히' }, null],
  ['video 8s', { model: 'm-1' }, null],
  ['music fit', { seconds: 30.2, vocals: false }, { seconds: 31 }],
  ['music fit', { seconds: 30.0000000005, vocals: true }, { seconds: 30, vocals: true }],
  ['music fit', { seconds: 9.9 }, null],
  ['music 30s', { seconds: 30 }, null],
  ['music song-lyrics', { song: { ...song, lyrics } }, { prompt: '', song: sung }],
  ['music song-2m', { song: { ...song, lyrics } }, { prompt: '', song: { ...sung, lyrics } }],
  ['music song-2m', { song: { ...song, lyrics: { ...lyrics, chorus: ['가'] } } }, null],
  ['music song-lyrics', { song: { ...song, kind: 'word', verse: ' ' } }, null],
  ['sfx custom', { seconds: 0.5, influence: 0 }, SAME],
  ['sfx 5s', { influence: 0.3 }, null],
  ['voice-clone create', {}, null],
  ['voice-tts flash', { voiceId: 'e1' }, null],
  ['voice-change sts', { prompt: 'voice-change', voiceId: 'e1', audio: URL, seconds: 60 }, SAME],
  ['voice-change sts', { voiceId: LISTED, audio: URL, seconds: 3 }, null],
  ['dub hd', { prompt: '', voiceId: LISTED, dub }, { prompt: 'dub', voiceId: LISTED, dub }],
  ['dub own', { voiceId: LISTED, dub }, null],
  ['dub own', { voiceId: ID, dub: { ...dub, lines: [...dub.lines, { start: 1, end: 1, text: 'a' }] } }, null],
  ['comments five', { tone: 'pun', language: 'KOREAN' }, { tone: 'pun', language: 'ko' }],
  ['comments five', { tone: 'rude' }, null],
  ['scratch plan', { scratch: { topic: '바다' } }, { prompt: '', scratch: { topic: '바다' } }],
  ['scratch plan', { scratch: { text: '가'.repeat(1_400_000) } }, null],
  ['scratch feels', feels, { prompt: '', ...feels }],
  [
    'scratch voice-all',
    { voiceLines: [' 가  나'], language: 'ja' },
    { prompt: '', voiceLines: ['가 나'], language: 'ja' },
  ],
  ['scratch voice-all', { voiceLines: ['가', 3] }, null],
  ['scratch voice', { voiceId: ID }, null],
  ['scratch voice-part', { set: ID, fix: 0, voiceId: LISTED }, SAME],
  ['scratch image', { note: '  ', refImages: [URL] }, { refImages: [URL] }],
  ['scratch image', { refImage: URL, refImages: [URL] }, null],
  ['scratch image-cheap', {}, null],
  ['scratch check', { refImage: URL, refImages: [URL] }, SAME],
])('request %#, %s', (name, fields, expected) => {
  const [kind, option] = name.split(' ');
  const base = { kind, option, prompt: '바다' };
  expect(pickCreate({ ...base, ...fields }, isResultUrl)).toEqual(
    expected && { ...base, ...(expected === SAME ? fields : expected) },
  );
});

test('only plain https on one label of the store is a result address, and nothing is without a store', () => {
  expect(isResultUrl('https://A-1.store.test:443/x')).toBe(true);
  const others = [
    'http://a.store.test',
    'https://u@a.store.test',
    'https://a.store.test:8443',
    'https://a.b.store.test',
  ];
  others.push('https://evilstore.test', 'https://a.store.test.example.com', `${URL}${'x'.repeat(1000)}`);
  expect(others.filter(isResultUrl)).toEqual([]);
  const none = createObjectStore({ hostSuffix: '' });
  expect([none.isResultUrl('https://localhost/x'), none.put]).toEqual([false, null]);
});

test('a job keeps what its kind knows, and a poll only what all have', () => {
  const done = { jobId: 'j', status: 'done', url: URL, seconds: 2 };
  const check = { extra: ['손'], text: false, fits: true };
  const told = {
    ...done,
    tempo: 1.2,
    check,
    thumbs: [{ url: 'https://example.com' }, { url: URL, x: 1 }],
    provider: 'X',
  };
  expect(pickJob(told, isResultUrl, 'scratch')).toEqual({ ...done, tempo: 1.2, check });
  expect(pickJob(told, isResultUrl, 'image')).toEqual({ ...done, thumbs: [{ url: URL }] });
  expect(pickJob(told, isResultUrl)).toEqual(done);
  expect(pickJob({ ...told, jobId: '../x' }, isResultUrl)).toBeNull();
  expect(pickComments({ lines: [{ text: ' ' }, { text: ' 와 ', likes: 12 }] })).toEqual([
    { nick: '', text: '와', likes: '12' },
  ]);
});

test('the offer is cleaned against the tables', () => {
  const good = { id: 'a', look: 'quick', options: ['5s'] };
  const models = [{ ...good, look: 'slow' }, { ...good, options: ['4s'] }, { ...good, id: 'A' }, good];
  const told = {
    on: ['video', 'x', 'image'],
    options: { image: ['pro', '5s'] },
    aspects: ['4:3'],
    video: { models },
  };
  expect(featuresOf(told)).toEqual({
    on: ['image', 'video'],
    options: { image: ['pro'] },
    video: { models: [good] },
  });
  expect(featuresOf(undefined)).toEqual({ on: [] });
});
