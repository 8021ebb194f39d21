import { expect, test, vi } from 'vitest';
import { hexFromHsv, hsvFromHex, normalHex } from './colours/colours.ts';
import { createEyeDropper } from './colours/eye-dropper.ts';
import { nextNumberDraft } from './controls/number-draft.ts';
import { placePopover } from './popups/place-popover.ts';
import { createPoller } from './state/poller.ts';
import { createSlots } from './state/slots.ts';

test('a popover stays in view and clear of its anchor', () => {
  const view = { width: 800, height: 600 };
  const at = (top: number, left = 400) => ({ top, bottom: top + 30, left, right: left + 40 });
  const size = { width: 200, height: 100 };
  expect(placePopover(at(100), size, view)).toEqual({ top: 138, left: 320 });
  expect(placePopover(at(560), size, view)).toEqual({ top: 452, left: 320 });
  expect(placePopover(at(100, 780), size, view).left).toBe(592);
  expect(placePopover(at(100), { width: 200, height: 900 }, view).top).toBe(8);
});

test('typing a number moves nothing until it is finished', () => {
  expect(nextNumberDraft({ kind: 'typed', text: '1' }, null)).toEqual({ draft: '1', send: null });
  expect(nextNumberDraft({ kind: 'enter' }, '12')).toEqual({ draft: null, send: 12 });
  expect(nextNumberDraft({ kind: 'left' }, '')).toEqual({ draft: null, send: null });
  expect(nextNumberDraft({ kind: 'escape' }, '12')).toEqual({ draft: null, send: null });
  expect(nextNumberDraft({ kind: 'stepped', text: '1.1' }, null)).toEqual({ draft: null, send: 1.1 });
});

test('colours survive the way through the picker', () => {
  for (const hex of ['#ff3b30', '#000000', '#ffffff', '#12ab9f'])
    expect(hexFromHsv(hsvFromHex(hex))).toBe(hex);
  expect(normalHex('rgb(255, 59, 48)')).toBe('#ff3b30');
  expect(normalHex('#F00')).toBe('#ff0000');
  expect(normalHex('red')).toBeNull();
});

test('a second sampling replaces the first, and giving up is no failure', async () => {
  const answers: ((colour: string) => void)[] = [];
  const onPick = vi.fn();
  const onFail = vi.fn();
  const dropper = createEyeDropper({
    open: (signal) =>
      new Promise((resolve, reject) => {
        answers.push(resolve);
        signal.addEventListener('abort', () => reject(new Error('aborted')));
      }),
    onPick,
    onFail,
  });
  const both = [dropper.start(), dropper.start()];
  answers[0]!('#111111');
  answers[1]!('#222222');
  await Promise.all(both);
  expect(onPick.mock.calls).toEqual([['#222222']]);
  const last = dropper.start();
  dropper.cancel();
  await last;
  expect(onFail).not.toHaveBeenCalled();
});

test('a poller rests after a good read and can be poked only then', async () => {
  const get = vi.fn(async () => 1);
  const poller = createPoller({ get, onRead: () => {}, onState: () => {} });
  poller.poke();
  expect(get).toHaveBeenCalledTimes(0);
  poller.start();
  await Promise.resolve().then(() => {});
  await new Promise((done) => setTimeout(done));
  poller.poke();
  expect(get).toHaveBeenCalledTimes(2);
  poller.stop();
  poller.poke();
  expect(get).toHaveBeenCalledTimes(2);
});

test('slots go round in order, and giving one back twice frees only one', () => {
  const slots = createSlots(1);
  const got: string[] = [];
  const first = slots.take(() => got.push('a'));
  const second = slots.take(() => got.push('b'));
  slots.take(() => got.push('c'));
  second();
  first();
  first();
  expect(got).toEqual(['a', 'c']);
});

test('whoever comes first when a slot gets free passes those that wait longer', () => {
  const slots = createSlots(1);
  const got: string[] = [];
  let seen = 'b';
  const endOf = Object.fromEntries(
    ['a', 'b', 'c', 'd'].map((name) => [
      name,
      slots.take(
        () => got.push(name),
        () => name === seen,
      ),
    ]),
  );
  seen = 'd';
  for (const name of ['a', 'd', 'b']) endOf[name]!();
  expect(got).toEqual(['a', 'd', 'b', 'c']);
});
