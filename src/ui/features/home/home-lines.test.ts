import { expect, test } from 'vitest';
import type { UpdatePhase, UpdateState } from '#server/requests.ts';
import { autoDraftRunLine, dateText, isChannelWatchState, updateLine } from './home-lines.ts';

test('a date reads as one would say it', () => {
  const now = new Date(2026, 0, 2, 0, 30);
  const at = (...parts: [number, number, number, number, number]) => new Date(...parts).toISOString();
  const cases: [time: string, text: string][] = [
    [at(2026, 0, 2, 0, 30), '방금 전'],
    [at(2026, 0, 2, 0, 31), '방금 전'],
    [at(2026, 0, 1, 23, 40), '50분 전'],
    [at(2026, 0, 1, 9, 0), '어제'],
    [at(2025, 11, 31, 23, 0), '2025년 12월 31일'],
    ['', ''],
  ];
  expect(cases.map(([time]) => [time, dateText(time, now)])).toEqual(cases);
  expect(dateText(at(2026, 0, 2, 9, 0), new Date(2026, 0, 2, 12, 5))).toBe('3시간 전');
  expect(dateText(at(2026, 0, 2, 9, 0), new Date(2026, 4, 2))).toBe('1월 2일');
});

test('an update is mentioned only when there is something to do or to know', () => {
  const actionOf = (phase: UpdatePhase, more: Partial<UpdateState> = {}) =>
    updateLine({ supported: true, phase, ...more } as UpdateState)?.action;
  expect([
    actionOf('available'),
    actionOf('downloading'),
    actionOf('downloaded', { installBlocked: true }),
    actionOf('error', { errorAsked: true, errorMessage: '연결이 끊겼어요' }),
    actionOf('disabled', { disabledReason: 'read-only-location' }),
  ]).toEqual(['download', null, 'install', 'retry', null]);
  const silent = [actionOf('idle'), actionOf('error', { errorMessage: 'x' }), actionOf('disabled')];
  expect([...silent, actionOf('available', { supported: false })]).toEqual(Array(4).fill(undefined));
});

test('states of watched channels are checked before they are shown', () => {
  const channel = { id: `UC${'a'.repeat(22)}`, title: '채널' };
  const pending = { videoId: 'abcdefghijk', title: '영상', channelTitle: '채널' };
  const state = { max: 1, channels: [channel], pending: [pending] };
  expect(isChannelWatchState(state)).toBe(true);
  const wrong = [
    null,
    { ...state, max: 0 },
    { ...state, channels: [channel, channel] },
    { ...state, channels: [{ ...channel, autoDraft: false }] },
    { ...state, pending: [{ ...pending, videoId: 'short' }] },
  ];
  expect(wrong.filter(isChannelWatchState)).toEqual([]);
});

test('a row of the draft log says when, what and how it went', () => {
  const at = new Date(2026, 2, 4, 5, 6).toISOString();
  const run = { at, video: '면접 특강', clips: 3, result: 'made' } as const;
  expect(autoDraftRunLine(run)).toBe('3/4 05:06 · 「면접 특강」 · 만들었어요 · 클립 3개');
  expect(autoDraftRunLine({ ...run, clips: 0 })).not.toContain('클립');
  expect(autoDraftRunLine({ ...run, video: '가'.repeat(41) })).toContain(`「${'가'.repeat(39)}…」`);
  expect(autoDraftRunLine({ ...run, result: 'skipped', reason: 'cap' })).toMatch(
    /건너뛰었어요 · .*하루에 3개/,
  );
});
