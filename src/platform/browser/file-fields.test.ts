import { EventEmitter } from 'node:events';
import type { CDPSession } from 'puppeteer-core';
import { expect, it, vi } from 'vitest';
import { answerFileFields } from './file-fields.ts';

it('tells a field that nothing was chosen, also when no dialog opened or the files were refused', async () => {
  const calls: string[] = [];
  let isGone = false;
  const send = async (command: string, { functionDeclaration = '' } = {}) => {
    calls.push(functionDeclaration.includes('cancel') ? 'cancel' : command);
    if (isGone && command === 'DOM.setFileInputFiles') throw new Error('not a file field');
    return { object: { objectId: '1' }, result: { value: ['', '.srt'] } };
  };
  const session = Object.assign(new EventEmitter(), { send });
  const choose = vi.fn(async () => ({ filePaths: ['/a.srt'] }));
  const onFailed = vi.fn();
  await answerFileFields(session as unknown as CDPSession, choose, onFailed);
  const outcome = async (steps = 3) => {
    calls.length = 0;
    session.emit('Page.fileChooserOpened', { backendNodeId: 1, mode: 'selectSingle' });
    await vi.waitFor(() => expect(calls).toHaveLength(steps));
    return calls.at(-1);
  };
  expect(await outcome()).toBe('DOM.setFileInputFiles');
  choose.mockResolvedValueOnce({ filePaths: [] });
  expect(await outcome()).toBe('cancel');
  choose.mockRejectedValueOnce(new Error('no program'));
  expect(await outcome()).toBe('cancel');
  isGone = true;
  expect(await outcome(4)).toBe('cancel');
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledTimes(2));
});
